/*
 * Runs electronic vouchers through the installed command line, first along the life of one invoice
 * and then through attempts that must be refused. Records, vouchers and ledgers are addressed by
 * the ids that a new installation hands out, so the order of creation decides what 1 and 2 mean. A
 * command started directly reports its exit code, while the other way of running throws on
 * failure, and the refusals rely on both.
 */
import { appendFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type {
  ElectronicVoucherDraft,
  ElectronicVoucherListRow,
} from '../../shared/contracts/requests/electronicVoucher.ts'
import { EXTRACT, MANUAL_PASS, pdfOf } from '../support/features/documentBooks.ts'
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
  // The draft's own fields travel along with the entries, and that ties the voucher to the
  // invoice. The next voucher has the same entries but no draft, and stays unlinked.
  run('voucher save', { ...draftVoucher, entries })
  run('voucher save', { ledgerId: 1, voucherDate: '2026-01-06', entries })
  expect(readRow()).toMatchObject({ status: 'converted', linked_voucher_id: 1 })

  // The swap exchanges the two ids, so the link has to move from 1 to 2 with its voucher. Deleting
  // that voucher keeps the link and still blocks a new verification; purging it clears the link.
  run('voucher swap', { voucherIds: [1, 2] })
  run('voucher batch', { action: 'delete', voucherIds: [2] })
  expect(readRow()).toMatchObject({ linked_voucher_id: 2 })
  expect(exitCode('verify', '--recordId', '1', ...pass)).toBe(6)
  run('voucher batch', { action: 'purgeDelete', voucherIds: [2] })
  expect(readRow()).toMatchObject({ status: 'converted', linked_voucher_id: null })
  expect(exitCode('convert', '--recordId', '1')).toBe(2)

  // The record still says converted without a voucher, and a direct conversion has just failed. It
  // has to be verified and parsed again before it can be linked to the voucher that remains, once
  // that is bookkept.
  run('evoucher verify', { recordId: 1, ...MANUAL_PASS })
  run('evoucher parse', { recordId: 1 })
  for (const action of ['audit', 'bookkeep']) run('voucher batch', { action, voucherIds: [1] })
  run('evoucher link', { recordId: 1, voucherId: 1, sourceFingerprint: draftVoucher.sourceFingerprint })
  expect(readRow()).toMatchObject({ status: 'converted', linked_voucher_id: 1, last_error: null })
}, 120_000)

test('duplicates, an altered copy, a voucher of another ledger and a stranger are refused', () => {
  const { run, signIn } = openInstalledCli()
  signIn()
  for (const name of ['晨光商贸', '青禾餐饮'])
    run('ledger create', { name, standardType: 'enterprise', startPeriod: '2026-01' })
  const folder = createTemporaryFolder()
  function receive(name: string, content: string, data = {}) {
    writeFileSync(join(folder, name), pdfOf(content))
    run('evoucher import', { ledgerId: 1, sourcePath: join(folder, name), ...data })
  }
  const list = () => run<ElectronicVoucherListRow[]>('evoucher list', { ledgerId: 1 })

  receive('invoice.pdf', '一', EXTRACT)
  // The same content under another name collides in the database. The next line has new content
  // but the same extracted data, which is caught as a duplicate too. Neither leaves a record, so
  // the third attempt gets id 2.
  expect(() => receive('receipt.pdf', '一')).toThrow('SQLITE_CONSTRAINT_UNIQUE')
  expect(() => receive('invoice.pdf', '二', EXTRACT)).toThrow('检测到重复电子凭证')
  receive('invoice.pdf', '二')
  run('evoucher verify', { recordId: 2, ...MANUAL_PASS })
  // Another amount does not make it another invoice: type and source number decide, and a new
  // number is accepted.
  const extract = { recordId: 2, ...EXTRACT, amountCents: 1 }
  expect(() => run('evoucher parse', extract)).toThrow('相同类型和来源号码已存在')
  run('evoucher parse', { ...extract, sourceNumber: '2' })

  const entries = [
    { summary: '赊销', subjectCode: '1122', debitAmount: 100 },
    { summary: '赊销', subjectCode: '6001', creditAmount: 100 },
  ]
  run('voucher save', { ledgerId: 2, voucherDate: '2026-01-06', entries })
  for (const action of ['audit', 'bookkeep']) run('voucher batch', { action, voucherIds: [1] })
  const { fingerprint, stored_path: copyPath } = list()[0]!
  const link = () => run('evoucher link', { recordId: 2, voucherId: 1, sourceFingerprint: fingerprint })
  expect(link).toThrow('只能关联当前账套已记账凭证')
  // The arguments of the link stay the same, but the complaint changes from the voucher to the
  // checksum. The stored copy is therefore checked before the voucher's ledger.
  appendFileSync(copyPath, ' ')
  expect(link).toThrow('存档文件校验和不一致')

  const before = list()
  // This user may enter vouchers, but in ledger 2 alone, while the records belong to ledger 1. The
  // final comparison shows that the refused attempts changed none of them.
  const stranger = { username: 'clerk', password: 'Geheim-456' }
  run('auth create-user', {
    ...stranger,
    realName: '李华',
    permissions: { voucher_entry: true },
    ledgerIds: [2],
  })
  run('auth login', stranger)
  for (const attempt of [list, link]) expect(attempt).toThrow('UNAUTHORIZED')
  signIn()
  expect(list()).toEqual(before)
}, 120_000)
