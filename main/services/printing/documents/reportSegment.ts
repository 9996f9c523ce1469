/*
 * Converts a stored statement into one printable table and settles the settings it is shown with.
 * A snapshot holds either tables or sections of lines, and both are brought to the same columns
 * and rows, with amounts in yuan. The segment has to be built before its settings, because the
 * scale of a single-page statement is estimated from the finished columns and rows.
 */
import type {
  PrintControlLocks,
  PrintOrientation,
  PrintPreviewSettings,
} from '../../../../shared/contracts/requests/print.ts'
import type { ReportSnapshotDetail } from '../../../../shared/contracts/requests/report.ts'
import type {
  ReportSnapshotContent,
  ReportTable,
  ReportType,
} from '../../../../shared/contracts/statement.ts'
import type { TableColumn, TableRow } from '../../../../shared/contracts/table.ts'
import {
  buildPresentedReportTables,
  describeReportLine,
  type ReportRenderOptions,
} from '../../../../shared/reporting/reportTablePresentation.ts'
import { estimateSinglePageScalePercent } from '../layout/estimate.ts'
import type { PrintTableSegment } from '../printDocument.ts'

/**
 * Membership sets forceSinglePage on the segment, which in turn fixes and locks orientation and
 * scale.
 */
const SINGLE_PAGE_REPORTS: ReportType[] = ['balance_sheet', 'activity_statement', 'cashflow_statement']

export function getReportSegment(
  { content, report_type, ledger_name, period }: ReportSnapshotDetail,
  renderOptions?: ReportRenderOptions,
): PrintTableSegment {
  const tables = buildPresentedReportTables(report_type, content.tables, renderOptions, 'yuan', content.scope)
  // All tables are printed under one head, that of the first. If it has no columns, or there are
  // no tables, the columns of the sections are used.
  const columns = tables?.[0]?.columns.length ? tables[0].columns : listSectionColumns(content)
  return {
    kind: 'table',
    title: content.title,
    ledgerName: ledger_name,
    periodLabel: period,
    unitLabel: '元',
    forceSinglePage: SINGLE_PAGE_REPORTS.includes(report_type),
    columns: columns.map(({ key, label }) => ({
      key,
      label,
      align: key === 'item' || key.endsWith('label') ? 'left' : 'right',
    })),
    rows: tables ? tables.flatMap(listTableRows) : listSectionRows(content),
  }
}

/** A statement that must stand on one page chooses its own orientation and scale; margins and density stay the user's. */
export function resolveReportPrintSettings(
  segment: PrintTableSegment,
  settings: PrintPreviewSettings,
  ownOrientation: PrintOrientation,
): { settings: PrintPreviewSettings; controlLocks: PrintControlLocks | null } {
  if (!segment.forceSinglePage) return { settings, controlLocks: null }
  // The estimate is given the settings with the statement's own orientation, so this replacement
  // has to come first.
  const turned = { ...settings, orientation: ownOrientation }
  return {
    settings: { ...turned, scalePercent: estimateSinglePageScalePercent(segment, turned) },
    controlLocks: { orientation: true, scalePercent: true },
  }
}

/**
 * The table's key goes in front of the row's, 't' and 'r' giving 't-r', so equal row keys in two
 * tables stay apart. A stored isAmount wins, even when false; without one, a number counts as an
 * amount except in the first column.
 */
function listTableRows(table: ReportTable): TableRow[] {
  return table.rows.map(({ key, cells }) => ({
    key: `${table.key}-${key}`,
    cells: cells.map(({ value, isAmount }, index) => ({
      value,
      isAmount: isAmount ?? (typeof value === 'number' && index > 0),
    })),
  }))
}

// Older stored statements have sections of lines in place of tables.

function listSectionColumns({ tableColumns }: ReportSnapshotContent): TableColumn[] {
  const amounts = tableColumns?.length ? tableColumns : [{ key: 'amount', label: '金额' }]
  return [{ key: 'label', label: '项目' }, ...amounts]
}

function listSectionRows({ sections, tableColumns }: ReportSnapshotContent): TableRow[] {
  return sections.flatMap((section) =>
    section.rows.map((line) => {
      // Tests the same condition as listSectionColumns, so that each row has as many cells as
      // there are columns. A column for which the line has no cell shows 0.
      const amountsCents = tableColumns?.length
        ? tableColumns.map(({ key }) => line.cells?.[key] ?? 0)
        : [line.amountCents]
      const amounts = amountsCents.map((cents) => ({ value: cents / 100, isAmount: true }))
      return { key: `${section.key}-${line.key}`, cells: [{ value: describeReportLine(line) }, ...amounts] }
    }),
  )
}
