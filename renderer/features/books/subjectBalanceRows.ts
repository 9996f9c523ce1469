import type { StandardType } from '../../../shared/accountingStandards.ts'
import type {
  BalanceAmounts,
  SubjectBalanceRow,
  SubjectCodeRange,
} from '../../../shared/contracts/requests/book.ts'
import { toExactCents } from '../../../shared/money.ts'
import { resolveParentSubjectCodes } from '../../../shared/subjects/subjectParents.ts'
import type { BookRow } from './screen/book.ts'
import { BALANCE_FIELDS } from './screen/bookColumns.ts'

/** A subtotal or the total has no code, and its label for a name. */
export type SubjectBalanceDisplayRow = BookRow &
  BalanceAmounts &
  Pick<SubjectBalanceRow, 'subject_code' | 'subject_name' | 'level' | 'is_leaf'>

type ChartSubject = { code: string; parent_code: string | null; category: string }

/** What one subject adds to the sums. */
interface Share {
  subject_code: string
  category: string
  /** The amounts stand in the order of the six columns. */
  cents: bigint[]
}

const COMMON_SUBTOTALS = { asset: '资产合计', liability: '负债合计' }
const SUBTOTALS: Record<StandardType, Record<string, string | undefined>> = {
  enterprise: { ...COMMON_SUBTOTALS, equity: '所有者权益合计' },
  npo: { ...COMMON_SUBTOTALS, net_assets: '净资产合计' },
}

/** The rows within the range, each subtotal after the last row of its category, and the total at the end. */
export function buildSubjectBalanceDisplayRows(
  answer: readonly SubjectBalanceRow[],
  {
    chart,
    standard,
    range,
  }: { chart: readonly ChartSubject[]; standard: StandardType; range: SubjectCodeRange },
): SubjectBalanceDisplayRow[] {
  const rows = filterSubjectRowsByCodeRange(answer, range)
  const shares = filterSubjectRowsByCodeRange(listShares(answer, chart), range)
  const lastOfCategory = new Map(rows.map((row) => [row.category, row]))
  const displayRows = rows.flatMap((row): SubjectBalanceDisplayRow[] => {
    const dataRow = { ...row, key: row.subject_code, rowType: 'data' } as const
    const label = lastOfCategory.get(row.category) === row && SUBTOTALS[standard][row.category]
    const summed = label ? shares.filter(({ category }) => category === row.category) : []
    if (!label || summed.length === 0) return [dataRow]
    return [dataRow, buildSummaryRow(`subtotal-${row.category.replace('_', '-')}`, label, 'subtotal', summed)]
  })
  if (rows.length === 0 || shares.length === 0) return displayRows
  return [...displayRows, buildSummaryRow('total-all', '借贷总计', 'total', shares)]
}

function filterSubjectRowsByCodeRange<Row extends { subject_code: string }>(
  rows: readonly Row[],
  range: SubjectCodeRange,
): Row[] {
  const [first, last] = [range.subjectCodeStart?.trim(), range.subjectCodeEnd?.trim()]
  return rows.filter(({ subject_code: code }) => !(first && code < first) && !(last && code > last))
}

/**
 * Every leaf, and what a parent holds of its own: an opening balance, or entries from before it had children.
 * Without those, debits and credits of the total would differ.
 */
function listShares(answer: readonly SubjectBalanceRow[], chart: readonly ChartSubject[]): Share[] {
  const parents = resolveParentSubjectCodes(chart)
  const children = Map.groupBy(answer, (row) => parents.get(row.subject_code))
  const rowsByCode = new Map(answer.map((row) => [row.subject_code, row]))
  return chart.flatMap(({ code, category }) => {
    const row = rowsByCode.get(code)
    const below = (children.get(code) ?? []).map((child) => toCents(child).map((cents) => -cents))
    // A parent whose branch comes to nothing is no row of the answer.
    const cents = netBalances(sumColumns(row ? [toCents(row), ...below] : below))
    return row?.is_leaf || cents.some(Boolean) ? { subject_code: code, category, cents } : []
  })
}

function netBalances(cents: bigint[]): bigint[] {
  const net = ([debit = 0n, credit = 0n]: bigint[]) =>
    debit < credit ? [0n, credit - debit] : [debit - credit, 0n]
  return [...net(cents.slice(0, 2)), ...cents.slice(2, 4), ...net(cents.slice(4))]
}

function buildSummaryRow(
  key: string,
  label: string,
  rowType: 'subtotal' | 'total',
  shares: Share[],
): SubjectBalanceDisplayRow {
  const sums = sumColumns(shares.map(({ cents }) => cents)).map(toExactCents)
  const amounts = Object.fromEntries(BALANCE_FIELDS.map((field, index) => [field, sums[index]]))
  const row = { key, rowType, subject_code: '', subject_name: label, level: 0, is_leaf: 0 } as const
  return { ...row, ...(amounts as Record<keyof BalanceAmounts, number>) }
}

function sumColumns(rows: bigint[][]): bigint[] {
  return BALANCE_FIELDS.map((_, index) => rows.reduce((sum, cents) => sum + (cents[index] ?? 0n), 0n))
}

function toCents(row: BalanceAmounts): bigint[] {
  return BALANCE_FIELDS.map((field) => BigInt(row[field]))
}
