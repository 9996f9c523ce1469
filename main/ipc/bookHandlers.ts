/*
 * Answers the windows' queries of the account books and exports a displayed table to a file. The
 * five queries go straight to their commands, and telemetry builders note the filters used. An
 * export is checked first, then gets its path from the request or a dialog, and just then receives
 * a command context. Its failures come back as replies in the form that the page expects.
 */
import type { RequestEvent } from '../../platform/messages.ts'
import { type Fields, fieldsOf } from '../../shared/isRecord.ts'
import {
  getAuxiliaryBalancesCommand,
  getAuxiliaryDetailCommand,
  getDetailLedgerCommand,
  getJournalCommand,
  listSubjectBalancesCommand,
} from '../commands/books/bookCommands.ts'
import { exportBookQueryCommand } from '../commands/books/bookExportCommands.ts'
import { createErrorResult } from '../commands/framework/result.ts'
import { invalid } from '../runtime/commandError.ts'
import { buildBookQueryExportDefaultPath } from '../services/books/export/bookQueryExport.ts'
import { assertExportable, readExportHeading } from '../services/books/export/exportTable.ts'
import { FILE_FILTERS } from '../services/exports/exportNames.ts'
import type { IpcServices } from './ipcServices.ts'
import { CANCELLED, toLegacySuccess, toThrownFailure } from './replies.ts'
import { handleInvoke, handleRead, lengthOf, type ReplyTo, type Telemetry } from './typedInvoke.ts'
import { createCommandContextFromEvent } from './windowSessions.ts'

export function registerBookQueryHandlers(services: IpcServices): void {
  // Shared by the journal and the auxiliary balances, which both take a range of subject codes. It
  // notes whether either end was given, not the codes.
  const rangeFacts = queryFacts(({ subjectCodeStart, subjectCodeEnd }) => ({
    hasSubjectCodeStart: Boolean(subjectCodeStart),
    hasSubjectCodeEnd: Boolean(subjectCodeEnd),
  }))
  handleRead(services, 'book:subjectBalances', listSubjectBalancesCommand, {
    fallback: '获取科目余额表失败',
    telemetry: queryFacts(({ keyword, includeZeroBalance }) => ({
      hasKeyword: Boolean(keyword),
      includeZeroBalance: includeZeroBalance === true,
    })),
  })
  handleRead(services, 'book:detailLedger', getDetailLedgerCommand, {
    fallback: '获取明细账失败',
    telemetry: queryFacts(({ subjectCode }) => ({ subjectCode })),
  })
  handleRead(services, 'book:journal', getJournalCommand, {
    fallback: '获取序时账失败',
    telemetry: rangeFacts,
  })
  handleRead(services, 'book:auxiliaryBalances', getAuxiliaryBalancesCommand, {
    fallback: '获取辅助余额表失败',
    telemetry: rangeFacts,
  })
  handleRead(services, 'book:auxiliaryDetail', getAuxiliaryDetailCommand, {
    fallback: '获取辅助明细账失败',
    telemetry: queryFacts(({ subjectCode, auxiliaryItemId }) => ({ subjectCode, auxiliaryItemId })),
  })
  // Uses handleInvoke because exportBook must run a dialog before its command context is made, and
  // builds its own replies.
  handleInvoke(
    services,
    'book:export',
    (event, table) => exportBook(services, event, fieldsOf(table)),
    exportFacts,
  )
}

async function exportBook(
  services: IpcServices,
  event: RequestEvent,
  table: Fields,
): Promise<ReplyTo<'book:export'>> {
  // Two separate try blocks keep two kinds of failure apart. A refusal of the input here becomes
  // an ordinary error result with its own text and code; what is thrown later goes through
  // toThrownFailure with a general text as fallback.
  try {
    // A ledgerId of 0, null or undefined stops here, before any dialog opens.
    if (!table.ledgerId) throw invalid('请选择账套')
    assertExportable(table)
  } catch (refusal) {
    return toLegacySuccess(createErrorResult(refusal))
  }
  try {
    // A path sent by the page skips the dialog. An empty string counts as none sent, and a dialog
    // closed without a choice ends in CANCELLED.
    const filePath = table.filePath || (await askForFile(services, event, table))
    if (!filePath) return CANCELLED
    // Only now: the session may have ended, or the books may have been replaced, while the dialog was open.
    const context = createCommandContextFromEvent(services, event)
    // filePath stands after the spread, so the settled path replaces an empty or missing one in
    // the table.
    return toLegacySuccess(await exportBookQueryCommand(context, { ...table, filePath }))
  } catch (error) {
    return toThrownFailure(error, '导出账簿失败')
  }
}

/**
 * The format read from the heading also picks the file filter: 'pdf' proposes a .pdf name and
 * offers PDF documents. The database is asked for at this moment, and not kept across the dialog.
 */
function askForFile({ dialogs, getDatabase, runtime }: IpcServices, event: RequestEvent, table: Fields) {
  const heading = readExportHeading(table)
  const defaultPath = buildBookQueryExportDefaultPath(getDatabase(), runtime, heading)
  return dialogs.saveFile(event.window, { defaultPath, filters: FILE_FILTERS[heading.format] })
}

/**
 * Builds the telemetry function for one query from the facts special to it. The ledger and the
 * flag for unposted vouchers are added around them. The flag comes last, so ownFacts cannot
 * replace it, and anything but true is noted as false.
 */
function queryFacts(ownFacts: (query: Fields) => Fields): Telemetry {
  return (request) => {
    const query = fieldsOf(request)
    const includeUnpostedVouchers = query.includeUnpostedVouchers === true
    return { ledgerId: query.ledgerId, ...ownFacts(query), includeUnpostedVouchers }
  }
}

/**
 * Describes the export by its size and form: columns and rows are noted as counts, and the path as
 * present or absent, so no figures from the books get in.
 */
function exportFacts(request: unknown): Fields {
  const { ledgerId, bookType, format, columns, rows, filePath } = fieldsOf(request)

  return {
    ledgerId,
    bookType,
    format,
    columnCount: lengthOf(columns),
    rowCount: lengthOf(rows),
    hasFilePath: Boolean(filePath),
  }
}
