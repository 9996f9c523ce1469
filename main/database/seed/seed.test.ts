/*
 * Seeds ledgers in a test database and compares what then stands in the tables with fixed counts
 * and codes, so that a change to a built-in chart, blueprint or rule shows up here. Further tests
 * take subjects and items away before the mappings are seeded, or seed a second time over changed
 * rows. The queries do not filter by ledger, so each test opens its own database and creates one
 * ledger in it.
 */
import type { DatabaseSync } from 'node:sqlite'
import { expect, test } from 'vitest'
import { openTestDatabase } from '../../../test/support/testDatabase.ts'
import {
  getStandardTemplateSummaries,
  seedCashFlowItemsForLedger,
  seedCashFlowMappingsForLedger,
  seedPLCarryForwardRulesForLedger,
  seedSubjectsForLedger,
} from './index.ts'

function createLedger(db: DatabaseSync, standardType = 'enterprise'): number {
  const insert = db.prepare(
    `INSERT INTO ledgers (name, standard_type, start_period, current_period) VALUES ('账套', ?, '2026-01', '2026-01')`,
  )
  return Number(insert.run(standardType).lastInsertRowid)
}

/**
 * The mappings come after the subjects and items, because their seeding looks both up in the
 * ledger and skips a rule whose parts it does not find.
 */
function seedAll(db: DatabaseSync, ledgerId: number, standardType: string): void {
  seedSubjectsForLedger(db, ledgerId, standardType)
  seedCashFlowItemsForLedger(db, ledgerId)
  seedCashFlowMappingsForLedger(db, ledgerId, standardType)
  seedPLCarryForwardRulesForLedger(db, ledgerId, standardType)
}

/** Each row as one text, its columns parted by blanks. */
function list(db: DatabaseSync, sql: string): string[] {
  // join turns NULL into an empty text, so a query that cares about NULL has to ask for it, as the
  // levels below do with IS NOT NULL.
  return db
    .prepare(sql)
    .all()
    .map((row) => Object.values(row).join(' '))
}

/**
 * againstCategory lists the subjects whose balance lies on the other side than their category
 * suggests, such as 1602 among the assets. Profit and loss is left out because that category holds
 * both directions.
 */
function describeBooks(db: DatabaseSync) {
  return {
    categories: list(db, 'SELECT category, COUNT(*) FROM subjects GROUP BY category ORDER BY MIN(id)'),
    levels: list(
      db,
      'SELECT level, parent_code IS NOT NULL, is_system, COUNT(*) FROM subjects GROUP BY 1, 2, 3',
    ),
    againstCategory: list(
      db,
      `SELECT code FROM subjects WHERE category <> 'profit_loss'
         AND balance_direction <> IIF(category IN ('asset', 'common', 'cost', 'expense'), 1, -1)`,
    ),
    cashSubjects: list(db, 'SELECT code, name FROM subjects WHERE is_cash_flow = 1'),
    withAuxiliary: list(db, 'SELECT code FROM subjects WHERE has_auxiliary = 1'),
    cashFlowItems: list(
      db,
      'SELECT direction, COUNT(*) FROM cash_flow_items WHERE is_system GROUP BY direction',
    ),
    mappings: list(db, 'SELECT COUNT(*) FROM cash_flow_mappings'),
    carryForward: list(
      db,
      `SELECT to_subject_code, COUNT(*), MIN(from_subject_code), MAX(from_subject_code)
       FROM pl_carry_forward_rules GROUP BY to_subject_code`,
    ),
  }
}

test('a new enterprise ledger', () => {
  const db = openTestDatabase()
  seedAll(db, createLedger(db), 'enterprise')
  // The chart is flat: all 156 subjects are on level 1, without a parent, and are system subjects.
  // The 111 mappings are 37 pairs of counterpart and direction for each of the 3 cash subjects.
  // All 33 profit and loss subjects carry forward to 4103.
  expect(describeBooks(db)).toEqual({
    categories: ['asset 69', 'liability 35', 'common 5', 'equity 7', 'cost 7', 'profit_loss 33'],
    levels: ['1 0 1 156'],
    againstCategory: [
      ...[
        '1231',
        '1304',
        '1407',
        '1471',
        '1502',
        '1512',
        '1532',
        '1602',
        '1603',
        '1622',
        '1632',
        '1702',
        '1703',
      ],
      ...['2702', '4201', '5402'],
    ],
    cashSubjects: ['1001 库存现金', '1002 银行存款', '1012 其他货币资金'],
    withAuxiliary: [],
    cashFlowItems: ['inflow 10', 'outflow 10'],
    mappings: ['111'],
    carryForward: ['4103 33 6001 6901'],
  })
  // 13 of the 33 profit and loss subjects have a credit balance, the other 20 a debit balance.
  expect(
    list(
      db,
      `SELECT MIN(code), MAX(code), COUNT(*) FROM subjects WHERE category = 'profit_loss' AND balance_direction = -1`,
    ),
  ).toEqual(['6001 6301 13'])
})

