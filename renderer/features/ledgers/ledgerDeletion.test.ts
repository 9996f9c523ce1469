/*
 * Checks what blocks a deletion, and the make-up of the typed code. The cases lay their answers
 * over one deletion that nothing blocks.
 */
import { expect, test } from 'vitest'
import { findObstacle, generateRandomString, type LedgerDeletion, readRisk } from './ledgerDeletion.ts'

const COPIED: LedgerDeletion = {
  ledgerId: 1,
  ledgerName: '示例公司',
  risk: readRisk({ validatedBackupCount: 1, validatedArchiveCount: 2 }),
  code: 'aB3!',
  typedCode: 'aB3!',
  isRiskAccepted: false,
}
/**
 * One missing copy is enough to ask for acceptance, even with a matching code.
 */
const UNCOPIED = { risk: readRisk({ missingValidatedArchive: true }) }

test.each([
  [{}, null],
  [{ typedCode: 'ab3!' }, '验证码输入不一致，删除取消。'],
  [{ typedCode: 'aB3! ' }, '验证码输入不一致，删除取消。'],
  [UNCOPIED, '请先确认已知晓当前账套缺少备份或电子档案归档的风险。'],
  [{ ...UNCOPIED, isRiskAccepted: true }, null],
])('what keeps a ledger with %j from being deleted: %s', (answers, obstacle) => {
  expect(findObstacle({ ...COPIED, ...answers })).toBe(obstacle)
})

// 70 signs in ten places give about 2.8e18 codes, so 50 draws practically can't repeat one.
test('a code has ten signs, and each time others', () => {
  const codes = Array.from({ length: 50 }, () => generateRandomString())
  expect(codes.filter((code) => !/^[A-Za-z0-9!@#$%^&*]{10}$/.test(code))).toEqual([])
  expect(new Set(codes).size).toBe(50)
})
