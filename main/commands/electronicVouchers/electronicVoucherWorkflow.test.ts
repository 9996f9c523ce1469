/*
 * Checks what an archived invoice must fulfil before a voucher can be made from it, and what a
 * success or failure leaves behind. The setup stores one invoice that passes, and the tests then
 * spoil a single condition or file. The first half goes through the voucher command and reads the
 * links, the record and the log afterwards; the rest calls the workflow functions directly.
 * Database, clerk, ledger and file are shared variables that the setup fills anew before each
 * test.
 */
import { createHash } from 'node:crypto'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { DatabaseSync } from 'node:sqlite'
import { beforeEach, expect, test } from 'vitest'
import type { ElectronicVoucherSource } from '../../../shared/contracts/requests/electronicVoucher.ts'
import { createTestLedger } from '../../../test/support/books.ts'
import { createTestContext } from '../../../test/support/commandContext.ts'
import { createTemporaryFolder } from '../../../test/support/temporaryFolder.ts'
import { openTestDatabase } from '../../../test/support/testDatabase.ts'
import type { CommandContext } from '../framework/types.ts'
import { createVoucherCommand } from '../vouchers/voucherCommands.ts'
import {
  inspectElectronicVoucherFile,
  loadElectronicVoucher,
  requireVerifiedElectronicVoucher,
} from './electronicVoucherWorkflow.ts'

/**
 * Long enough that the two format checks look at different parts: of its 2016 bytes the header
 * takes the first five, while the end mark is sought from byte 992 on.
 */
const PDF = `%PDF-1.7\n${'x'.repeat(2000)}\n%%EOF\n`

let db: DatabaseSync
let clerk: CommandContext
let ledgerId: number
let invoicePath: string

/** One invoice, verified by a person and reviewed, whose fingerprint is "abc". */
beforeEach(async () => {
  db = openTestDatabase()
  const admin = createTestContext({ db, isAdmin: true })
  ledgerId = await createTestLedger(admin, { startPeriod: '2026-01' })
  // The clerk may use this ledger as well. The case of the other ledger moves the invoice there,
  // and without the grant the failure could not be noted on it, because noting loads the invoice
  // with the clerk's rights.
  const otherLedgerId = await createTestLedger(admin)
  const ledgerIds = [ledgerId, otherLedgerId]
  clerk = createTestContext({ db, permissions: { voucher_entry: true }, ledgerIds })

  const folder = createTemporaryFolder()
  invoicePath = join(folder, '1')
  writeFileSync(invoicePath, PDF)
  // The stored file has no extension and the original name has it in capitals, so the kind must be
  // read from the original name, whatever its case.
  db.prepare(
    `INSERT INTO electronic_voucher_files (id, ledger_id, original_name, stored_name, stored_path, sha256)
     VALUES (1, ?, '发票.PDF', '1', ?, ?)`,
  ).run(ledgerId, invoicePath, sha256(PDF))
  // Booking needs all of this together: the status "parsed", and a latest verification with status
  // "verified", the manual method and a message that is not blank.
  db.exec(`INSERT INTO electronic_voucher_records (id, ledger_id, file_id, fingerprint, status)
      VALUES (1, ${ledgerId}, 1, 'abc', 'parsed');
    INSERT INTO electronic_voucher_verifications
      (record_id, verification_status, verification_method, verification_message)
      VALUES (1, 'verified', 'manual-evidence-v1', '已在税务平台查验')`)
})

function sha256(content: string): string {
  return createHash('sha256').update(content).digest('hex')
}

/**
 * The given fields are spread last and replace the defaults, so a test names just what it wants to
 * be different.
 */
function save(fields: object = {}) {
  return createVoucherCommand(clerk, {
    ledgerId,
    voucherDate: '2026-01-15',
    sourceRecordId: 1,
    sourceFingerprint: 'abc',
    entries: [
      { subjectCode: '1122', debit: 100 },
      { subjectCode: '2202', credit: 100 },
    ],
    ...fields,
  })
}

