/*
 * Checks what a file's name tells about a document, and when its data rather than its digest
 * identify it.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createTemporaryFolder } from '../../../test/support/temporaryFolder.ts'
import { buildElectronicVoucherFingerprint, buildImportedVoucherMetadata } from './documentIdentity.ts'

// `bank-statement.ofd` fits two kinds, and the invoice words are tried first. For `extname` a
// leading dot belongs to the name, so `.pdf` has no extension.
test.each([
  ['电子发票-回单.pdf', 'digital_invoice', '.pdf'],
  ['bank-statement.ofd', 'digital_invoice', '.ofd'],
  ['RECEIPT_2024.PDF', 'bank_receipt', '.pdf'],
  ['一月对账单.2024.xlsx', 'bank_statement', '.xlsx'],
  ['.pdf', 'unknown', ''],
  ['a.', 'unknown', '.'],
])('a file named %s is a %s with the extension "%s"', (originalName, voucherType, fileExt) => {
  const path = join(createTemporaryFolder(), originalName)
  writeFileSync(path, '')
  expect(buildImportedVoucherMetadata(path)).toMatchObject({ originalName, voucherType, fileExt })
})

// An amount of 0 counts as known, because only its type is tested. One missing part, or an amount
// given as text, is enough to fall back to the digest.
test.each([
  [' 04400 ', '2024-03-05', 12345, 'unknown:04400:2024-03-05:12345'],
  ['1', '2024-03-05', 0, 'unknown:1:2024-03-05:0'],
  [' ', '2024-03-05', 1, 'unknown:digest'],
  ['1', null, 1, 'unknown:digest'],
  ['1', '2024-03-05', '1', 'unknown:digest'],
])('number %j, date %j and amount %j give %s', (sourceNumber, sourceDate, amountCents, fingerprint) => {
  const input = { sha256: 'digest', type: 'unknown', sourceNumber, sourceDate, amountCents } as const
  expect(buildElectronicVoucherFingerprint(input)).toBe(fingerprint)
})
