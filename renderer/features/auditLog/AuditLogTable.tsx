/*
 * Renders audit log rows as a table of seven columns, most of whose cells stack a main line over a
 * muted one. It keeps no state: rows and the loading flag come from the caller, and the texts come
 * from auditLogText. With no rows, a single wide cell tells whether they are still loading or
 * nothing was found.
 */
import type { ReactNode } from 'react'
import type { AuditLogState } from '../../../shared/contracts/auditLog.ts'
import type { AuditLogRow } from '../../../shared/contracts/requests/auditLog.ts'
import {
  Badge,
  type BadgeTone,
  BusyState,
  Cell,
  EmptyState,
  formatTime,
  HeadCell,
  Row,
  Table,
} from '../../ui/index.ts'
import { describeId, describeTarget, detailsSummary, STATE_LABELS } from './auditLogText.ts'

export function AuditLogTable({ rows, isLoading }: { rows: AuditLogRow[]; isLoading: boolean }) {
  // Rows that are present stay visible during loading, and only aria-busy tells of it. The colSpan
  // of the empty line must match the number of head cells.
  return (
    <Table aria-label="操作日志列表" aria-busy={isLoading} className="flex-1">
      <thead>
        <tr>
          <HeadCell>时间 / ID</HeadCell>
          <HeadCell>账套 / 操作人</HeadCell>
          <HeadCell>模块 / 动作</HeadCell>
          <HeadCell>状态</HeadCell>
          <HeadCell className="wide:w-[22%]">目标 / operationId</HeadCell>
          <HeadCell>原因 / 审批标记</HeadCell>
          <HeadCell className="wide:w-[28%]">动作与恢复摘要</HeadCell>
        </tr>
      </thead>
      <tbody>
        {rows.map((row) => (
          <LogRow key={row.id} row={row} />
        ))}
        {rows.length === 0 && (
          <tr>
            <Cell colSpan={7} className="border-0">
              {isLoading ? (
                <BusyState>正在加载操作日志…</BusyState>
              ) : (
                <EmptyState>暂无符合条件的操作日志</EmptyState>
              )}
            </Cell>
          </tr>
        )}
      </tbody>
    </Table>
  )
}

function LogRow({ row }: { row: AuditLogRow }) {
  // The name and the id can be missing independently: no name with id 5 reads 未知操作人（5）, and a null
  // id leaves out the brackets.
  const user = (row.username ?? '未知操作人') + (row.user_id === null ? '' : `（${row.user_id}）`)
  // The cells must keep the order of the head cells above. An empty reason or approval tag shows a
  // dash just as null does, because || is used rather than ??.
  return (
    <Row className="*:py-1.5 *:align-top">
      <Lines first={formatTime(row.created_at)} second={describeId(row.id)} className="whitespace-nowrap" />
      <Lines first={row.ledger_id === null ? '全局' : `账套 ${row.ledger_id}`} second={user} />
      <Lines first={row.module} second={row.action} className="wrap-break-word max-wide:wrap-anywhere" />
      <Cell>
        <Badge tone={STATE_TONES[row.status]}>{STATE_LABELS[row.status]}</Badge>
      </Cell>
      <Lines first={describeTarget(row)} second={row.operation_id} />
      <Lines first={row.reason || '—'} second={row.approval_tag || '—'} />
      <Cell className="wrap-anywhere">{detailsSummary(row.details_json)}</Cell>
    </Row>
  )
}

/**
 * A className replaces the default wrapping instead of adding to it, so a caller that passes one
 * must settle how long text breaks.
 */
function Lines({ first, second, className }: { first: string; second: ReactNode; className?: string }) {
  return (
    <Cell className={className ?? 'wrap-anywhere'}>
      <p>{first}</p>
      <p className="text-note text-muted">{second}</p>
    </Cell>
  )
}

/**
 * The Record type demands a tone for every state, so a state added to AuditLogState fails type
 * checking until it gets one here.
 */
const STATE_TONES: Record<AuditLogState, BadgeTone> = {
  succeeded: 'good',
  failed: 'bad',
  planned: 'neutral',
  running: 'current',
  recovery_required: 'waiting',
}