function findRecord() {
  return db.prepare('SELECT status, last_error FROM electronic_voucher_records').get()
}

/**
 * Setting up the ledgers leaves log rows of its own; they are left out so that the tests can count
 * and compare the rest.
 */
function listLogs() {
  const rows = db.prepare(`SELECT * FROM operation_logs WHERE module <> 'ledger' ORDER BY id`).all()
  return rows.map((row) => `${row.module} ${row.action} ${row.target_id} ${row.details_json}`)
}

test('a voucher made from an invoice settles it, once', async () => {
  // An earlier failure is put there so that the test can see linking clear it.
  db.exec(`UPDATE electronic_voucher_records SET last_error = 'earlier'`)
  const result = await save()
  const { voucherId } = result.data!
  expect(
    db.prepare('SELECT voucher_id, source_type, source_record_id FROM voucher_source_links').all(),
  ).toEqual([{ voucher_id: voucherId, source_type: 'electronic_voucher', source_record_id: 1 }])
  expect(findRecord()).toEqual({ status: 'converted', last_error: null })
  expect(listLogs()).toEqual([
    `electronic_voucher link 1 {"voucherId":${voucherId}}`,
    expect.stringMatching(/^voucher create /),
  ])

  // The second attempt is rolled back, so the record stays "converted", but the refusal is noted
  // on it afterwards in a transaction of its own.
  const linked = '该电子凭证已关联记账凭证，不允许重复处理或入账'
  expect(await save()).toMatchObject({ error: { code: 'CONFLICT', message: linked, details: null } })
  expect(findRecord()).toEqual({ status: 'converted', last_error: linked })
  expect(listLogs().at(-1)).toBe(`electronic_voucher save_failed 1 {"state":"failed","error":"${linked}"}`)
})

const UNVERIFIED = '请先完成有依据的核验和结构化复核'

// Each row spoils one thing about an invoice that would otherwise pass. The withdrawn verification
// is a new row after the good one, since the latest alone counts. The altered file is still a
// whole PDF with one space added, so it is the checksum that stops it.
test.each<
  [name: string, change: { sql?: string; file?: string; fields?: object }, code: string, message: string]
>([
  [
    'a changed fingerprint',
    { fields: { sourceFingerprint: 'ab' } },
    'CONFLICT',
    '电子凭证来源已变化，请重新生成预填并复核',
  ],
  [
    'no fingerprint',
    { fields: { sourceFingerprint: '' } },
    'CONFLICT',
    '电子凭证来源已变化，请重新生成预填并复核',
  ],
  [
    'the invoice of another ledger',
    { sql: 'UPDATE electronic_voucher_records SET ledger_id = ledger_id + 1' },
    'VALIDATION_ERROR',
    '电子凭证来源与目标账套不一致',
  ],
  [
    'data that nobody reviewed',
    { sql: `UPDATE electronic_voucher_records SET status = 'verified'` },
    'VALIDATION_ERROR',
    UNVERIFIED,
  ],
  [
    'a verification that was taken back',
    {
      sql: `INSERT INTO electronic_voucher_verifications (record_id, verification_status) VALUES (1, 'failed')`,
    },
    'VALIDATION_ERROR',
    UNVERIFIED,
  ],
  [
    'a verification without a basis',
    { sql: `UPDATE electronic_voucher_verifications SET verification_message = ' '` },
    'VALIDATION_ERROR',
    UNVERIFIED,
  ],
  ['an altered file', { file: `${PDF} ` }, 'VALIDATION_ERROR', '存档文件校验和不一致，已阻止处理'],
])(
  '%s stops the voucher and is noted on the invoice',
  async (_name, { sql, file, fields }, code, message) => {
    if (sql) db.exec(sql)
    if (file) writeFileSync(invoicePath, file)
    expect(await save(fields)).toMatchObject({ error: { code, message } })
    expect(db.prepare('SELECT count(*) AS count FROM vouchers').get()).toEqual({ count: 0 })
    expect(findRecord()).toMatchObject({ last_error: message })
    // The one row is the note of the failure. It survives because it is written after the
    // voucher's own transaction has been undone.
    expect(listLogs()).toHaveLength(1)
  },
)

