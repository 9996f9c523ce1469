/*
 * Follows the one template that each standard can have, from saving and reading back to its effect
 * on a new ledger. The first tests cover storage, including stored texts that cannot be used. The
 * last one runs seeding, applying the template and seeding the closing rules in that order, then
 * reads the tables directly.
 */
import { expect, test } from 'vitest'
import { openTestDatabase } from '../../../test/support/testDatabase.ts'
import { seedPLCarryForwardRulesForLedger, seedSubjectsForLedger } from '../../database/seed/index.ts'
import { writeSystemSetting } from '../settings/systemSettings.ts'
import { applyCustomTopLevelSubjectTemplate } from './applyTopLevelTemplate.ts'
import {
  clearCustomTopLevelSubjectTemplate,
  getCustomTopLevelSubjectTemplate,
  saveCustomTopLevelSubjectTemplate,
} from './topLevelTemplate.ts'

const now = new Date('2026-03-01T08:00:00Z')
/**
 * Reuses a built-in code with another name and a credit balance, so the ledger test can see the
 * built-in subject being overwritten.
 */
const cash = { code: '1001', name: '备用金', category: 'asset', balanceDirection: -1, enabled: true }
const cost = {
  code: '6991',
  name: '项目成本',
  category: 'profit_loss',
  balanceDirection: 1,
  enabled: true,
  carryForwardTargetCode: '4103',
}

test('a template is kept whole, in code order, until it is cleared', () => {
  const db = openTestDatabase()
  // The entries are given out of code order and the name is blank. Cost stands first in the input,
  // yet the expected result numbers it 2: sorting by code also renumbers.
  const saved = saveCustomTopLevelSubjectTemplate(
    db,
    { standardType: 'enterprise', templateName: ' ', templateDescription: ' 医院 ', entries: [cost, cash] },
    now,
  )
  expect(saved).toMatchObject({
    templateName: '企业一级科目模板',
    templateDescription: '医院',
    updatedAt: '2026-03-01T08:00:00.000Z',
    entryCount: 2,
    entries: [
      { code: '1001', sortOrder: 1 },
      { code: '6991', sortOrder: 2 },
    ],
  })
  expect(getCustomTopLevelSubjectTemplate(db, 'enterprise')).toEqual(saved)
  // The refused save must throw before it writes, which the unchanged template below confirms.
  const saveTwice = () =>
    saveCustomTopLevelSubjectTemplate(db, { standardType: 'enterprise', entries: [cash, cash] })
  expect(saveTwice).toThrow('科目编码 1001 在导入模板中重复')
  expect(getCustomTopLevelSubjectTemplate(db, 'enterprise')).toEqual(saved)
  expect(clearCustomTopLevelSubjectTemplate(db, 'enterprise')).toBe(true)
  // The second call finds nothing left to delete.
  expect(clearCustomTopLevelSubjectTemplate(db, 'enterprise')).toBe(false)
  expect(getCustomTopLevelSubjectTemplate(db, 'enterprise')).toMatchObject({ updatedAt: null, entries: [] })
})

// Four kinds of damage: broken JSON, JSON without template fields, an entry with a bad code, and a
// code that occurs twice. None may throw, and no part of the stored template may show through.
test.each(['{', '[]', '{"entries":[{"code":"1"}]}', JSON.stringify({ entries: [cash, cash] })])(
  'a stored template that reads %s counts as none',
  (value) => {
    const db = openTestDatabase()
    writeSystemSetting(db, 'subject_template.npo', value)
    expect(getCustomTopLevelSubjectTemplate(db, 'npo')).toEqual({
      standardType: 'npo',
      templateName: '民非一级科目模板',
      templateDescription: null,
      updatedAt: null,
      entryCount: 0,
      entries: [],
    })
  },
)

test('a new ledger receives the enabled entries, and each closed subject exactly one rule', () => {
  const db = openTestDatabase()
  db.exec(
    `INSERT INTO ledgers (id, name, start_period, current_period) VALUES (1, '账套', '2026-01', '2026-01')`,
  )
  // Sends 6601 to 4104 instead of the 4103 used by cost, so a rule left over from the built-in
  // chart would stand out.
  const sales = { ...cost, code: '6601', name: '推广费用', carryForwardTargetCode: '4104' }
  // An undefined enabled counts as no, so this entry must not rename the built-in 6602.
  const disabled = { ...cost, code: '6602', name: '停用', enabled: undefined }
  saveCustomTopLevelSubjectTemplate(db, {
    standardType: 'enterprise',
    entries: [cash, cost, sales, disabled],
  })
  seedSubjectsForLedger(db, 1)
  // Three of the four entries are enabled. The template goes on top of the seeded subjects, and
  // the rules are seeded afterwards so that they can follow its targets.
  expect(applyCustomTopLevelSubjectTemplate(db, 1, 'enterprise')).toBe(3)
  seedPLCarryForwardRulesForLedger(db, 1)

  const subjects = db
    .prepare(
      `SELECT code, name, balance_direction, is_cash_flow, is_system FROM subjects
       WHERE code IN ('1001', '6601', '6602', '6991') ORDER BY code`,
    )
    .all()
    .map((subject) => Object.values(subject).join(' '))
  // The numbers are balance direction, cash flow and system flag. Overwritten subjects keep system
  // flag 1, the added 6991 has 0, and 6602 keeps its built-in name.
  expect(subjects).toEqual([
    '1001 备用金 -1 0 1',
    '6601 推广费用 1 0 1',
    '6602 管理费用 1 0 1',
    '6991 项目成本 1 0 0',
  ])
  // Asking for 6601 by its source code as well would reveal a second rule to another target. Codes
  // have equal length, so comparing them as text follows their numeric order.
  const rules = db
    .prepare(
      `SELECT from_subject_code, to_subject_code FROM pl_carry_forward_rules
       WHERE to_subject_code = '4104' OR from_subject_code >= '6901' OR from_subject_code = '6601'`,
    )
    .all()
    .map((rule) => Object.values(rule).join(' '))
  expect(rules).toEqual(['6601 4104', '6991 4103', '6901 4103'])
})
