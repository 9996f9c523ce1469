/*
 * Loads the audit log page by page with cursors and exports the page on show. A change of query,
 * or a return to the tab, triggers a load; its reply replaces the found rows unless a newer
 * request has begun. The query says which page is wanted and found says which one arrived, so the
 * two differ while a load runs. Paging and export do nothing during a load.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import type {
  AuditLogCursor,
  AuditLogFilters,
  AuditLogRow,
} from '../../../shared/contracts/requests/auditLog.ts'
import { bridge } from '../../state/requests/bridge.ts'
import { useLatestRequest } from '../../state/requests/latestRequest.ts'
import { isCancelled, succeeded } from '../../state/requests/replies.ts'
import { useIsTabShown } from '../../state/requests/useLoadWhenShown.ts'
import { useSingleAction } from '../../state/requests/useSingleAction.ts'
import { failureMessage, good, type Message } from '../../ui/index.ts'

export const PAGE_SIZE = 50

interface Query {
  filters: AuditLogFilters
  /** What each page begins after, up to the one on show and those seen behind it. */
  cursors: (AuditLogCursor | undefined)[]
  /**
   * Index into cursors, from zero; the first page has the cursor undefined because it begins after
   * nothing.
   */
  page: number
}

function startQuery(filters: AuditLogFilters): Query {
  return { filters, cursors: [undefined], page: 0 }
}

function toPageFilters({ filters, cursors, page }: Query): AuditLogFilters {
  return { ...filters, cursor: cursors[page] }
}

/** A window of the log, page by page: what is written meanwhile appears only with the next query. */
export function useAuditLogs() {
  // The initial function runs once, so the end of the first window stays fixed while the reader
  // pages through it.
  const [query, setQuery] = useState(() => startQuery({ endTime: new Date().toISOString() }))
  // What was found last stays while another page is on its way. One row too many tells that yet another follows.
  const [found, setFound] = useState<{ page: number; rows: AuditLogRow[] }>({ page: 0, rows: [] })
  // Starts true so that the first render, before the effect has run, does not claim an empty log.
  const [isLoading, setLoading] = useState(true)
  const action = useSingleAction<'export'>()
  const begin = useLatestRequest()
  const [message, setMessage] = useState<Message | null>(null)
  const isShown = useIsTabShown()
  const { page, cursors } = query

  function fail(failure: unknown, fallback: string) {
    // Emptying the rows also makes hasNextPage false, so no paging forward starts from a failed
    // page.
    setFound({ page, rows: [] })
    setMessage(failureMessage(failure, fallback))
  }

  // As an effect event it sees the latest render without being a dependency; only the query and
  // the tab's visibility rerun the effect.
  const load = useEffectEvent(async (wanted: Query) => {
    const counts = begin()
    setLoading(true)
    setMessage(null)
    try {
      // Asks for 51 rows: 50 to show, and one whose presence proves that a next page exists.
      const rows = await bridge.api.auditLog.list({ ...toPageFilters(wanted), limit: PAGE_SIZE + 1 })
      if (counts()) setFound({ page: wanted.page, rows })
    } catch (error) {
      if (counts()) fail(error, '获取操作日志失败')
    }
    // An overtaken request must not clear the flag, since the newer one is still loading.
    if (counts()) setLoading(false)
  })
  // Whoever comes back to the tab sees the page afresh.
  useEffect(() => {
    if (isShown) load(query)
  }, [query, isShown])

  async function exportPage() {
    if (isLoading) return
    setMessage(null)
    try {
      // Uses the same filters and cursor as the page on show, but without the extra row, so the
      // file holds at most 50.
      const reply = await succeeded(
        bridge.api.auditLog.export({
          filters: { ...toPageFilters(query), limit: PAGE_SIZE },
          operationId: crypto.randomUUID(),
          choosePath: true,
        }),
      )
      setMessage(good(`已导出当前筛选页 ${reply.rowCount ?? 0} 条，导出动作已留痕。`))
    } catch (error) {
      // A cancelled export leaves rows and message alone.
      if (!isCancelled(error)) fail(error, '导出操作日志失败')
    }
  }

  function showNextPage() {
    // The last row shown, at index 49, not the extra one: the next page must begin after it, or
    // that extra row would be skipped.
    const last = found.rows[PAGE_SIZE - 1]
    if (isLoading || !last) return
    const cursor = { createdAt: last.created_at, id: last.id }
    // Cuts off cursors behind the current page before adding the new one. From page 0 with two
    // cursors, slice(0, 1) keeps the first and the second is replaced.
    setQuery({ ...query, cursors: [...cursors.slice(0, page + 1), cursor], page: page + 1 })
  }

  function showPreviousPage() {
    if (!isLoading && page > 0) setQuery({ ...query, page: page - 1 })
  }

  return {
    rows: found.rows.slice(0, PAGE_SIZE),
    foundPage: found.page,
    page,
    hasNextPage: found.rows.length > PAGE_SIZE,
    isLoading,
    isExporting: action.running !== null,
    message,
    setMessage,
    // Builds a new query object each time, so searching again with equal filters still loads, from
    // the first page.
    search: (wanted: AuditLogFilters) => setQuery(startQuery(wanted)),
    showNextPage,
    showPreviousPage,
    exportPage: () => action.run('export', exportPage),
  }
}
