import { useMemo, useState } from 'react'
import { failureText } from '../../../state/failures/failureText.ts'
import type { LedgerRow } from '../../../state/ledgers/ledgerStore.ts'
import { bridge } from '../../../state/requests/bridge.ts'
import { useSingleAction } from '../../../state/requests/useSingleAction.ts'
import { askQuestion, isStillAt, type Message, useOutcome } from '../../../ui/index.ts'
import { useShownAnswer } from '../useShownAnswer.ts'
import { buildExecutedMessage, buildExecuteQuestion } from './settleTexts.ts'

export interface SettlementScope {
  ledger: LedgerRow | null
  period: string
  includeUnpostedVouchers: boolean
}

/** The carry-forward of one ledger in one period: previewed and executed. Mount it anew for another. */
export function useSettlement({ ledger, period, includeUnpostedVouchers }: SettlementScope) {
  const [message, setMessage] = useState<Message | null>(null)
  const [isExecuting, setExecuting] = useState(false)
  const action = useSingleAction()
  const beginAction = useOutcome(setMessage)
  const scope = useMemo(
    () =>
      ledger && period && bridge.isDesktop ? { ledgerId: ledger.id, period, includeUnpostedVouchers } : null,
    [ledger, period, includeUnpostedVouchers],
  )
  const {
    answer: preview,
    isLoading,
    reload,
  } = useShownAnswer({
    question: scope,
    ask(asked) {
      setMessage(null)
      return bridge.api.carryForward.preview(asked)
    },
    onFailure: (error) => setMessage({ tone: 'bad', text: failureText(error, '加载损益结转预览失败') }),
  })

  async function execute(): Promise<void> {
    if (!ledger || !scope || !preview) return
    const place = { ledger, period }
    if (!(await askQuestion(buildExecuteQuestion(preview))) || !isStillAt(place)) return
    const tell = beginAction(place, '损益结转')
    setMessage(null)
    setExecuting(true)
    try {
      const reply = await bridge.api.carryForward.execute(scope)
      if (!reply.success) throw reply
      await reload()
      tell({ tone: 'good', text: buildExecutedMessage(reply) })
    } catch (failure) {
      tell({ tone: 'bad', text: failureText(failure, '执行损益结转失败') })
    } finally {
      setExecuting(false)
    }
  }

  return {
    preview,
    message,
    canLoad: scope !== null,
    isLoading,
    isExecuting,
    reload,
    execute: () => action.run('execute', execute),
  }
}
