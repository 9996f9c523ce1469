/*
 * Checks the actor and the ledger before it looks at the table, then normalizes the table, writes
 * it to a file and returns the path. The folder is remembered and the log entry added after the
 * write, so a failed export changes neither.
 */
import {
  buildBookQueryExportDefaultPath,
  exportBookQueryToFile,
  rememberBookQueryExportDir,
} from '../../services/books/export/bookQueryExport.ts'
import { assertExportable, normalizeBookQueryExportPayload } from '../../services/books/export/exportTable.ts'
import { requireCommandActor, requireCommandLedgerAccess } from '../framework/authz.ts'
import { appendActorOperationLog } from '../framework/operationLog.ts'
import { withCommandResult } from '../framework/result.ts'
import type { Command } from '../framework/types.ts'
import { readFields, readId, readText } from './bookPayloads.ts'

/** Writes the table that it is handed; it reads nothing of the books. */
export const exportBookQueryCommand: Command<{ filePath: string }> = (context, payload) =>
  withCommandResult(context, async () => {
    const { db, runtime } = context
    requireCommandActor(context.actor)
    const fields = readFields(payload)
    const ledgerId = readId(fields.ledgerId)
    requireCommandLedgerAccess(db, context.actor, ledgerId)
    assertExportable(fields)
    const table = normalizeBookQueryExportPayload(fields)
    // A path that is missing, empty or not a text reads as '' and gives way to the default one.
    const filePath = readText(fields.filePath) || buildBookQueryExportDefaultPath(db, runtime, table)
    await exportBookQueryToFile(runtime, table, filePath)
    rememberBookQueryExportDir(db, filePath)
    const { title, subtitle, format, rows } = table
    // An unreadable ledger id has become 0 by now, which the log stores as null.
    appendActorOperationLog(context, {
      ledgerId: ledgerId || null,
      module: 'book_query',
      action: 'export',
      targetType: readText(fields.bookType),
      targetId: title,
      details: { title, subtitle, format, rowCount: rows.length, exportPath: filePath },
    })
    return { filePath }
  })
