import type { UserOutput } from '../../shared/contracts/requests/auth.ts'
import { failureText } from '../state/failures/failureText.ts'
import { refreshLedgers } from '../state/ledgers/ledgerList.ts'
import { type LedgerRow, useLedgerStore } from '../state/ledgers/ledgerStore.ts'
import { useLedgerState } from '../state/ledgers/useLedgerState.ts'
import { bridge } from '../state/requests/bridge.ts'
import { useLatestLedgerRequest } from '../state/requests/latestRequest.ts'
import { succeeded } from '../state/requests/replies.ts'
import { hasPermissionAccess } from '../state/workspace/modules.ts'
import { askQuestion, askToChangePeriod } from '../ui/index.ts'

interface Refusal {
  period: string
  failure: unknown
  /** Whether the ledgers could be read anew after it. */
  isListed: boolean
}

/**
 * Moves every screen to another period at once; the main process stores it behind them. Where it refuses, the screens
 * stay, for that is how a clerk looks at other months, and `refusal` says in which period vouchers are still entered.
 */
export function usePeriodSwitch(user: UserOutput) {
  const currentPeriod = useLedgerStore((state) => state.currentPeriod)
  const listedPeriod = useLedgerStore(
    ({ ledgers, currentLedger }) => ledgers.find(({ id }) => id === currentLedger?.id)?.current_period,
  )
  const [refused, setRefused] = useLedgerState<Refusal | null>(null)
  const begin = useLatestLedgerRequest()

  async function switchPeriod(period: string): Promise<void> {
    const ledger = useLedgerStore.getState().currentLedger
    if (!ledger || !(await askToChangePeriod(period))) return
    const movesStart =
      period !== '' && period < ledger.start_period && hasPermissionAccess(user, 'ledger_settings')
    if (movesStart && !(await askToMoveStart(ledger, period))) return
    const { currentLedger, updateCurrentLedgerPeriod, extendStart } = useLedgerStore.getState()
    if (currentLedger?.id !== ledger.id) return
    const counts = begin()
    setRefused(null)
    updateCurrentLedgerPeriod(period)
    try {
      await succeeded(bridge.api.ledger.update({ id: ledger.id, currentPeriod: period }))
      extendStart(ledger.id, period)
    } catch (failure) {
      // The rows at hand have followed the screens; only the books know.
      const ledgers = await refreshLedgers().catch(() => null)
      // Back in the ledger's own month there was nothing to store.
      const isThere = ledgers?.some(({ id, current_period }) => id === ledger.id && current_period === period)
      if (counts() && !isThere) setRefused({ period, failure, isListed: ledgers !== null })
    }
  }

  // Read from the list, since a close or a reopening moves the stored period later on.
  const storedPeriod = refused?.isListed ? listedPeriod : undefined
  // Whoever closes an older month can go on to the next from there, and is still apart.
  const isApart = refused?.isListed ? storedPeriod !== currentPeriod : refused?.period === currentPeriod
  return { switchPeriod, refusal: refused && isApart ? describeRefusal(refused.failure, storedPeriod) : null }
}

function askToMoveStart({ name, start_period }: LedgerRow, period: string): Promise<boolean> {
  return askQuestion(
    `${period} 早于账套“${name}”的启用期间。\n切换后，启用期间将由 ${start_period} 改为 ${period}，且无法撤销。是否继续？`,
    { danger: true, confirmText: '提前启用期间' },
  )
}

function describeRefusal(failure: unknown, storedPeriod: string | undefined): string {
  const reason = failureText(failure, '切换会计期间失败').replace(/。$/, '')
  return `账套的会计期间未切换：${reason}。所选期间仅供查看，凭证仍在${storedPeriod ? ` ${storedPeriod} ` : '原'}期间录入。`
}
