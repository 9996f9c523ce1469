/*
 * Carries out the changes that the voucher list can ask for: batch status actions, swapping two
 * vouchers and renumbering a period. A check comes first and puts its refusal, or null, into
 * message; then an order goes to change, which sends it, words the outcome and reloads the rows.
 * Batch actions and renumbering also read the state of the period again after a success. Taking
 * back a posting needs two calls: runBatchAction opens the form, and submitReverseBookkeep later
 * sends what was filled in along the same path as the other batch actions.
 */
import type { LegacyIpcResult } from '../../../../shared/contracts/reply.ts'
import type {
  VoucherBatchAction,
  VoucherBatchPayload,
} from '../../../../shared/contracts/requests/voucher.ts'
import { POSTED } from '../../../../shared/vouchers/voucherStatus.ts'
import { useLedgerStore } from '../../../state/ledgers/ledgerStore.ts'
import { bridge } from '../../../state/requests/bridge.ts'
import { succeeded } from '../../../state/requests/replies.ts'
import { bad, failureMessage, isStillAt, type Message, tellLateFailure } from '../../../ui/index.ts'
import { buildClosedPeriodEditMessage } from '../entry/voucherDate.ts'
import { buildBatchActionMessage, shouldConfirmAction } from './batchActionTexts.ts'
import { canOperate, type ListScreen } from './listScreen.ts'
import { REVERSE_FORM_CLOSED } from './listState.ts'
import { loadPeriodStatus, reloadRows, reportStatusFailure } from './loading.ts'

const CANT_OPERATE = '当前环境不支持该操作'

/** A button of a status action. The reversal of a posting first asks for its reason. */
export async function runBatchAction(screen: ListScreen, action: VoucherBatchAction): Promise<void> {
  if (action !== 'unbookkeep') {
    await executeBatchAction(screen, { action })
    return
  }
  const refusal = checkSelection(screen)
  // Spreading false adds nothing, so a refusal leaves the form as it was. Otherwise it opens
  // empty, whatever was typed into it before.
  screen.store.setState({
    message: refusal,
    ...(!refusal && { reverseBookkeepForm: { ...REVERSE_FORM_CLOSED, open: true } }),
  })
}

/** Whether the vouchers have been changed. */
async function executeBatchAction(
  screen: ListScreen,
  order: Omit<VoucherBatchPayload, 'voucherIds'>,
): Promise<boolean> {
  const { store, ask } = screen
  const { action } = order
  const refusal = checkSelection(screen)
  store.setState({ message: refusal })
  if (refusal) return false
  // Copied before the question is asked, so that the number in the question and the ids sent agree
  // even if the ticks change while it is open.
  const voucherIds = [...store.getState().selected]
  const question = shouldConfirmAction(action, voucherIds.length)
  if (question && !(await ask(question, { danger: action === 'purgeDelete' }))) return false
  const isDone = await change(screen, {
    send: () => bridge.api.voucher.batchAction({ ...order, voucherIds }),
    describe: ({ processedCount = 0, skippedCount = 0 }) =>
      buildBatchActionMessage(action, processedCount, skippedCount),
    // A missing count reads as 0, so a reply without processedCount is shown as waiting rather
    // than good.
    isIdle: ({ processedCount = 0 }) => processedCount === 0,
    fallback: '批量操作失败',
  })
  if (isDone) await catchUpWithPeriod(screen)
  return isDone
}

function checkSelection({ store }: ListScreen) {
  if (!canOperate()) return bad(CANT_OPERATE)
  return store.getState().selected.length === 0 ? bad('请先勾选凭证') : null
}

export async function submitReverseBookkeep(screen: ListScreen): Promise<void> {
  const { store } = screen
  const form = store.getState().reverseBookkeepForm
  // submitting is set below before anything is awaited, so a second submit right after the first
  // stops here and one request is sent.
  if (form.submitting) return
  const reason = form.reason.trim()
  const approvalTag = form.approvalTag.trim()
  if (!reason) return store.setState({ message: bad('反记账必须填写原因') })
  if (!approvalTag) return store.setState({ message: bad('反记账必须填写审批标记') })
  store.setState({ reverseBookkeepForm: { ...form, submitting: true } })
  const isDone = await executeBatchAction(screen, { action: 'unbookkeep', reason, approvalTag })
  // On a refusal or failure the form read at the start comes back, untrimmed and with submitting
  // false, so that it can be corrected and sent again.
  store.setState({ reverseBookkeepForm: isDone ? REVERSE_FORM_CLOSED : form })
}

export function closeReverseBookkeepDialog({ store }: ListScreen): void {
  // While a submit is under way the form stays; submitReverseBookkeep sets it when the answer is
  // there.
  if (!store.getState().reverseBookkeepForm.submitting) {
    store.setState({ reverseBookkeepForm: REVERSE_FORM_CLOSED })
  }
}

