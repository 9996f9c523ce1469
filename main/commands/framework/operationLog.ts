import { appendOperationLog, type OperationLogInput } from '../../services/logs/appendOperationLog.ts'
import type { CommandContext } from './types.ts'

const CSV_COLUMNS = [
  'id',
  'created_at',
  'module',
  'action',
  'ledger_id',
  'user_id',
  'username',
  'target_type',
  'target_id',
  'reason',
  'approval_tag',
  'details_json',
] as const

type CsvRow = Record<(typeof CSV_COLUMNS)[number], string | number | null>

/** Writes the row in the name of whoever runs the command; the input cannot name somebody else. */
export function appendActorOperationLog(
  { db, actor }: Pick<CommandContext, 'db' | 'actor'>,
  input: Omit<OperationLogInput, 'userId' | 'username'>,
): void {
  appendOperationLog(db, { ...input, userId: actor?.id ?? null, username: actor?.username ?? null })
}

/** Gives the function that logs what happens to one kind of object in ledgers. */
export function createObjectLog(module: string, targetType: string) {
  return (
    context: CommandContext,
    action: string,
    ledgerId: number,
    targetId: number,
    details?: object,
  ): void => appendActorOperationLog(context, { ledgerId, module, action, targetType, targetId, details })
}

export function exportOperationLogsAsCsv(rows: readonly CsvRow[]): string {
  const lines = rows.map((row) => CSV_COLUMNS.map((column) => escapeCsv(row[column])).join(','))
  return [CSV_COLUMNS.join(','), ...lines].join('\n')
}

function escapeCsv(value: string | number | null | undefined): string {
  if (value == null) return ''
  // A spreadsheet would run a text that begins like a formula.
  const text = typeof value === 'string' && /^\s*[=+@-]/.test(value) ? `'${value}` : String(value)
  return /["\r\n,]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text
}
