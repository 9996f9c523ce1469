import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type {
  ElectronicVoucherDraft,
  ElectronicVoucherListRow,
} from '../../shared/contracts/requests/electronicVoucher.ts'
import { EXTRACT, MANUAL_PASS, pdfOf } from '../support/documentBooks.ts'
import { openInstalledCli } from '../support/installedCli.ts'
import { createTemporaryFolder } from '../support/temporaryFolder.ts'

test('an invoice is booked from its draft, follows that booking, and is free again once it is purged', () => {
  const { start, run, signIn } = openInstalledCli()
  signIn()
  run('ledger create', { name: '晨光商贸', standardType: 'enterprise', startPeriod: '2026-01' })
  const sourcePath = join(createTemporaryFolder(), 'invoice.pdf')
  writeFileSync(sourcePath, pdfOf('一'))
  const readRow = () => run<ElectronicVoucherListRow[]>('evoucher list', { ledgerId: 1 })[0]
  const exitCode = (...words: string[]) => start(['evoucher', ...words]).status

  expect(exitCode('import', '--ledgerId', '1', '--sourcePath', sourcePath)).toBe(0)
  expect(exitCode('import', '--ledgerId', '01', '--sourcePath', sourcePath)).toBe(10)
  const pass = [
    '--verificationStatus',
    'verified',
    '--verificationMessage',
    'checked',
    '--manualConfirmation',
  ]
  expect(exitCode('verify', '--recordId', '1', ...pass)).toBe(0)
  run('evoucher parse', { recordId: 1, ...EXTRACT })
  const { draftVoucher } = run<{ draftVoucher: ElectronicVoucherDraft }>('evoucher convert', { recordId: 1 })
  const entries = [
    { summary: draftVoucher.summary, subjectCode: '1122', debitAmount: 100 },
    { summary: draftVoucher.summary, subjectCode: '2202', creditAmount: 100 },
  ]
  run('voucher save', { ...draftVoucher, entries })
  run('voucher save', { ledgerId: 1, voucherDate: '2026-01-06', entries })
  expect(readRow()).toMatchObject({ status: 'converted', linked_voucher_id: 1 })

  run('voucher swap', { voucherIds: [1, 2] })
  run('voucher batch', { action: 'delete', voucherIds: [2] })
  expect(readRow()).toMatchObject({ linked_voucher_id: 2 })
  expect(exitCode('verify', '--recordId', '1', ...pass)).toBe(6)
  run('voucher batch', { action: 'purgeDelete', voucherIds: [2] })
  expect(readRow()).toMatchObject({ status: 'converted', linked_voucher_id: null })
  expect(exitCode('convert', '--recordId', '1')).toBe(2)

  run('evoucher verify', { recordId: 1, ...MANUAL_PASS })
  run('evoucher parse', { recordId: 1 })
  for (const action of ['audit', 'bookkeep']) run('voucher batch', { action, voucherIds: [1] })
  run('evoucher link', { recordId: 1, voucherId: 1, sourceFingerprint: draftVoucher.sourceFingerprint })
  expect(readRow()).toMatchObject({ status: 'converted', linked_voucher_id: 1, last_error: null })
}, 120_000)
