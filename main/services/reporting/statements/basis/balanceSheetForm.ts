import type { ReportLine, ReportSection } from '../../../../../shared/contracts/statement.ts'
import type { TableRow } from '../../../../../shared/contracts/table.ts'
import { sumAmounts, toExactCents } from '../../../../../shared/money.ts'
import { createAmountRow, createHeadingRow } from './statementContent.ts'

// A balance sheet is computed as debit less credit throughout, and turned to its side only when it is shown.
// So a contra subject needs no sign, and the two sides agree whenever each subject is on exactly one line.

export interface FormLine {
  key: string
  label: string
  /** The top-level subjects whose balances it holds. */
  roots: readonly string[]
  /** What a total adds up; it stands below them. */
  parts: readonly FormEntry[]
  /** A deduction shows positive though it lowers its total; a hidden line is in its total and nowhere else. */
  manner?: 'deduction' | 'hidden'
}

/** A text is a heading; an empty one leaves its half of the row free. */
export type FormEntry = FormLine | string

/** The left or the right half of a balance sheet. */
export interface FormSide {
  key: string
  title: string
  /** 1n shows debit balances positive, -1n credit balances. */
  sign: 1n | -1n
  total: FormLine
  /** The lines are numbered on from here; absent where the form has no numbers. */
  firstLineNo?: number
}

/** Debit less credit by the key of a line that is no total. */
export type LineNets = ReadonlyMap<string, bigint>

export function line(key: string, label: string, roots = '', manner?: FormLine['manner']): FormLine {
  return { key, label, roots: roots.split(' ').filter(Boolean), parts: [], manner }
}

export function total(key: string, label: string, parts: readonly FormEntry[]): FormLine {
  return { key, label, roots: [], parts }
}

/** The key of every line with the subjects that it names. */
export function listLineRoots(sides: readonly FormSide[]): [key: string, roots: readonly string[]][] {
  return sides.flatMap((side) => flatten(side.total).filter(isLine)).map(({ key, roots }) => [key, roots])
}

/** What a line or a total shows. */
export function getShownAmount(side: FormSide, key: string, nets: LineNets): bigint {
  const found = flatten(side.total)
    .filter(isLine)
    .find((candidate) => candidate.key === key)
  if (!found) throw new Error(`The balance sheet has no line ${key}`)
  return show(side, found, nets)
}

/** The two sides next to each other. They are paired by position, not by meaning. */
export function buildPairedRows(
  sides: readonly FormSide[],
  columns: readonly LineNets[],
  keyPrefix: string,
): TableRow[] {
  const halves = sides.map((side) => ({ side, entries: listShownEntries(side) }))
  const length = Math.max(...halves.map(({ entries }) => entries.length))
  return Array.from({ length }, (_, index) => {
    const key = `${keyPrefix}-${index + 1}`
    const cells = halves.flatMap(({ side, entries }) => {
      const entry = entries[index] ?? ''
      if (!isLine(entry)) return createHeadingRow(key, entry, columns.length).cells
      const amounts = columns.map((nets) => show(side, entry, nets))
      return createAmountRow(key, entry.label, amounts).cells
    })
    return { key, cells }
  })
}

/** The lines of a side without its headings, with their amounts under the given names. */
export function buildSection(
  side: FormSide,
  columns: Record<string, LineNets>,
  closing: LineNets,
): ReportSection {
  const rows = listShownEntries(side)
    .filter(isLine)
    .map((formLine, index): ReportLine => {
      const cents = (nets: LineNets) => toExactCents(show(side, formLine, nets))
      return {
        key: formLine.key,
        label: formLine.label,
        lineNo: side.firstLineNo === undefined ? '' : String(side.firstLineNo + index),
        amountCents: cents(closing),
        cells: Object.fromEntries(Object.entries(columns).map(([name, nets]) => [name, cents(nets)])),
      }
    })
  return { key: side.key, title: side.title, rows }
}

function show({ sign }: FormSide, formLine: FormLine, nets: LineNets): bigint {
  const parts = flatten(formLine).filter(isLine)
  const netCents = sumAmounts(parts.map(({ key }) => nets.get(key) ?? 0n))
  return netCents * (formLine.manner === 'deduction' ? -sign : sign)
}

function listShownEntries(side: FormSide): FormEntry[] {
  return flatten(side.total).filter((entry) => !isLine(entry) || entry.manner !== 'hidden')
}

function flatten(entry: FormEntry): FormEntry[] {
  return isLine(entry) ? [...entry.parts.flatMap(flatten), entry] : [entry]
}

function isLine(entry: FormEntry): entry is FormLine {
  return typeof entry !== 'string'
}
