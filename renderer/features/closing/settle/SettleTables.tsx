/*
 * Draws the two tables of the settlement page: the carry-forward vouchers that the period already
 * has, and the entries that a run would create. Vouchers go into a plain table as they come.
 * Entries are first turned by toLines into lines of finished text with a total at the end, which
 * the shared columns then only have to show.
 */
import { useMemo } from 'react'
import type {
  CarryForwardPreview,
  ExistingCarryForwardVoucher,
} from '../../../../shared/contracts/requests/carryForward.ts'
import { DELETED, STATUS_TEXT } from '../../../../shared/vouchers/voucherStatus.ts'
import { describeCoded } from '../../../state/subjects/describeCoded.ts'
import { Cell, type Column, DataTable, HeadCell, Row, Table } from '../../../ui/index.ts'
import { formatAmount } from './settleTexts.ts'

/**
 * A row of the preview with its amounts already formatted, so the columns do no calculation.
 */
interface Line {
  /**
   * The position of the entry, or 'total' for the last line. The word can't collide with a number,
   * and rowTone uses it to find the total.
   */
  key: number | 'total'
  summary: string
  subject: string
  debit: string
  credit: string
}

/**
 * Stands outside the component, as it depends on no props and so stays the same array on each
 * render.
 */
const COLUMNS: Column<Line>[] = [
  { key: 'summary', title: '摘要', width: 160, render: (line) => line.summary },
  { key: 'subject', title: '科目', render: (line) => line.subject, fullText: (line) => line.subject },
  { key: 'debit', title: '借方', width: 170, align: 'right', render: (line) => line.debit },
  { key: 'credit', title: '贷方', width: 170, align: 'right', render: (line) => line.credit },
]

/**
 * Deleted vouchers are listed too and differ by their tone and status text.
 */
export function ExistingVouchers({ vouchers }: { vouchers: readonly ExistingCarryForwardVoucher[] }) {
  const title = '当前期间已存在的损益结转凭证'
  return (
    <section className="flex shrink-0 flex-col gap-1.5">
      <h3 className="font-semibold">{title}</h3>
      <Table aria-label={title} className="max-h-[132px]">
        <thead>
          <tr>
            <HeadCell className="w-40">凭证号</HeadCell>
            <HeadCell className="w-40">日期</HeadCell>
            <HeadCell>状态</HeadCell>
          </tr>
        </thead>
        <tbody>
          {vouchers.map(({ id, voucherNumber, voucherDate, status }) => (
            <Row key={id} tone={status === DELETED ? 'deleted' : 'plain'}>
              <Cell>{voucherNumber}</Cell>
              <Cell>{voucherDate}</Cell>
              <Cell>{STATUS_TEXT[status]}</Cell>
            </Row>
          ))}
        </tbody>
      </Table>
    </section>
  )
}

export function PreviewEntries({ preview, isLoading }: { preview: CarryForwardPreview; isLoading: boolean }) {
  const title = '结转预览分录'
  // Built again only for another preview object; a change of isLoading alone leaves the lines as
  // they are.
  const lines = useMemo(() => toLines(preview), [preview])
  return (
    <section className="flex min-h-44 flex-1 flex-col gap-1.5">
      <h3 className="font-semibold">{title}</h3>
      <DataTable
        aria-label={title}
        columns={COLUMNS}
        rows={lines}
        rowKey={(line) => line.key}
        rowTone={(line) => (line.key === 'total' ? 'total' : 'plain')}
        loading={isLoading}
      />
    </section>
  )
}

function toLines({ entries, totalDebit, totalCredit }: CarryForwardPreview): Line[] {
  // A side whose amount is 0 is left blank: an entry with 50000 cents of debit and 0 of credit
  // shows text in the debit column alone. The key is the index in the entries, so it is unique
  // within one preview.
  const lines = entries.map(({ summary, subjectCode, subjectName, debitAmount, creditAmount }, key) => ({
    key,
    summary,
    subject: describeCoded({ code: subjectCode, name: subjectName }),
    debit: debitAmount ? formatAmount(debitAmount) : '',
    credit: creditAmount ? formatAmount(creditAmount) : '',
  }))
  // Unlike in the entries, a total of 0 is written out and not left blank.
  const totals = { debit: formatAmount(totalDebit), credit: formatAmount(totalCredit) }
  // The total is added even when there are no entries, so the table has at least one row.
  return [...lines, { key: 'total', summary: '合计', subject: '', ...totals }]
}
