/*
 * Writes report snapshots to disk, singly or as a batch. The format picks the writer: the workbook
 * writer for xlsx, or an HTML page turned into a PDF for the rest. A batch plans all its names
 * first, then sends each snapshot through the single export.
 */
import { join } from 'node:path'
import type {
  ReportExportFormat,
  ReportSnapshotDetail,
} from '../../../../shared/contracts/requests/report.ts'
import type { ReportRenderOptions } from '../../../../shared/reporting/reportTablePresentation.ts'
import type { UserData } from '../../../runtime/runtimeContext.ts'
import { writeHtmlSnapshotPdf } from '../../pages/pagePdf.ts'
import { planBatchFileNames } from './reportExportPaths.ts'
import { buildReportSnapshotHtml } from './reportPage.ts'
import { writeReportSnapshotExcel } from './reportWorkbook.ts'

export interface ReportOutput {
  format: ReportExportFormat
  renderOptions?: ReportRenderOptions
}

/** Answers the path written. An earlier file of that name is replaced. */
export async function exportReportSnapshotToFile(
  runtime: UserData,
  detail: ReportSnapshotDetail,
  filePath: string,
  { format, renderOptions }: ReportOutput,
): Promise<string> {
  if (format === 'xlsx') return writeReportSnapshotExcel(runtime, filePath, detail, renderOptions)
  return writeHtmlSnapshotPdf(runtime, filePath, buildReportSnapshotHtml(detail, renderOptions))
}

/** One file after the other. The first failure ends the batch; the files before it stay. */
export async function exportReportSnapshotsBatch(
  runtime: UserData,
  details: readonly ReportSnapshotDetail[],
  folder: string,
  output: ReportOutput,
): Promise<string[]> {
  const written: string[] = []
  for (const [index, name] of planBatchFileNames(details, output.format).entries()) {
    // The plan holds one name per snapshot in the same order, so the index pairs them. Waiting
    // here keeps a single export running at a time; with two reports both named A, the files are A
    // and A (2).
    written.push(await exportReportSnapshotToFile(runtime, details[index]!, join(folder, name), output))
  }
  return written
}
