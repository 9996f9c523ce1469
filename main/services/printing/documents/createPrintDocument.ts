/*
 * Turns a print request into a document of segments, together with the settings and locks its
 * preview starts from. A book brings its columns and rows in the request, while vouchers and
 * report snapshots are read from the database by their ids. The request's type picks the builder,
 * and each builder decides the orientation once and uses it for both the document and the
 * settings. Requests that mix report types, or name none, end in an error before anything is laid
 * out.
 */
import type { DatabaseSync } from 'node:sqlite'
import type {
  BatchPrintPayload,
  BookPrintPayload,
  PrintControlLocks,
  PrintPreparePayload,
  PrintPreviewSettings,
  ReportPrintPayload,
  VoucherPrintPayload,
} from '../../../../shared/contracts/requests/print.ts'
import { getReportSnapshotDetail } from '../../reporting/reportSnapshotCatalog.ts'
import type { PrintDocument } from '../printDocument.ts'
import { buildDefaultPreviewSettings, resolveBookPrintOrientation } from '../printSettings.ts'
import { getReportSegment, resolveReportPrintSettings } from './reportSegment.ts'
import { buildVoucherRecords } from './voucherRecords.ts'

export interface PreparedPrintDocument {
  type: PrintPreparePayload['type']
  /** The ledger to which the printed records belong, whatever the request said. */
  ledgerId: number
  /**
   * For a statement held to one page these already contain the estimated scale.
   */
  settings: PrintPreviewSettings
  controlLocks: PrintControlLocks | null
  document: PrintDocument
}

export function createPrintDocument(db: DatabaseSync, payload: PrintPreparePayload): PreparedPrintDocument {
  if (payload.type === 'book') return createBookDocument(payload)
  // Both 'report' and 'batch' end up in the report builder: a single report is treated as a batch
  // of one.
  return payload.type === 'voucher' ? createVoucherDocument(db, payload) : createReportDocument(db, payload)
}

/**
 * Keeps the order of the request, which matters because the first snapshot decides type,
 * orientation and scale for a whole batch.
 */
export function listRequestedSnapshots(db: DatabaseSync, payload: ReportPrintPayload | BatchPrintPayload) {
  const snapshotIds = payload.type === 'report' ? [payload.snapshotId] : payload.snapshotIds
  return snapshotIds.map((snapshotId) => getReportSnapshotDetail(db, snapshotId, payload.ledgerId))
}

function createReportDocument(
  db: DatabaseSync,
  payload: ReportPrintPayload | BatchPrintPayload,
): PreparedPrintDocument {
  const snapshots = listRequestedSnapshots(db, payload)
  const [first] = snapshots
  // An empty batch has no first snapshot and gets the same error. One type is required because a
  // single orientation and a single set of settings serve all segments.
  if (!first || snapshots.some(({ report_type }) => report_type !== first.report_type))
    throw new Error('批量打印仅支持同一报表类型')

  // A batch is named after its first statement: '报表' becomes '报表 批量打印'.
  const title = payload.type === 'report' ? first.report_name : `${first.content.title} 批量打印`
  const orientation = first.report_type === 'equity_statement' ? 'landscape' : 'portrait'
  const segments = snapshots.map((snapshot) => getReportSegment(snapshot, payload.renderOptions))
  return {
    type: payload.type,
    ledgerId: first.ledger_id,
    ...resolveReportPrintSettings(segments[0]!, buildDefaultPreviewSettings(orientation), orientation),
    document: { title, orientation, showPageNumber: false, segments },
  }
}

function createBookDocument(payload: BookPrintPayload): PreparedPrintDocument {
  const {
    title,
    subtitle,
    ledgerName = '',
    periodLabel,
    subjectLabel,
    titleMetaLines,
    columns,
    rows,
  } = payload
  const orientation = resolveBookPrintOrientation(columns.length)
  const header = { title, ledgerName, periodLabel, unitLabel: '元', subjectLabel, titleMetaLines }
  // An empty or absent line becomes an empty list, which flatMap drops, so no blank line is left
  // above the table.
  const metaLines = [subtitle, subjectLabel].flatMap((line) => line || [])
  return {
    type: 'book',
    ledgerId: payload.ledgerId,
    settings: buildDefaultPreviewSettings(orientation),
    controlLocks: null,
    document: {
      title,
      orientation,
      showPageNumber: false,
      segments: [{ kind: 'table', ...header, headerMode: 'book', metaLines, columns, rows }],
    },
  }
}

function createVoucherDocument(
  db: DatabaseSync,
  { voucherIds, layout, doubleGapPx }: VoucherPrintPayload,
): PreparedPrintDocument {
  const { ledgerId, ledgerName, records } = buildVoucherRecords(db, voucherIds)
  // The type follows the number of ids, not the request: one id gives 'voucher', two or more give
  // 'batch'.
  return {
    type: voucherIds.length > 1 ? 'batch' : 'voucher',
    ledgerId,
    settings: buildDefaultPreviewSettings('portrait'),
    controlLocks: null,
    document: {
      title: '记账凭证打印',
      orientation: 'portrait',
      showPageNumber: false,
      segments: [
        {
          kind: 'voucher',
          title: '记账凭证',
          ledgerName,
          periodLabel: '',
          layout,
          doubleGapPx,
          vouchers: records,
        },
      ],
    },
  }
}
