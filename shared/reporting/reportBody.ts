import type { ReportSnapshotDetail } from '../contracts/requests/report.ts'
import type { ReportSnapshotContent } from '../contracts/statement.ts'
import type { TableCell } from '../contracts/table.ts'
import {
  buildPresentedReportTables,
  describeReportLine,
  type ReportRenderOptions,
} from './reportTablePresentation.ts'

/** A table of a statement, or a section of one that was stored without tables. Amounts are in cents. */
export interface ReportBlock {
  /** Only a section has a title. */
  title?: string
  headers: string[]
  rows: TableCell[][]
}

/** The lines of a stored statement in one form, whichever shape it was stored in. */
export function listReportBlocks(
  { report_type, content }: ReportSnapshotDetail,
  renderOptions?: ReportRenderOptions,
): ReportBlock[] {
  if (!hasTables(content)) return listSectionBlocks(content)
  const tables = buildPresentedReportTables(
    report_type,
    content.tables,
    renderOptions,
    'cents',
    content.scope,
  )
  return (tables ?? []).map(({ columns, rows }) => ({
    headers: columns.map(({ label }) => label),
    rows: rows.map(({ cells }) => cells),
  }))
}

export function hasTables({ tables }: ReportSnapshotContent): boolean {
  return Boolean(tables?.length)
}

export function listSectionHeaders({ tableColumns }: Pick<ReportSnapshotContent, 'tableColumns'>): string[] {
  return ['项目', ...(tableColumns?.length ? tableColumns.map(({ label }) => label) : ['金额'])]
}

/** The headline figures, which close a statement without tables. */
export function buildTotalsBlock({ totals }: ReportSnapshotContent): Required<ReportBlock> {
  return {
    title: '汇总',
    headers: listSectionHeaders({}),
    rows: totals.map(({ label, amountCents }) => [{ value: label }, amountCell(amountCents)]),
  }
}

export function cellText(cell: TableCell | undefined): string {
  return String(cell?.value ?? '')
}

function listSectionBlocks(content: ReportSnapshotContent): ReportBlock[] {
  const { sections, tableColumns } = content
  return sections.map(({ title, rows }) => ({
    title,
    headers: listSectionHeaders(content),
    rows: rows.map((line) => [
      { value: describeReportLine(line) },
      ...(tableColumns?.length
        ? tableColumns.map(({ key }) => amountCell(line.cells?.[key] ?? 0))
        : [amountCell(line.amountCents)]),
    ]),
  }))
}

function amountCell(cents: number): TableCell {
  return { value: cents, isAmount: true }
}
