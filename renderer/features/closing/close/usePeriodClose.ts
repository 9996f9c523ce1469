import { useMemo, useState } from 'react'
import { refreshLedgers } from '../../../state/ledgers/ledgerList.ts'
import { type LedgerRow, useLedgerStore } from '../../../state/ledgers/ledgerStore.ts'
import { bridge } from '../../../state/requests/bridge.ts'
import { succeeded } from '../../../state/requests/replies.ts'
import { useLatestAnswer } from '../../../state/requests/useLatestAnswer.ts'
import { useSingleAction } from '../../../state/requests/useSingleAction.ts'
import { useAuthStore } from '../../../state/user/authStore.ts'
import { hasPermissionAccess } from '../../../state/workspace/modules.ts'
import {
  askQuestion,
  askToChangePeriod,
  bad,
  failureMessage,
  good,
  isStillAt,
  type Message,
  tellOutcome,
  useOutcome,
  type WorkingPlace,
} from '../../../ui/index.ts'
import { useIsStillHere } from '../useIsStillHere.ts'
import { buildClosedMessage, buildCloseQuestion } from './closeTexts.ts'
import { readLooseEnds } from './looseEnds.ts'
import { findTypedJanuary } from './typedOpening.ts'

type Month = Required<WorkingPlace>
type ActionName = '结账' | '反结账'

/** The state of the working period, its close and its reopening. Mount it anew for another ledger. */
export function usePeriodClose(ledger: LedgerRow | null, period: string) {
  const [message, setMessage] = useState<Message | null>(null)
  const [sending, setSending] = useState<ActionName | null>(null)
  const action = useSingleAction()
  const beginAction = useOutcome(setMessage)
  const isStillHere = useIsStillHere()
  const month = useMemo(() => (ledger && period ? { ledger, period } : null), [ledger, period])
  const { answer, reload } = useLatestAnswer({
    question: month,
    ask: (asked) => bridge.api.period.status(asked.ledger.id, asked.period),
    onFailure: (error) => setMessage(failureMessage(error, '加载结账状态失败')),
  })

  /** Asks first, and tells the text that `send` answers as the success. */
  function perform(
    name: ActionName,
    confirm: (month: Month) => Promise<boolean>,
    send: (month: Month) => Promise<string>,
  ) {
    void action.run(name, async () => {
      setMessage(null)
      if (!month) return setMessage(bad('请先选择账套和会计期间'))
      if (!bridge.isDesktop) return setMessage(bad(`浏览器预览模式不支持${name}`))
      if (!(await confirm(month)) || !isStillAt(month)) return
      const tell = beginAction(month, name)
      setSending(name)
      await tellOutcome(tell, { failed: `${name}失败` }, async () => good(await send(month)))
      setSending(null)
    })
  }

  async function confirmClose(closing: Month): Promise<boolean> {
    setSending('结账')
    // Figures that can't be read must not keep a month from being closed.
    const [looseEnds, typedJanuary] = await Promise.all([
      readLooseEnds(closing.ledger, closing.period).catch(() => null),
      findTypedJanuary(closing.ledger.id, closing.period).catch(() => null),
    ])
    setSending(null)
    return isStillHere(closing) && askQuestion(buildCloseQuestion(closing.period, looseEnds, typedJanuary))
  }

  /** A close and a reopening also move the period in which the ledger takes vouchers. */
  const reloadAfterChange = () => Promise.all([reload(), refreshLedgers().catch(() => {})])

  async function close(closing: Month): Promise<string> {
    const reply = await succeeded(
      bridge.api.period.close({ ledgerId: closing.ledger.id, period: closing.period }),
    )
    const text = buildClosedMessage(reply)
    await reloadAfterChange()
    const question = `结账完成，是否立即进入下一会计期间（${reply.nextPeriod}）？`
    if (
      isStillAt(closing) &&
      (await askQuestion(question)) &&
      (await enterPeriod(closing, reply.nextPeriod))
    ) {
      setMessage(good(`${text}，已进入 ${reply.nextPeriod}`))
    }
    return text
  }

  async function reopen(reopening: Month): Promise<string> {
    const ledgerId = reopening.ledger.id
    await succeeded(bridge.api.period.reopen({ ledgerId, period: reopening.period }))
    useLedgerStore.getState().extendStart(ledgerId, reopening.period)
    await reloadAfterChange()
    return '反结账完成，当前期间已恢复可编辑状态。'
  }

  return {
    status: answer?.period === period ? answer : null,
    canOperate: month !== null && bridge.isDesktop,
    /** The action that waits for the books: one that is confirmed, or a close that reads before it asks. */
    sending,
    message,
    close: () => perform('结账', confirmClose, close),
    reopen: () => perform('反结账', () => askQuestion('确认反结账当前期间？'), reopen),
  }
}

/**
 * Takes every screen to another period, and the ledger with them, unless the user has left this one. Who may not store
 * the ledger's period looks at that month all the same, as with the month field in the header. Answers whether it did.
 */
async function enterPeriod(from: Month, period: string): Promise<boolean> {
  if (!(await askToChangePeriod(period)) || !isStillAt(from)) return false
  const maySetUp = hasPermissionAccess(useAuthStore.getState().user, 'ledger_settings')
  if (maySetUp) {
    const reply = await bridge.api.ledger.update({ id: from.ledger.id, currentPeriod: period })
    if (!reply.success) throw new Error(reply.error || '切换下一会计期间失败')
    if (!isStillAt(from)) return false
  }
  useLedgerStore.getState().updateCurrentLedgerPeriod(period)
  // The rows at hand have followed the screens: the header tells by the books where vouchers are still entered.
  if (!maySetUp) await refreshLedgers().catch(() => {})
  return true
}
