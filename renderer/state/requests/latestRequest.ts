import { useEffect, useState } from 'react'
import { useLedgerStore } from '../ledgers/ledgerStore.ts'

/** Begins a request, which overtakes those before it. What it gives tells whether the answer still counts. */
export type BeginRequest = () => () => boolean

/** For requests of one kind: only the answer to the latest counts. To drop all on their way, begin one and send none. */
export function createLatestRequest(): BeginRequest {
  let latest = 0
  return () => {
    const request = ++latest
    return () => request === latest
  }
}

/** For requests about a ledger: the answer counts only while that ledger is still the current one. */
function createLatestLedgerRequest(): BeginRequest {
  const begin = createLatestRequest()
  const currentLedgerId = () => useLedgerStore.getState().currentLedger?.id
  return () => {
    const isLatest = begin()
    const ledgerId = currentLedgerId()
    return () => isLatest() && currentLedgerId() === ledgerId
  }
}

export function useLatestRequest(): BeginRequest {
  return useWhileMounted(createLatestRequest)
}

export function useLatestLedgerRequest(): BeginRequest {
  return useWhileMounted(createLatestLedgerRequest)
}

/** No answer counts for a component that has gone. */
function useWhileMounted(create: () => BeginRequest): BeginRequest {
  const [begin] = useState(create)
  useEffect(() => () => void begin(), [begin])
  return begin
}
