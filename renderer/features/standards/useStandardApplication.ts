import { STANDARD_LABEL, type StandardType } from '../../../shared/accountingStandards.ts'
import { refreshLedgers } from '../../state/ledgers/ledgerList.ts'
import { type LedgerRow, useLedgerStore } from '../../state/ledgers/ledgerStore.ts'
import { bridge } from '../../state/requests/bridge.ts'
import { succeeded } from '../../state/requests/replies.ts'
import { useSingleAction } from '../../state/requests/useSingleAction.ts'
import { askQuestion, bad, failureMessage, good, type Message, type Tell } from '../../ui/index.ts'

/** Moves the current ledger to the other standard. `tell` shows how it went. */
export function useStandardApplication(
  countCustomSubjects: (standardType: StandardType) => number,
  tell: Tell,
) {
  const action = useSingleAction<StandardType>()

  async function applyTemplate(standardType: StandardType) {
    tell(null)
    const label = STANDARD_LABEL[standardType]
    const ledger = useLedgerStore.getState().currentLedger
    if (!ledger) return tell(bad('请先选择账套'))
    if (ledger.standard_type === standardType) return tell(good(`当前账套已是${label}`))
    const question = describeApplication(label, countCustomSubjects(standardType))
    // The subjects and rules that somebody has added go too.
    if (!(await askQuestion(question, { danger: true, confirmText: '切换' }))) return
    await action.run(standardType, () => apply(ledger, standardType))
  }

  async function apply(ledger: LedgerRow, standardType: StandardType) {
    const label = STANDARD_LABEL[standardType]
    const isCurrent = () => useLedgerStore.getState().currentLedger?.id === ledger.id
    // Somebody who has gone on to another ledger must not take the answer for that one's.
    const tellOfLedger = ({ tone, text }: Message) =>
      tell({ tone, text: isCurrent() ? text : `${ledger.name}：${text}` })
    try {
      const reply = await succeeded(
        bridge.api.ledger.applyStandardTemplate({ ledgerId: ledger.id, standardType }),
      )
      const ledgers = await refreshLedgers((ledgers) =>
        isCurrent() ? ledgers.find(({ id }) => id === ledger.id) : undefined,
      )
      if (isCurrent() && !ledgers.some(({ id }) => id === ledger.id))
        useLedgerStore.getState().setCurrentLedger(null)
      tellOfLedger(good(`已应用${label}模板，当前账套科目数：${reply.subjectCount ?? '-'}`))
    } catch (failure) {
      tellOfLedger(failureMessage(failure, '应用准则模板失败'))
    }
  }

  return { applying: action.running, applyTemplate }
}

function describeApplication(label: string, customSubjectCount: number): string {
  const extra = customSubjectCount > 0 ? `，并附加 ${customSubjectCount} 个自定义一级科目` : ''
  return [
    `将当前账套切换为“${label}”模板。`,
    '',
    `该操作会重建系统科目与系统结转规则${extra}。`,
    '为保证账务一致性，已有业务数据的账套会被拒绝切换。',
    '',
    '是否继续？',
  ].join('\n')
}
