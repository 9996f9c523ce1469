import { useEffect } from 'react'
import { STANDARD_LABEL } from '../../shared/accountingStandards.ts'
import { type LedgerRow, useLedgerStore } from '../state/ledgers/ledgerStore.ts'
import { useUIStore } from '../state/workspace/uiStore.ts'
import { listEditsOfLedgerPages, showMessage } from '../ui/index.ts'

/**
 * Another process may have given the current ledger the other standard, as a fresh list of ledgers tells. The ledger's
 * pages then begin afresh, as after a change made here.
 */
export function useStandardFromElsewhere(): void {
  useEffect(
    () =>
      useLedgerStore.subscribe(({ ledgers, currentLedger }, before) => {
        // A change made here comes without a list, and has been asked about.
        if (ledgers === before.ledgers || !currentLedger) return
        const { id, standard_type } = before.currentLedger ?? {}
        if (currentLedger.id === id && currentLedger.standard_type !== standard_type)
          restartPages(currentLedger)
      }),
    [],
  )
}

/** Nobody could be asked about the unsaved edits, so they are named. */
function restartPages({ name, standard_type }: LedgerRow): void {
  const labels = listEditsOfLedgerPages()
  useUIStore.getState().restartLedgerPages()
  if (labels.length === 0) return
  const change = `账套“${name}”已被其他操作切换为${STANDARD_LABEL[standard_type]}`
  void showMessage(`${change}，各页面已重新打开，未保存的内容未能保留：\n${labels.join('\n')}`)
}
