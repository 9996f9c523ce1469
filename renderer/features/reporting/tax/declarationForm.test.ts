/*
 * Checks the pure rules behind a tax export: which period is proposed, which fields a request
 * carries for a declaration type, and which folder is taken from an exported file's path. The
 * request cases lay a few fields over one shared form, so whatever a case doesn't name comes from
 * there.
 */
import { expect, test } from 'vitest'
import { type DeclarationForm, getFolderOf, planExport, proposePeriod } from './declarationForm.ts'

const FORM: DeclarationForm = {
  declarationType: 'monthly',
  year: '2024',
  month: 11,
  quarter: 2,
  directoryPath: '',
}
/**
 * The stored number has spaces around it, and '5111' must still match, because planExport compares
 * with the trimmed one.
 */
const LEDGER = { id: 3, standard_type: 'npo', taxpayer_identification_number: ' 5111 ' } as const

test('the working period is proposed, else the present month', () => {
  expect(proposePeriod('2024-10')).toEqual({ year: '2024', month: 10, quarter: 4 })
  // A Date counts its months from 0, so 2 is March, and 3 / 3 gives quarter 1.
  expect(proposePeriod('', new Date(2025, 2, 31))).toEqual({ year: '2025', month: 3, quarter: 1 })
})

test.each([
  [{}, { declarationType: 'monthly', year: 2024, month: 11 }],
  [
    { declarationType: 'quarterly', year: '' },
    { declarationType: 'quarterly', year: 0, quarter: 2 },
  ],
  [
    { declarationType: 'annual', directoryPath: '/a' },
    { declarationType: 'annual', year: 2024, directoryPath: '/a' },
  ],
] as const)('%j sends only what belongs to it', (fields, request) => {
  // toStrictEqual also fails on a key that is present but undefined, so an unneeded month or
  // quarter must be absent altogether.
  expect(planExport({ ...FORM, ...fields }, LEDGER, '5111')).toStrictEqual({ ledgerId: 3, ...request })
})

test.each([
  ['D:\\税务\\a.xlsx', 'D:\\税务'],
  ['D:\\a.xlsx', 'D:\\'],
  ['/a.xlsx', '/'],
])('the export after %s goes to %s', (filePath, folder) => {
  expect(getFolderOf(filePath)).toBe(folder)
})
