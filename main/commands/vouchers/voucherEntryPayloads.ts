/*
 * Turns the raw entries of a voucher payload into typed rows and names the faulty row when one
 * cannot be read. Each field has its own reader, and several accept more than one spelling of
 * their key. A cash flow item given by code is looked up in the ledger, which is why a database is
 * needed; the other fields are worked out from the payload alone.
 */
import type { DatabaseSync } from 'node:sqlite'
import type { VoucherEntryInput } from '../../../shared/contracts/requests/voucher.ts'
import { type Fields, isRecord } from '../../../shared/isRecord.ts'
import { invalid } from '../../runtime/commandError.ts'
import { normalizeCodeLikeField } from '../framework/payloadFields.ts'
import { normalizeAmountText, normalizePositiveInteger } from '../framework/payloadNormalizers.ts'
import type { CommandContext } from '../framework/types.ts'
import { normalizeOptionalVoucherUserText, normalizeVoucherUserText } from './voucherUserText.ts'

const SIDE_LABELS = { debitAmount: '借方', creditAmount: '贷方' } as const

/** The rows of a voucher, empty ones included. One without a summary takes the voucher's description. */
export function normalizeVoucherEntriesField(
  { db }: Pick<CommandContext, 'db'>,
  { entries, description }: Fields,
  ledgerId: number,
): VoucherEntryInput[] {
  if (!Array.isArray(entries)) throw invalid('entries 必须为数组', { field: 'entries' })
  const defaultSummary = normalizeOptionalVoucherUserText(description, 'description', '凭证描述') ?? ''
  return entries.map((entry: unknown, index) => {
    // Messages count rows from 1, while field paths count from 0: the first row is 第1行 in the text
    // and entries[0] in the path.
    const row = index + 1
    if (!isRecord(entry)) throw invalid(`第${row}行分录格式不正确`, { row })
    // Among alternative keys the first that is neither null nor undefined counts, so a debitAmount
    // of 0 wins over a debit of 100. The summary uses || instead, so that an empty one also falls
    // back to the description.
    return {
      summary: readSummary(entry.summary, index) || defaultSummary,
      subjectCode: readSubjectCode(entry.subjectCode ?? entry.subject_code ?? entry.subject, row),
      debitAmount: normalizeAmountField(entry.debitAmount ?? entry.debit, row, 'debitAmount'),
      creditAmount: normalizeAmountField(entry.creditAmount ?? entry.credit, row, 'creditAmount'),
      cashFlowItemId: resolveCashFlowItemId(db, ledgerId, entry, row),
    }
  })
}

function readSummary(summary: unknown, index: number): string {
  // A summary that is not text is treated as absent, not refused.
  if (typeof summary !== 'string') return ''
  return normalizeVoucherUserText(summary, `entries[${index}].summary`, `第${index + 1}行摘要`)
}

function readSubjectCode(value: unknown, row: number): string {
  try {
    return normalizeCodeLikeField(value, 'subjectCode')
  } catch {
    throw invalid(`第${row}行缺少会计科目 subjectCode`, { row, field: 'subjectCode' })
  }
}

function normalizeAmountField(received: unknown, row: number, field: keyof typeof SIDE_LABELS): string {
  try {
    return normalizeAmountText(received, field)
  } catch {
    throw invalid(`第${row}行${SIDE_LABELS[field]}金额格式不正确`, { row, field, received })
  }
}

/** An id counts before a code. Whether the id is one of the ledger's is checked with the entries. */
function resolveCashFlowItemId(
  db: DatabaseSync,
  ledgerId: number,
  entry: Fields,
  row: number,
): number | null {
  const id = entry.cashFlowItemId ?? entry.cashflowItemId
  // An empty id counts as not given and leaves the choice to the code. Zero does not, and goes on
  // to the check for a positive integer.
  if (id != null && id !== '') {
    const details = { row, field: 'cashFlowItemId', received: id }
    return normalizePositiveInteger(id, 'cashFlowItemId', `第${row}行现金流量项目编号无效`, details)
  }
  const typedCode = entry.cashFlowItemCode ?? entry.cashflowItemCode
  // A code that is not text counts as none, which leaves the row without a cash flow item.
  const code = typeof typedCode === 'string' ? typedCode.trim() : ''
  if (!code) return null
  // The search is limited to this ledger, so a code known only in another one is refused.
  const item = db
    .prepare('SELECT id FROM cash_flow_items WHERE ledger_id = ? AND code = ?')
    .get(ledgerId, code)
  if (!item) {
    throw invalid(`第${row}行现金流量项目编码无效：${code}`, { row, field: 'cashFlowItemCode', code })
  }
  return item.id as number
}
