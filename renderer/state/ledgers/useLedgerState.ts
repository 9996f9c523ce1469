import { type Dispatch, type SetStateAction, useState } from 'react'
import { useLedgerStore } from './ledgerStore.ts'

/** State that begins afresh with every ledger, on a page that otherwise stays as it is: an open dialog, a message. */
export function useLedgerState<Value>(initial: Value): [Value, Dispatch<SetStateAction<Value>>] {
  const ledgerId = useLedgerStore((state) => state.currentLedger?.id)
  const [ownerId, setOwnerId] = useState(ledgerId)
  const [value, setValue] = useState(initial)
  if (ownerId !== ledgerId) {
    setOwnerId(ledgerId)
    setValue(initial)
  }
  return [value, setValue]
}
