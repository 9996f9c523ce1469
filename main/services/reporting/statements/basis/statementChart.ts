import type { DatabaseSync } from 'node:sqlite'
import type { LedgerRow } from '../../../../../shared/contracts/requests/ledger.ts'
import { normalizeSubjectCategoryForLedger } from '../../../../../shared/subjects/subjectCategoryRules.ts'

export type StatementLedger = Pick<
  LedgerRow,
  'id' | 'name' | 'standard_type' | 'start_period' | 'current_period'
>

export interface StatementSubject {
  code: string
  /** As the ledger's standard names it today, also in older books. */
  category: string
  isCreditSubject: boolean
}

/** Parents and leaves alike, by code. */
export type StatementChart = ReadonlyMap<string, StatementSubject>

export function readStatementChart(db: DatabaseSync, ledger: StatementLedger): StatementChart {
  const rows = db
    .prepare(
      'SELECT code, category, balance_direction AS direction FROM subjects WHERE ledger_id = ? ORDER BY code',
    )
    .all(ledger.id) as { code: string; category: string; direction: number }[]
  return new Map(
    rows.map(({ code, category, direction }) => [
      code,
      {
        code,
        category: normalizeSubjectCategoryForLedger(ledger.standard_type, category, direction),
        isCreditSubject: direction === -1,
      },
    ]),
  )
}

/** Turns "these subjects belong to that line" into a look-up by top-level subject. */
export function indexByRoot<Line>(
  lines: Iterable<readonly [Line, readonly string[]]>,
): ReadonlyMap<string, Line> {
  return new Map([...lines].flatMap(([line, roots]) => roots.map((root) => [root, line] as const)))
}
