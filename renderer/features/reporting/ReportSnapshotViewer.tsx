// biome-ignore-all lint/suspicious/noArrayIndexKey: a statement's keys repeat, and its lines never move
import type { ReportSnapshotDetail } from '../../../shared/contracts/requests/report.ts'
import type { ReportScope } from '../../../shared/contracts/statement.ts'
import type { TableCell } from '../../../shared/contracts/table.ts'
import {
  cellText,
  hasTables,
  listReportBlocks,
  type ReportBlock,
} from '../../../shared/reporting/reportBody.ts'
import { holdsAmount, type ReportRenderOptions } from '../../../shared/reporting/reportTablePresentation.ts'
import { Amount, Badge, Cell, EmptyState, formatTime, HeadCell, Panel, Row, Table } from '../../ui/index.ts'
import { getReportTypeLabel } from './reportTypes.ts'

/** Shows a stored statement, and nothing else. What it stands in scrolls. */
export function ReportSnapshotViewer({
  detail,
  renderOptions,
}: {
  detail: ReportSnapshotDetail
  renderOptions?: ReportRenderOptions
}) {
  const { content } = detail
  // Both layouts below draw from these blocks, so the render options do their work here and are
  // not passed further down.
  const blocks = listReportBlocks(detail, renderOptions)
  // Content that has tables is drawn as tables one under another; other content becomes titled
  // panels in a grid. The header and the totals stick to the left edge, so they stay in view while
  // a wide table is scrolled sideways. With no totals the dl has no children, and empty:hidden
  // then takes it away together with its margin.
  return (
    <>
      <header className="sticky left-0 flex items-start justify-between gap-4">
        <div className="min-w-0 text-note text-muted">
          <h3 className="text-body font-semibold text-ink">{detail.report_name}</h3>
          {content.formCode && <p>{content.formCode}</p>}
          <p>{`账套：${detail.ledger_name} | 期间：${detail.period} | 生成时间：${formatTime(detail.generated_at)}`}</p>
          <p>{describeScope(content.scope)}</p>
        </div>
        <Badge tone="current">{getReportTypeLabel(detail.report_type)}</Badge>
      </header>
      <dl className="sticky left-0 mt-3 grid grid-cols-2 gap-3 empty:hidden min-[1000px]:grid-cols-4">
        {content.totals.map(({ label, amountCents }, index) => (
          <div key={index} className="rounded-panel bg-ground px-3 py-2">
            <dt className="text-note text-muted">{label}</dt>
            <dd className="text-title font-semibold">
              <Amount cents={amountCents} />
            </dd>
          </div>
        ))}
      </dl>
      {hasTables(content) ? (
        blocks.map((block, index) => <StatementTable key={index} block={block} />)
      ) : (
        <div className="mt-3 grid gap-3 wide:grid-cols-2">
          {blocks.map((block, index) => (
            <StatementSection key={index} block={block} hasColumns={Boolean(content.tableColumns?.length)} />
          ))}
        </div>
      )}
    </>
  )
}

function describeScope({ startDate, endDate, asOfDate, includeUnpostedVouchers }: ReportScope): string {
  // Only a plain true counts as including unposted vouchers; a scope without the flag reads as
  // posted ones only.
  const basis = includeUnpostedVouchers === true ? '含未记账凭证' : '仅已记账凭证'
  // A missing asOfDate leaves an empty entry, which the filter removes so that no stray separator
  // is shown. From 2025-06-01 to 2025-06-30 without it, the line is 取数范围：2025-06-01 至 2025-06-30 |
  // 口径：仅已记账凭证.
  return [`取数范围：${startDate} 至 ${endDate}`, asOfDate && `截至时点：${asOfDate}`, `口径：${basis}`]
    .filter(Boolean)
    .join(' | ')
}

function StatementTable({ block }: { block: ReportBlock }) {
  // The table may grow as wide as its content, and the box around the viewer scrolls it. Clipping,
  // unlike hidden or auto overflow, makes no scroll container, so sticky parts inside still follow
  // that outer box. The headers keep the line breaks in their text.
  return (
    <Table className="mt-3 min-w-fit overflow-clip!">
      <thead>
        <tr>
          {block.headers.map((header, index) => (
            <HeadCell key={index} align="center" className="min-w-14 py-1 whitespace-pre-line!">
              {header}
            </HeadCell>
          ))}
        </tr>
      </thead>
      <Lines rows={block.rows} />
    </Table>
  )
}

/**
 * Whether there is a head row is decided for the whole content and not for each block: without
 * table columns the lines are drawn alone.
 */
function StatementSection({ block, hasColumns }: { block: ReportBlock; hasColumns: boolean }) {
  // A block without lines says that there is no data, even when it has columns, instead of showing
  // a bare head.
  return (
    <Panel title={block.title} className="min-w-0">
      {block.rows.length === 0 ? (
        <EmptyState>本期暂无数据</EmptyState>
      ) : (
        <Table>
          {hasColumns && (
            <thead>
              <tr>
                {block.headers.map((header, index) => (
                  <HeadCell
                    key={index}
                    align={index === 0 ? 'left' : 'right'}
                    className={index === 0 ? 'min-w-[220px]' : 'min-w-[120px]'}
                  >
                    {header}
                  </HeadCell>
                ))}
              </tr>
            </thead>
          )}
          <Lines rows={block.rows} />
        </Table>
      )}
    </Panel>
  )
}

/** A cell keeps its blanks: two of them before a label are all that marks a sub-line. */
function Lines({ rows }: { rows: TableCell[][] }) {
  // The first column holds the labels and is aligned left; the others are aligned right. A cell
  // that holds an amount is passed on in cents for Amount to format, and the rest goes through
  // cellText. Labels may wrap, while the other cells stay on one line.
  return (
    <tbody>
      {rows.map((cells, rowIndex) => (
        <Row key={rowIndex}>
          {cells.map((cell, index) => (
            <Cell
              key={index}
              align={index === 0 ? 'left' : 'right'}
              className={index === 0 ? 'min-w-44 py-1 whitespace-pre-wrap' : 'whitespace-pre'}
            >
              {holdsAmount(cell) ? <Amount cents={cell.value} /> : cellText(cell)}
            </Cell>
          ))}
        </Row>
      ))}
    </tbody>
  )
}
