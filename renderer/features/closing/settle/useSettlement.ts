import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import type { CarryForwardPreview } from '../../../../shared/contracts/requests/carryForward.ts'
import type { LedgerRow } from '../../../state/ledgers/ledgerStore.ts'
import { bridge } from '../../../state/requests/bridge.ts'
import { succeeded } from '../../../state/requests/replies.ts'
import { useLatestAnswer } from '../../../state/requests/useLatestAnswer.ts'
import { useIsTabShown } from '../../../state/requests/useLoadWhenShown.ts'
import { useSingleAction } from '../../../state/requests/useSingleAction.ts'
import {
  askQuestion,
  failureMessage,
  good,
  isStillAt,
  type Message,
  tellOutcome,
  useOutcome,
  type WorkingPlace,
} from '../../../ui/index.ts'
import { useIsStillHere } from '../useIsStillHere.ts'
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
  const [isLookingAgain, setLookingAgain] = useState(false)
  const action = useSingleAction()
  const beginAction = useOutcome(setMessage)
  const isStillHere = useIsStillHere()
  const latestPreview = useRef<CarryForwardPreview | null>(null)
  const scope = useMemo(
    () =>
      ledger && period && bridge.isDesktop ? { ledgerId: ledger.id, period, includeUnpostedVouchers } : null,
    [ledger, period, includeUnpostedVouchers],
  )
  const {
    answer: preview,
    isLoading,
    reload,
  } = useLatestAnswer({
    question: scope,
    ask(asked) {
      setMessage(null)
      latestPreview.current = null
      return bridge.api.carryForward.preview(asked)
    },
    onAnswer(answer) {
      latestPreview.current = answer
    },
    onFailure: (error) => setMessage(failureMessage(error, '加载损益结转预览失败')),
  })

  // Vouchers are posted on other pages. A failure stays until the user reads again himself; what else the line tells
  // stays too, and the buttons stay on under his hand.
  const lookAgain = useEffectEvent(async () => {
    if (!preview || action.running || message?.tone === 'bad') return
    setLookingAgain(true)
    const reading = reload()
    setMessage(message)
    await reading
    setLookingAgain(false)
  })
  const isShown = useIsTabShown()
  useEffect(() => {
    if (isShown) lookAgain()
  }, [isShown])

  /**
   * Vouchers may have been posted since the page was opened, and while the question stood there. So it names what the
   * books hold now, and is put again when its answer comes too late for that.
   */
  async function confirm(place: WorkingPlace): Promise<boolean> {
    let confirmed = ''
    for (;;) {
      setExecuting(true)
      await reload()
      setExecuting(false)
      const current = latestPreview.current
      if (!current?.canExecute) return false
      const question = buildExecuteQuestion(current)
      if (question === confirmed) return true
      if (!isStillHere(place) || !(await askQuestion(question))) return false
      confirmed = question
    }
  }

  async function execute(): Promise<void> {
    if (!ledger || !scope || !preview) return
    const place = { ledger, period }
    if (!(await confirm(place)) || !isStillAt(place)) return
    setExecuting(true)
    await tellOutcome(beginAction(place, '损益结转'), { failed: '执行损益结转失败' }, async () => {
      const reply = await succeeded(bridge.api.carryForward.execute(scope))
      await reload()
      return good(buildExecutedMessage(reply))
    })
    setExecuting(false)
  }

  return {
    preview,
    message,
    canLoad: scope !== null,
    isLoading: isLoading && !isLookingAgain,
    isExecuting,
    reload,
    execute: () => action.run('execute', execute),
  }
}
