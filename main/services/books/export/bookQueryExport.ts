/*
 * Proposes a path for a book export, remembers the folder of a chosen file, and writes the table
 * to disk. Proposing and remembering meet in one settings key, so both must use the same one.
 * Writing doesn't remember the folder: a caller who wants that calls rememberBookQueryExportDir as
 * well.
 */
import { join } from 'node:path'
import type { DatabaseSync } from 'node:sqlite'
import { writeUserFile } from '../../../files/userFile.ts'
import type { RuntimeContext } from '../../../runtime/runtimeContext.ts'
import { getExportFolder, rememberFolderOf } from '../../settings/pathPreference.ts'
import type { ExportHeading, ExportTable } from './exportTable.ts'
import { buildDefaultBookExportFileName } from './exportTexts.ts'

/** One folder for all users, in the window and on the command line. */
export const BOOK_QUERY_EXPORT_LAST_DIR_KEY = 'book_query_export_last_dir'

export function buildBookQueryExportDefaultPath(
  db: DatabaseSync,
  { documentsPath }: RuntimeContext,
  heading: ExportHeading,
): string {
  const folder = getExportFolder(db, documentsPath, {
    keys: [BOOK_QUERY_EXPORT_LAST_DIR_KEY],
    defaultFolder: '账簿导出',
  })
  return join(folder, buildDefaultBookExportFileName(heading))
}

export function rememberBookQueryExportDir(db: DatabaseSync, filePath: string): void {
  rememberFolderOf(db, BOOK_QUERY_EXPORT_LAST_DIR_KEY, filePath)
}

/** Each writer brings a heavy library, so it is loaded only here. */
export async function exportBookQueryToFile(
  runtime: RuntimeContext,
  table: ExportTable,
  filePath: string,
): Promise<void> {
  // Any format but 'xlsx' ends in the PDF writer. Both writers take the stream first and the table
  // second, so one call serves either.
  const write =
    table.format === 'xlsx'
      ? (await import('./writeExcel.ts')).writeBookExportExcel
      : (await import('./writePdf.ts')).writeBookExportPdf
  await writeUserFile(runtime, filePath, (stream) => write(stream, table))
}
