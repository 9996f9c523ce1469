/*
 * Builds the print request of a journal with as many rows as a test needs, without a database.
 * Everything in it follows from the arguments, so equal calls give equal payloads.
 */
import type { BookPrintPayload } from '../../../shared/contracts/requests/print.ts'
import type { TableColumn } from '../../../shared/contracts/table.ts'
import { toVoucherLabel } from '../../../shared/vouchers/voucherLabel.ts'

/**
 * Cells have no keys of their own, so this order must match the five texts and two amounts of each
 * row.
 */
const COLUMNS: TableColumn[] = [
  { key: 'voucher_date', label: '日期', align: 'left' },
  { key: 'voucher_number', label: '凭证号', align: 'left' },
  { key: 'summary', label: '摘要', align: 'left' },
  { key: 'subject_code', label: '科目编码', align: 'left' },
  { key: 'subject_name', label: '科目名称', align: 'left' },
  { key: 'debit', label: '借方', align: 'right' },
  { key: 'credit', label: '贷方', align: 'right' },
]

/** A journal as its screen sends it. Row N has the key "N", the voucher 记-N and a debit of ten million and N yuan. */
export function buildJournalPayload(
  ledgerId: number,
  rowCount: number,
  summaries: Record<number, string> = {},
): BookPrintPayload {
  const rows = Array.from({ length: rowCount }, (_, index) => {
    const number = index + 1
    // Summaries are looked up by row number, counted from 1. An empty string stays empty, because
    // `??` replaces only a missing one.
    const texts = [
      '2026-01-31',
      toVoucherLabel('记', number),
      summaries[number] ?? '收到客户货款',
      '10020101',
      '工商银行基本户',
    ]
    // Row 3 gets a debit of 10000003 and a credit of 0.
    const amounts = [10_000_000 + number, 0].map((value) => ({ value, isAmount: true }))
    return { key: String(number), cells: [...texts.map((value) => ({ value })), ...amounts] }
  })
  return {
    type: 'book',
    ledgerId,
    bookType: 'journal',
    title: '序时账',
    ledgerName: '晨光商贸有限公司',
    periodLabel: '2026-01-01 至 2026-01-31',
    columns: COLUMNS,
    rows,
  }
}
