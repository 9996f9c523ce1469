import type { DatabaseSync } from 'node:sqlite'
import { isPeriod } from '../../../shared/periods.ts'
import { INDEX_SQL } from '../baseSchema.ts'
import { archiveRows } from './migrationSchema.ts'

/** The label of a report snapshot, such as 2026.02 or 2026.01-2026.03, with hyphens throughout. */
const LABEL = "replace(period, '.', '-')"
const MONTH_END = "date(start_period || '-01', '+1 month', '-1 day')"

/** What older releases left out of the report snapshots, in the order in which it is filled in. */
const SNAPSHOT_PERIODS = [
  { rows: `start_period = '' AND ${LABEL} GLOB '????-??'`, change: `start_period = ${LABEL}` },
  { rows: `end_period = '' AND ${LABEL} GLOB '????-??'`, change: `end_period = ${LABEL}` },
  {
    rows: `(start_period = '' OR end_period = '') AND ${LABEL} GLOB '????-??-????-??'`,
    change: `start_period = substr(${LABEL}, 1, 7), end_period = substr(${LABEL}, 9, 7)`,
  },
  {
    rows: `as_of_date IS NULL AND report_type = 'balance_sheet' AND start_period GLOB '????-??'
      AND ${MONTH_END} IS NOT NULL`,
    change: `as_of_date = ${MONTH_END}`,
  },
]

/** Step 2: evens out what older releases stored, refuses what only a person can decide, and adds the indexes. */
export function migrateLegacyDataAndIndexes(db: DatabaseSync): void {
  for (const { rows, change } of SNAPSHOT_PERIODS) {
    archiveRows(db, 'report_snapshots', rows, '报表期间元数据归一前原记录', 2)
    db.exec(`UPDATE report_snapshots SET ${change} WHERE ${rows}`)
  }
  removeRepeatedSnapshots(db)
  moveLedgerStarts(db)
  refuseDuplicates(db, {
    table: 'vouchers',
    rows: 'status <> 3',
    key: ['ledger_id', 'period', 'voucher_word', 'voucher_number'],
    message: '有效凭证存在重复编号，拒绝自动删除',
  })
  refuseDuplicates(db, {
    table: 'cash_flow_mappings',
    rows: '1',
    key: ['ledger_id', 'subject_code', 'counterpart_subject_code', 'entry_direction'],
    message: '现金流量匹配规则重复，拒绝自动裁决',
  })
  db.exec(INDEX_SQL)
}

/** The earliest month in which a ledger has anything, when that is before its start; else undefined. */
export function planEarlierStart(ledger: {
  start: string
  current: string
  earliest: string | null
}): string | undefined {
  if (!isPeriod(ledger.start)) return undefined
  const months = [ledger.start, ledger.current, ledger.earliest].filter(isPeriod).sort()
  return months[0] === ledger.start ? undefined : months[0]
}

function removeRepeatedSnapshots(db: DatabaseSync): void {
  const rows = `id NOT IN (SELECT max(id) FROM report_snapshots GROUP BY ledger_id, report_type, period)`
  archiveRows(db, 'report_snapshots', rows, '重复报表范围：保留同范围最大 id', 2)
  db.exec(`DELETE FROM report_snapshots WHERE ${rows}`)
}

function moveLedgerStarts(db: DatabaseSync): void {
  const query = db.prepare(
    `SELECT id, start_period AS start, current_period AS current, earliest FROM ledgers
     LEFT JOIN (
       SELECT ledger_id, min(period) AS earliest FROM (
         SELECT ledger_id, period FROM periods
         UNION ALL SELECT ledger_id, period FROM vouchers
         UNION ALL SELECT ledger_id, period FROM initial_balances
       ) GROUP BY ledger_id
     ) ON ledger_id = id`,
  )
  query.setReadBigInts(true)
  const ledgers = query.all() as { id: bigint; start: string; current: string; earliest: string | null }[]
  for (const ledger of ledgers) {
    const newStart = planEarlierStart(ledger)
    if (newStart) moveLedgerStart(db, { id: ledger.id, from: ledger.start, to: newStart })
  }
}

/** The opening balances go along: the books look for them at the ledger's start and nowhere else. */
function moveLedgerStart(db: DatabaseSync, { id, from, to }: { id: bigint; from: string; to: string }): void {
  archiveRows(db, 'ledgers', `id = ${id}`, '账套启用期间归一前原记录', 2)
  db.prepare('UPDATE ledgers SET start_period = ? WHERE id = ?').run(to, id)
  // Both periods have passed as months, so they may stand in the text.
  const movedBalances = `ledger_id = ${id} AND period = '${from}' AND subject_code NOT IN (
    SELECT subject_code FROM initial_balances WHERE ledger_id = ${id} AND period = '${to}')`
  archiveRows(db, 'initial_balances', movedBalances, '期初余额随账套启用期间前移前原记录', 2)
  db.exec(`UPDATE initial_balances SET period = '${to}' WHERE ${movedBalances}`)
}

function refuseDuplicates(
  db: DatabaseSync,
  { table, rows, key, message }: { table: string; rows: string; key: string[]; message: string },
): void {
  const group = db
    .prepare(
      `SELECT json_object(${key.map((name) => `'${name}', ${name}`).join(', ')}) AS json FROM ${table}
       WHERE ${rows} GROUP BY ${key.join(', ')} HAVING count(*) > 1 LIMIT 1`,
    )
    .get()
  if (group) throw new Error(`${message}：${group.json}`)
}