test('a new non-profit ledger', () => {
  const db = openTestDatabase()
  seedAll(db, createLedger(db, 'npo'), 'npo')
  // Subjects with children get no carry-forward rule: MIN would show 4101 if it had one, but the
  // codes start at 410101 and 410102. The target depends on the source, 3101 for 15 of them and
  // 3102 for 8.
  expect(describeBooks(db)).toEqual({
    categories: ['asset 26', 'liability 12', 'net_assets 5', 'income 24', 'expense 7'],
    levels: ['1 0 1 56', '2 1 1 18'],
    againstCategory: ['1102', '1131', '1202', '1421', '1502', '1602'],
    cashSubjects: ['1001 现金', '1002 银行存款', '1009 其他货币资金'],
    withAuxiliary: ['4101', '410101', '410102', '5101'],
    cashFlowItems: ['inflow 10', 'outflow 10'],
    mappings: ['156'],
    carryForward: ['3101 15 410101 5901', '3102 8 410102 490102'],
  })
})

/**
 * Looks from the bank subject 1002 only; undefined means that no rule exists for this counterpart
 * and direction.
 */
function findMappedItem(db: DatabaseSync, counterpartCode: string, direction: string): string | undefined {
  const row = db
    .prepare(
      `SELECT item.code FROM cash_flow_mappings rule JOIN cash_flow_items item ON item.id = rule.cash_flow_item_id
       WHERE rule.subject_code = '1002' AND counterpart_subject_code = ? AND entry_direction = ?`,
    )
    .get(counterpartCode, direction)
  return row?.code as string | undefined
}

// The direction is part of the key, so 2221 leads to two different items. 1122 has no outflow rule
// at all.
test.each([
  ['6603', 'outflow', 'CF07'],
  ['4104', 'outflow', 'CF19'],
  ['2221', 'inflow', 'CF02'],
  ['2221', 'outflow', 'CF06'],
  ['1122', 'outflow', undefined],
])('bank money against %s, %s, is %s', (counterpartCode, direction, itemCode) => {
  const db = openTestDatabase()
  seedAll(db, createLedger(db), 'enterprise')
  expect(findMappedItem(db, counterpartCode, direction)).toBe(itemCode)
})

test('mapping rules need their subjects and items; the next blueprint steps in', () => {
  const db = openTestDatabase()
  const ledgerId = createLedger(db)
  seedSubjectsForLedger(db, ledgerId)
  seedCashFlowItemsForLedger(db, ledgerId)
  db.exec(
    `DELETE FROM subjects WHERE code IN ('1012', '2001'); DELETE FROM cash_flow_items WHERE code = 'CF07'`,
  )
  // Rules for the missing item are skipped before the insert, so they do not occupy the key of
  // subjects and direction. For 6603 the later CF19 rule then gets in, which a complete ledger
  // ignores in favour of CF07.
  seedCashFlowMappingsForLedger(db, ledgerId)
  expect(findMappedItem(db, '6603', 'outflow')).toBe('CF19')
  expect(findMappedItem(db, '2001', 'inflow')).toBeUndefined()
  expect(list(db, 'SELECT DISTINCT subject_code FROM cash_flow_mappings')).toEqual(['1001', '1002'])
})

// The dumps hold whole rows with their ids, so a row that was deleted and inserted again would be
// noticed as well as an added one. For 6601 the changed target must not bring a second rule to the
// default target 4103.
test('seeding again leaves what the users have changed', () => {
  const db = openTestDatabase()
  const ledgerId = createLedger(db)
  seedAll(db, ledgerId, 'enterprise')
  db.exec(`
    UPDATE subjects SET name = '现金', category = 'cost' WHERE code = '1001';
    UPDATE cash_flow_items SET name = '销售收款' WHERE code = 'CF01';
    UPDATE cash_flow_mappings SET cash_flow_item_id = (SELECT id FROM cash_flow_items WHERE code = 'CF20');
    UPDATE pl_carry_forward_rules SET to_subject_code = '4104' WHERE from_subject_code = '6601'`)
  const tables = ['subjects', 'cash_flow_items', 'cash_flow_mappings', 'pl_carry_forward_rules']
  const dump = () => tables.map((table) => db.prepare(`SELECT * FROM ${table} ORDER BY id`).all())
  const before = dump()
  seedAll(db, ledgerId, 'enterprise')
  expect(dump()).toEqual(before)
})

test('the standards tell the size of their charts', () => {
  // toMatchObject leaves the names and the remaining flag unchecked. The 18 subjects between 74
  // and 56 are those with a parent.
  expect(getStandardTemplateSummaries()).toMatchObject([
    { standardType: 'enterprise', subjectCount: 156, topLevelCount: 156 },
    { standardType: 'npo', subjectCount: 74, topLevelCount: 56 },
  ])
})