// The record id "1" is text and no safe integer, so the failure is not noted on any invoice. With
// the number 1 it is noted, but in general words: the caller gets the message about the entries,
// the record does not.
test('the invoice does not tell what broke inside, and a number as text names none', async () => {
  expect(await save({ sourceRecordId: '1', entries: [] })).toMatchObject({
    error: { code: 'INTERNAL_ERROR' },
  })
  expect(findRecord()).toMatchObject({ last_error: null })
  expect(await save({ entries: [] })).toMatchObject({ error: { message: '至少需要两条有效分录' } })
  expect(findRecord()).toMatchObject({ last_error: '电子凭证处理失败，请检查存档和操作日志后重试' })
})

test('an invoice is seen only by those who enter vouchers of its ledger', () => {
  // Returns a function because toThrow has to make the call itself; the extra brackets below run
  // it directly.
  const load =
    (context: CommandContext, id = 1) =>
    () =>
      loadElectronicVoucher(context, id)
  expect(load(clerk)()).toMatchObject({ id: 1, fingerprint: 'abc', original_name: '发票.PDF' })
  expect(load(clerk, 2)).toThrow(
    expect.objectContaining({ code: 'NOT_FOUND', message: '电子凭证记录不存在' }),
  )
  expect(load(createTestContext({ db, ledgerIds: [ledgerId] }))).toThrow('无权限执行该操作')
  const stranger = createTestContext({ db, permissions: { voucher_entry: true } })
  expect(load(stranger)).toThrow('登录态已失效或无权访问，请重新登录')
})

test('before the review of its data a verified invoice is ready too', () => {
  db.exec(`UPDATE electronic_voucher_records SET status = 'verified'`)
  const source = loadElectronicVoucher(clerk, 1)
  expect(() => requireVerifiedElectronicVoucher(clerk, source)).not.toThrow()
  // The loaded source still says "verified", but the verifications are read from the database at
  // the time of the check, so the status alone does not suffice.
  db.exec('DELETE FROM electronic_voucher_verifications')
  expect(() => requireVerifiedElectronicVoucher(clerk, source)).toThrow('请先完成有依据的人工核验')
})

const INCOMPLETE = 'PDF 基础格式不完整，已阻止处理'

// The end mark must lie whole within the last 1024 bytes. In the third row the content has 5 + 5 +
// 1020 = 1030 bytes, so the search starts at byte 6, while the mark starts at byte 5 and loses its
// first character. The name ".pdf" counts as a name without an extension, hence the answer for an
// unsupported format.
test.each([
  ['a.pdf', '%PDF-%%EOF', '文件完整性检查通过；尚未验签验真，请提供人工核验依据'],
  ['a.pdf', '%PDF', INCOMPLETE],
  ['a.pdf', `%PDF-%%EOF${'x'.repeat(1020)}`, INCOMPLETE],
  ['a.pdf', ' %PDF-%%EOF', INCOMPLETE],
  ['.pdf', '%PDF-%%EOF', '当前格式尚无离线核验处理能力，保留待核验'],
  ['a.png', 'png', '当前格式尚无离线核验处理能力，保留待核验'],
])('%s with the content %.20s: %3$s', (original_name, content, message) => {
  writeFileSync(invoicePath, content)
  // The checksum is taken from the content itself, so it matches in every row and the name and
  // format decide.
  const source = {
    original_name,
    stored_path: invoicePath,
    sha256: sha256(content),
  } as ElectronicVoucherSource
  expect(inspectElectronicVoucherFile(source).message).toBe(message)
  // A folder exists but is no regular file, and is answered like a missing one instead of
  // throwing.
  const folder = { ...source, stored_path: join(invoicePath, '..') }
  expect(inspectElectronicVoucherFile(folder)).toEqual({
    status: 'failed',
    message: '存档文件不存在或无法读取，请检查原始文件',
    supported: false,
  })
})
