import { useEffect, useState } from 'react'
import type {
  AuditLogCursor,
  AuditLogFilters,
  AuditLogRow,
} from '../../../shared/contracts/requests/auditLog.ts'
import { bridge } from '../../state/bridge.ts'
import { failureText } from '../../state/failureText.ts'
import { useUIStore } from '../../state/uiStore.ts'
import type { Message } from '../../ui/index.ts'

export const PAGE_SIZE = 50

interface Query {
  filters: AuditLogFilters
  /** What each page begins after, up to the one on show and those seen behind it. */
  cursors: (AuditLogCursor | undefined)[]
  page: number
}

function startQuery(filters: AuditLogFilters): Query {
  return { filters, cursors: [undefined], page: 0 }
}

/** A window of the log, page by page: what is written meanwhile appears only with the next query. */
export function useAuditLogs() {
  const [query, setQuery] = useState(() => startQuery({ endTime: new Date().toISOString() }))
  // What was found last stays while another page is on its way. One row too many tells that yet another follows.
  const [found, setFound] = useState<{ page: number; rows: AuditLogRow[] }>({ page: 0, rows: [] })
  const [isLoading, setLoading] = useState(true)
  const [isExporting, setExporting] = useState(false)
  const [message, setMessage] = useState<Message | null>(null)
  const activeTabId = useUIStore((state) => state.activeTabId)
  const { page, cursors } = query
  const filters: AuditLogFilters = { ...query.filters, cursor: cursors[page] }

  function fail(failure: unknown, fallback: string) {
    setFound({ page, rows: [] })
    setMessage({ tone: 'bad', text: failureText(failure, fallback) })
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: every change of tab shows the page afresh
  useEffect(() => {
    let isLate = false
    const ifWanted = (act: () => void) => isLate || act()
    setLoading(true)
    setMessage(null)
    listPage(filters)
      .then((rows) => ifWanted(() => setFound({ page, rows })))
      .catch((error: unknown) => ifWanted(() => fail(error, '获取操作日志失败')))
      .finally(() => ifWanted(() => setLoading(false)))
    return () => {
      isLate = true
    }
  }, [query, activeTabId])

  async function exportPage() {
    if (isLoading || isExporting) return
    setExporting(true)
    setMessage(null)
    try {
      const reply = await bridge.api.auditLog.export({
        filters: { ...filters, limit: PAGE_SIZE },
        operationId: crypto.randomUUID(),
        choosePath: true,
      })
      if (reply.success) {
        setMessage({ tone: 'good', text: `已导出当前筛选页 ${reply.rowCount ?? 0} 条，导出动作已留痕。` })
      } else if (!reply.cancelled) fail(reply, '导出操作日志失败')
    } catch (error) {
      fail(error, '导出操作日志失败')
    } finally {
      setExporting(false)
    }
  }

  function showNextPage() {
    const last = found.rows[PAGE_SIZE - 1]
    if (isLoading || !last) return
    const cursor = { createdAt: last.created_at, id: last.id }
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
    isExporting,
    message,
    setMessage,
    search: (wanted: AuditLogFilters) => setQuery(startQuery(wanted)),
    showNextPage,
    showPreviousPage,
    exportPage,
  }
}

async function listPage(filters: AuditLogFilters): Promise<AuditLogRow[]> {
  return bridge.api.auditLog.list({ ...filters, limit: PAGE_SIZE + 1 })
}
