/*
 * Moves the current ledger to another accounting standard after two confirmations and reports
 * through the caller's `tell`. `applyTemplate` settles the cases that need no request, asks about
 * the open pages, reads what the ledger has of its own, asks again with those details and then
 * hands over to `apply`. The user may change ledgers during an await, so both work on the row
 * taken at the start and compare it with the current one before they replace it.
 */
import { STANDARD_LABEL, type StandardType } from '../../../shared/accountingStandards.ts'
import { refreshLedgers } from '../../state/ledgers/ledgerList.ts'
import { type LedgerRow, useLedgerStore } from '../../state/ledgers/ledgerStore.ts'
import { bridge } from '../../state/requests/bridge.ts'
import { succeeded } from '../../state/requests/replies.ts'
import { useSingleAction } from '../../state/requests/useSingleAction.ts'
import { useUIStore } from '../../state/workspace/uiStore.ts'
import {
  askQuestion,
  askToRestartLedgerPages,
  bad,
  failureMessage,
  good,
  isStillAt,
  type Message,
  type Tell,
} from '../../ui/index.ts'
import { type OwnSetup, readOwnSetup } from './ownSetup.ts'

/**
 * Moves the current ledger to the other standard. With the old chart go the pages that were opened on it: what is
 * typed there would be stored on whatever bears the code now. `tell` shows how it went.
 */
export function useStandardApplication(
  countCustomSubjects: (standardType: StandardType) => number,
  tell: Tell,
) {
  // `asking` spans the questions and the request, `action` the request alone. So `applying` names
  // a standard only after the user has agreed to it.
  const asking = useSingleAction()
  const action = useSingleAction<StandardType>()

  async function applyTemplate(standardType: StandardType) {
    tell(null)
    const label = STANDARD_LABEL[standardType]
    // Read at the moment of the call, not at the last render. Everything after this uses this one
    // row.
    const ledger = useLedgerStore.getState().currentLedger
    if (!ledger) return tell(bad('请先选择账套'))
    if (ledger.standard_type === standardType) return tell(good(`当前账套已是${label}`))
    if (!(await askToRestartLedgerPages('准则'))) return
    // What can't be counted goes all the same.
    const own = await readOwnSetup(ledger.id, ledger.standard_type).catch(() => null)
    // The question and the reading both take time. If another ledger is current by now, the matter
    // ends without a word.
    if (!isStillAt({ ledger })) return
    const question = describeApplication(label, countCustomSubjects(standardType), own)
    if (!(await askQuestion(question, { danger: true, confirmText: '切换' }))) return
    await action.run(standardType, () => apply(ledger, standardType))
  }

  async function apply(ledger: LedgerRow, standardType: StandardType) {
    const label = STANDARD_LABEL[standardType]
    const isCurrent = () => isStillAt({ ledger })
    // Somebody who has gone on to another ledger must not take the answer for that one's.
    const tellOfLedger = ({ tone, text }: Message) =>
      tell({ tone, text: isCurrent() ? text : `${ledger.name}：${text}` })
    try {
      const reply = await succeeded(
        bridge.api.ledger.applyStandardTemplate({ ledgerId: ledger.id, standardType }),
      )
      // The ledger's new row goes into the store first, so that pages which start again find the
      // new standard there.
      if (isCurrent()) {
        useLedgerStore.getState().setCurrentLedger(reply.ledger)
        useUIStore.getState().restartLedgerPages()
      }
      const ledgers = await refreshLedgers()
      // The fresh list may no longer hold this ledger; then none is current.
      if (isCurrent() && !ledgers.some(({ id }) => id === ledger.id))
        useLedgerStore.getState().setCurrentLedger(null)
      tellOfLedger(good(`已应用${label}模板，当前账套科目数：${reply.subjectCount ?? '-'}`))
    } catch (failure) {
      tellOfLedger(failureMessage(failure, '应用准则模板失败'))
    }
  }

  return {
    applying: action.running,
    applyTemplate: (standardType: StandardType) => asking.run('apply', () => applyTemplate(standardType)),
  }
}

function describeApplication(label: string, customSubjectCount: number, own: OwnSetup | null): string {
  // With 3 subjects the sentence gains “，并附加 3 个自定义一级科目”; with 0 it ends without it.
  const extra = customSubjectCount > 0 ? `，并附加 ${customSubjectCount} 个自定义一级科目` : ''
  return [
    `将当前账套切换为“${label}”模板。`,
    '',
    `该操作会重建系统科目与系统结转规则${extra}。`,
    ...describeLoss(own),
    '为保证账务一致性，已有业务数据的账套会被拒绝切换。',
    '',
    '是否继续？',
  ].join('\n')
}

function describeLoss(own: OwnSetup | null): string[] {
  // Null means that the reading failed, so the warning is given without numbers.
  if (!own) return ['本账套自行添加的科目和规则将一并删除。']
  const { subjectCount, ruleCount } = own
  // An empty array adds no line to the question. With 5 subjects and 0 rules the line appears and
  // names both numbers.
  if (subjectCount + ruleCount === 0) return []
  return [`本账套中与准则默认不同的 ${subjectCount} 个科目、${ruleCount} 条规则将一并删除。`]
}
