/*
 * Turns the net flows of each line into the rows of one section of a cash-flow statement, and into
 * the net over several sections. Flows come in signed, money received as positive. Payment lines
 * and their total are turned round for display, while the nets add up the flows as they are.
 */
import type { TableRow } from '../../../../../shared/contracts/table.ts'
import { sumAmounts } from '../../../../../shared/money.ts'
import type { CashFlowsByLine } from './cashFlows.ts'
import { createAmountRow } from './statementContent.ts'

export interface FlowRow {
  key: string
  label: string
}

/** Operating, investing or financing. */
export interface FlowSection {
  heading: FlowRow
  receipts: readonly FlowRow[]
  receiptTotal: FlowRow
  payments: readonly FlowRow[]
  paymentTotal: FlowRow
  net: FlowRow
}

/** A refund lowers its line, which may turn negative: only so do the lines add up to the change in cash. */
export function buildSectionRows(section: FlowSection, columns: readonly CashFlowsByLine[]): TableRow[] {
  const { heading, receipts, receiptTotal, payments, paymentTotal, net } = section
  // On a payment line a flow of -3000 shows as 3000; a further refund of 4000 makes the flow 1000
  // and the shown amount -1000.
  const row = ({ key, label }: FlowRow, lines: readonly FlowRow[], sign: bigint) =>
    createAmountRow(
      key,
      label,
      columns.map((flows) => sign * sumLines(lines, flows)),
    )
  // The heading sums no lines, so it shows amounts of 0.
  return [
    row(heading, [], 1n),
    ...receipts.map((receipt) => row(receipt, [receipt], 1n)),
    row(receiptTotal, receipts, 1n),
    ...payments.map((payment) => row(payment, [payment], -1n)),
    row(paymentTotal, payments, -1n),
    row(net, [...receipts, ...payments], 1n),
  ]
}

/** Received less paid. */
export function sumNetFlow(sections: readonly FlowSection[], flows: CashFlowsByLine): bigint {
  return sumLines(
    sections.flatMap(({ receipts, payments }) => [...receipts, ...payments]),
    flows,
  )
}

function sumLines(lines: readonly FlowRow[], flows: CashFlowsByLine): bigint {
  // A line without flows is missing from the map and counts as 0.
  return sumAmounts(lines.map(({ key }) => flows.get(key) ?? 0n))
}
