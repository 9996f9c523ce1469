import { useEffect, useState } from 'react'
import type { LedgerYearOverview } from '../../../shared/contracts/requests/ledger.ts'
import { failureText } from '../../state/failures/failureText.ts'
import type { LedgerRow } from '../../state/ledgers/ledgerStore.ts'
import { bridge } from '../../state/requests/bridge.ts'
import { useLatestRequest } from '../../state/requests/latestRequest.ts'

interface Request {
  ledger: LedgerRow | null
  year: number
  /** Names all that the answer depends on. */
  key: string
  /** A hidden page asks for nothing and holds nothing. */
  isActive: boolean
}

interface Answer {
  overview?: LedgerYearOverview
  error?: string
}

/** One year of the ledger. An answer counts only while the page still asks for the same. */
export function useYearOverview({ ledger, year, key, isActive }: Request): Answer & { isLoading: boolean } {
  const [last, setLast] = useState<Answer & { key: string }>()
  const begin = useLatestRequest()

  useEffect(() => {
    const counts = begin()
    if (!isActive) setLast(undefined)
    if (!isActive || !ledger) return
    readOverview(ledger.id, year).then((answer) => {
      if (counts()) setLast({ key, ...answer })
    })
  }, [begin, isActive, ledger, year, key])

  const answer = last?.key === key ? last : undefined
  return { overview: answer?.overview, error: answer?.error, isLoading: ledger !== null && !answer }
}

async function readOverview(ledgerId: number, year: number): Promise<Answer> {
  try {
    return { overview: await bridge.api.ledger.yearOverview({ ledgerId, year }) }
  } catch (error) {
    return { error: failureText(error, '加载账套概览失败') }
  }
}