export async function handleSwapPositions(screen: ListScreen): Promise<void> {
  const { store } = screen
  const voucherIds = [...store.getState().selected]
  const isPair = voucherIds.length === 2
  // For a pair, !isPair is false, which counts as no refusal: 2 ids pass, while 1 or 3 get the
  // text.
  const refusal = canOperate() ? !isPair && '仅选择 2 张凭证时才可交换位置' : CANT_OPERATE
  store.setState({ message: refusal ? bad(refusal) : null })
  if (refusal) return
  await change(screen, {
    send: () => bridge.api.voucher.swapPositions({ voucherIds }),
    describe: () => '已交换 2 张凭证的位置',
    fallback: '交换凭证位置失败',
  })
}

export async function handleRenumberVouchers(screen: ListScreen): Promise<void> {
  const { store, ask } = screen
  const { currentLedger, currentPeriod: period } = useLedgerStore.getState()
  const refusal = checkRenumbering(screen)
  store.setState({ message: refusal ? bad(refusal) : null })
  // checkRenumbering already refuses when there is no ledger; the second test narrows the type for
  // currentLedger.id below.
  if (refusal || !currentLedger) return
  const question = `将整理当前账套 ${period} 期间的凭证号，未删除且未记账凭证会按字号从 1 开始连续编号。是否继续？`
  if (!(await ask(question))) return
  const isDone = await change(screen, {
    send: () => bridge.api.voucher.renumber({ ledgerId: currentLedger.id, period }),
    describe: ({ totalCount = 0, updatedCount = 0 }) =>
      updatedCount > 0
        ? `已整理凭证号：当前期间 ${totalCount} 张可整理凭证，更新 ${updatedCount} 处编号`
        : '当前期间凭证号已连续，无需整理',
    fallback: '整理凭证号失败',
    trackDiff: true,
  })
  if (isDone) await catchUpWithPeriod(screen)
}

/**
 * Judges by what the screen holds and fetches nothing, so a periodStatus of null passes as open.
 * allRows is not narrowed by the status tab: a posted voucher that is out of sight refuses the
 * renumbering too.
 */
function checkRenumbering({ store }: ListScreen): string | null {
  const { currentPeriod } = useLedgerStore.getState()
  const { allRows, periodStatus } = store.getState()
  if (!canOperate() || !currentPeriod) return CANT_OPERATE
  if (periodStatus?.is_closed === 1) return buildClosedPeriodEditMessage(currentPeriod)
  return allRows.some(({ status }) => status === POSTED) ? '当前期间存在已记账凭证，不允许整理凭证号' : null
}

interface Change<Data> {
  send: () => Promise<LegacyIpcResult<Data>>
  /** Puts the reply of a success into words. */
  describe: (reply: Data) => string
  /** Whether every voucher was skipped: in green that would pass for done. */
  isIdle?: (reply: Data) => boolean
  /** Told of a failure that says nothing for itself. */
  fallback: string
  /**
   * Handed on to reloadRows, which then also renews the refresh summary and its time.
   */
  trackDiff?: boolean
}

/** Sends a change and lists the vouchers anew. Once stored it counts as done, whatever the list comes to. */
async function change<Data>(screen: ListScreen, order: Change<Data>): Promise<boolean> {
  const { store } = screen
  // Kept from before the send, because the user may move to another ledger or period while the
  // answer is on its way.
  const { currentLedger: ledger, currentPeriod: period } = useLedgerStore.getState()
  const outcome = await send(order)
  const isDone = outcome.tone !== 'bad'
  if (!isDone && ledger && !(screen.isOpen() && isStillAt({ ledger, period }))) {
    tellLateFailure({ ledger, period }, outcome.text, '凭证处理')
    return false
  }
  const now = useLedgerStore.getState()
  const isLeft = now.currentLedger?.id !== ledger?.id
  // Over another client's or another month's list the outcome says which vouchers it is about.
  const owner = isLeft ? ledger?.name : now.currentPeriod !== period && period
  // An audit of 第一客户 that ends under another ledger reads 第一客户：已审核 1 张凭证. After a change of period
  // alone the prefix is the old period, and with neither changed there is none.
  const message = { ...outcome, text: owner ? `${owner}：${outcome.text}` : outcome.text }
  store.setState({ message })
  // Another ledger's rows are not touched from here. After a change of period alone the reload
  // goes on, for the period that is current now.
  if (isLeft || !isDone) return isDone
  const error = await reloadRows(screen, order)
  // Compared by identity: the reload error is added only while this very message stands, so a
  // newer one, or one that followLedger has cleared, is left alone.
  if (error !== null && store.getState().message === message) {
    store.setState({ message: { ...message, text: `${message.text}；${error}` } })
  }
  return true
}

/**
 * Turns a rejected request into a message as well, so that change can tell success from failure by
 * the tone. describe runs inside the try, so an error thrown there counts as a failure too.
 */
async function send<Data>({ send, describe, isIdle, fallback }: Change<Data>): Promise<Message> {
  try {
    const reply = await succeeded(send())
    return { tone: isIdle?.(reply) ? 'waiting' : 'good', text: describe(reply) }
  } catch (error) {
    return failureMessage(error, fallback)
  }
}

/**
 * A failed read is logged and goes no further, so a stored change is still reported as done.
 * periodStatus then keeps its last value.
 */
async function catchUpWithPeriod(screen: ListScreen): Promise<void> {
  await loadPeriodStatus(screen).catch(reportStatusFailure)
}
