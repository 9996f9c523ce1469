/*
 * Shows the audit log to administrators and a refusal to everyone else. The content joins three
 * parts: the filter form sends typed text, readFilters turns it into filters, and the useAuditLogs
 * hook loads pages whose rows go to the table. Loading and exporting close the controls only once
 * they last, so quick replies do not make the screen flicker.
 */
import { Download } from 'lucide-react'
import { useAuthStore } from '../../state/user/authStore.ts'
import { Button, bad, MessageLine, Notice, Page, PageHead, useFocusReturn, useLate } from '../../ui/index.ts'
import { AuditLogFilterForm } from './AuditLogFilterForm.tsx'
import { AuditLogTable } from './AuditLogTable.tsx'
import { type AuditLogForm, readFilters } from './auditLogQuery.ts'
import { PAGE_SIZE, useAuditLogs } from './useAuditLogs.ts'

/** Who did what, and how it ended: for administrators, to read only. */
export function AuditLogPage() {
  const user = useAuthStore((state) => state.user)
  // The content mounts for administrators only, so its hook sends no request for others. The key
  // remounts it for another user, which drops the query, rows and message of the one before.
  if (user?.isAdmin) return <AuditLogContent key={user.id} />
  return (
    <Page>
      <Notice tone="bad">无权限：仅管理员可查看操作日志。</Notice>
    </Page>
  )
}

function AuditLogContent() {
  const logs = useAuditLogs()
  const { isLoading, isExporting, page } = logs
  // Quick work leaves the screen as it is; lasting work closes it, and shows no rows of another query.
  const isLoadingLong = useLate(isLoading)
  // An export closes the filters and paging too, but it does not empty the rows as long loading
  // does.
  const isClosed = useLate(isLoading || isExporting)
  const keepFocus = useFocusReturn(isClosed)
  const rows = isLoadingLong ? [] : logs.rows

  function search(form: AuditLogForm) {
    try {
      // If readFilters throws, the search is never reached: the query and its rows stay, and the
      // text of the error appears as the message.
      logs.search(readFilters(form, new Date()))
    } catch (error) {
      logs.setMessage(bad((error as Error).message))
    }
  }

  // The page number follows the rows on show: foundPage while the old rows remain, the wanted page
  // once lasting loading has emptied them. Both count from zero, hence the 1 added.
  return (
    <Page aria-label="操作日志页面" onFocus={keepFocus}>
      <PageHead title="操作日志" note="管理员专属 · 只读审计 · 时间按本机时区显示 · 敏感详情不对外提供" />
      <AuditLogFilterForm disabled={isClosed} onSearch={search} />
      <div className="flex shrink-0 items-center gap-4">
        <p className="text-muted">
          第 {(isLoadingLong ? page : logs.foundPage) + 1} 页 · 本页 {rows.length} 条 · 每页最多 {PAGE_SIZE}{' '}
          条
        </p>
        <MessageLine message={logs.message} className="min-w-0 flex-1" />
        <Button
          icon={Download}
          busy={isExporting}
          busyText="正在导出…"
          disabled={isLoadingLong || logs.rows.length === 0}
          onClick={logs.exportPage}
        >
          导出当前页 CSV
        </Button>
      </div>
      <AuditLogTable rows={rows} isLoading={isLoading} />
      <div className="flex shrink-0 justify-end gap-2">
        <Button repeats disabled={isClosed || page === 0} onClick={logs.showPreviousPage}>
          上一页
        </Button>
        <Button repeats disabled={isClosed || !logs.hasNextPage} onClick={logs.showNextPage}>
          下一页
        </Button>
      </div>
    </Page>
  )
}
