/*
 * Follows documents through verification, structured review, drafting and linking, using the real
 * commands on a fresh set of books for each test. A document is received first, which already
 * leaves one check on record; a review then passes it, writes its extract and yields its
 * fingerprint. Drafting and linking depend on that review, and a link ends the life of the
 * document. Refusals are checked three ways: in the answer, in the last_error of the record and in
 * the operation log.
 */
import { appendFileSync } from 'node:fs'
import { beforeEach, expect, test } from 'vitest'
import { saveTestVoucher } from '../../../test/support/books.ts'
import { createTestContext } from '../../../test/support/commandContext.ts'
import {
  type DocumentBooks,
  EXTRACT,
  MANUAL_PASS,
  openDocumentBooks,
  pdfOf,
} from '../../../test/support/features/documentBooks.ts'
import { swapVoucherPositionsCommand } from '../vouchers/voucherNumberCommands.ts'
import {
  convertElectronicVoucherCommand as convert,
  linkElectronicVoucherCommand as link,
  listElectronicVouchersCommand as list,
  parseElectronicVoucherCommand as parse,
  verifyElectronicVoucherCommand as verify,
} from './electronicVoucherCommands.ts'

const INTACT = '文件完整性检查通过；尚未验签验真，请提供人工核验依据'
const NO_PDF = '当前格式尚无离线核验处理能力，保留待核验'
const CUT_OFF = 'PDF 基础格式不完整，已阻止处理'
/**
 * The method recorded when the verdict comes from the check of the file and not from a person.
 */
const BY_CHECK = 'local-integrity-only'

let books: DocumentBooks
beforeEach(async () => {
  books = await openDocumentBooks()
})

/**
 * Leaves out the import that receiving a document logs, so the tests see just the steps they ran,
 * oldest first.
 */
function readLog(): [unknown, unknown][] {
  return books.db
    .prepare(
      `SELECT * FROM operation_logs WHERE module = 'electronic_voucher' AND action <> 'import' ORDER BY id`,
    )
    .all()
    .map((row) => [row.action, JSON.parse(row.details_json as string)])
}

// A pass given by a person counts only for a whole PDF. For the picture and the cut-off PDF the
// same MANUAL_PASS is set aside, and the finding of the file check is recorded: pending for one,
// failed for the other.
test.each([
  ['a.pdf', pdfOf(''), {}, ['pending', BY_CHECK, INTACT], 'imported'],
  ['a.pdf', pdfOf(''), MANUAL_PASS, ['verified', 'manual-evidence-v1', '已在税务平台查验'], 'verified'],
  [
    'a.pdf',
    pdfOf(''),
    { verificationStatus: 'failed' },
    ['failed', 'manual-rejection', '人工核验未通过'],
    'rejected',
  ],
  ['a.jpg', 'picture', MANUAL_PASS, ['pending', BY_CHECK, NO_PDF], 'imported'],
  ['a.pdf', '%PDF-1.7', MANUAL_PASS, ['failed', BY_CHECK, CUT_OFF], 'rejected'],
])(
  'verifying %s (%j) with %j records %j',
  async (name, content, fields, [verdict, method, message], status) => {
    const recordId = await books.receive(name, {}, content)
    expect(await books.run(verify, { recordId, ...fields })).toEqual({ verificationStatus: verdict })
    const isPassed = verdict === 'verified'
    // Row 1 is the check made on import, so the verification under test is row 2.
    expect(
      books.db.prepare('SELECT * FROM electronic_voucher_verifications WHERE id = 2').get(),
    ).toMatchObject({
      verification_method: method,
      verification_message: message,
      verified_at: isPassed ? expect.any(String) : null,
    })
    // Pending also leaves its message as last_error; a pass alone clears it.
    const last_error = isPassed ? null : message
    expect(await books.findRow(recordId)).toMatchObject({
      status,
      last_error,
      latest_verification_status: verdict,
    })
    // The state tells how the step went: a pending verdict is a step that succeeded.
    const state = verdict === 'failed' ? 'failed' : 'succeeded'
    expect(readLog()).toEqual([
      ['verify', { verificationStatus: verdict, state, verificationMethod: method }],
    ])
  },
)

// The confirmation must be the boolean true, not the text, and a basis of blanks counts as none.
test.each([{ manualConfirmation: 'true' }, { verificationMessage: ' ' }])(
  'a pass with %j is refused, and the refusal is noted on the record',
  async (fields) => {
    const recordId = await books.receive('a.pdf')
    const message = '人工核验通过必须明确确认并填写核验依据；文件完整不代表真实'
    expect((await verify(books.clerk, { recordId, ...MANUAL_PASS, ...fields })).error?.message).toBe(message)
    // The refusal comes before any verification is written, so the status stays as the import left
    // it and only the note is new.
    expect(await books.findRow(recordId)).toMatchObject({ status: 'imported', last_error: message })
    expect(readLog()).toEqual([['verify_failed', { state: 'failed', error: message }]])
  },
)

test('an extract needs a pass, keeps what it does not name, and is taken back by a new check', async () => {
  const recordId = await books.receive('发票.pdf')
  expect((await parse(books.clerk, { recordId, ...EXTRACT })).error?.message).toBe('请先完成有依据的人工核验')
  // The lowest amount that is still exact as a number, -9007199254740991 cents, to show that the
  // full safe range survives storage and the fingerprint.
  await books.review(recordId, { sourceNumber: ' 04400 ', amountCents: -(2 ** 53 - 1) })
  const amountCents = -9007199254740991
  // Names one field; number, date and amount come from the extract stored by the review before.
  expect(await books.run(parse, { recordId, counterpartName: ' 晨光 ' })).toEqual({
    structuredData: { ...EXTRACT, amountCents, counterpartName: '晨光', originalName: '发票.pdf' },
  })
  // Type, trimmed number, date and cents, joined by colons. The type was not given: it follows
  // from the file name.
  const sourceFingerprint = `digital_invoice:04400:2026-01-05:${amountCents}`
  expect((await books.run(convert, { recordId })).draftVoucher).toEqual({
    ledgerId: 1,
    voucherDate: '2026-01-05',
    voucherWord: '记',
    summary: '04400',
    sourceRecordId: recordId,
    sourceFingerprint,
    amountCents,
    entries: [],
  })
  expect(await books.findRow(recordId)).toMatchObject({ status: 'parsed', last_error: null })

  // No verdict is given, so the file check decides. It finds pending for a whole PDF, and that
  // newer result replaces the earlier pass.
  await books.run(verify, { recordId })
  expect((await convert(books.clerk, { recordId })).error?.message).toBe('请先完成有依据的核验和结构化复核')
  // Only the status falls back; the fingerprint of the old extract is kept.
  expect(await books.findRow(recordId)).toMatchObject({ status: 'imported', fingerprint: sourceFingerprint })
})

test('an extract without a number, a real date or whole cents is refused', async () => {
  const recordId = await books.receive('a.pdf')
  await books.run(verify, { recordId, ...MANUAL_PASS })
  // The record was received without data of its own, so a field that is absent has nothing to fall
  // back on. 2024-02-30 has the right form but is no day of the calendar, and 2 ** 53 is the first
  // whole number beyond the safe range. The text 100 is refused here, although an import accepts
  // amounts as text.
  const faults = [
    ...[' ', null, undefined].map((sourceNumber) => ({ sourceNumber })),
    ...['2024-02-30', '2024-2-3', ''].map((sourceDate) => ({ sourceDate })),
    ...[12.5, '100', null, 2 ** 53].map((amountCents) => ({ amountCents })),
  ]
  for (const fault of faults) {
    // The fault is spread last, so an undefined in it overrides the value from EXTRACT.
    const { error } = await parse(books.clerk, { recordId, ...EXTRACT, ...fault })
    expect(error?.message, JSON.stringify(fault)).toBe('结构化复核需填写来源号码、有效日期和整数分金额')
  }
})

test('a number is taken once in a ledger and kind, with whatever blanks it came in', async () => {
  await books.receive('发票1.pdf', { sourceNumber: ' 04400 ' })
  // Receiving a second document with the same number is allowed; the clash is found at its review.
  const recordId = await books.receive('发票2.pdf', { sourceNumber: '04400 ' })
  const taken = '相同类型和来源号码已存在'
  await expect(books.review(recordId)).rejects.toThrow(taken)
  // With no number named, the one stored at import is used, and it clashes just the same.
  await expect(books.review(recordId, { sourceNumber: undefined })).rejects.toThrow(taken)
  // A receipt is another kind, so the number 04400 is still free for it.
  expect(await books.review(await books.receive('回单.pdf'))).toBe('bank_receipt:04400:2026-01-05:12345')

  // A tab is no blank to the comparison of numbers; the fingerprint catches it.
  await books.receive('发票3.pdf', { ...EXTRACT, sourceNumber: '\t7' })
  await expect(books.review(recordId, { sourceNumber: '7' })).rejects.toThrow('解析结果与已有电子凭证重复')
})

test('documents are linked to a posted voucher of their ledger, each once', async () => {
  // Status 2 is posted, the only one that link accepts; status 1 is not.
  const post = async (ledgerId: number, status: 1 | 2) =>
    (await saveTestVoucher(books.admin, ledgerId, { status })).voucherId
  const voucherId = await post(1, 2)
  const recordId = await books.receive('a.pdf')
  // The fingerprint stands for the data the user saw at the review; link compares it with the
  // stored one.
  const request = { recordId, voucherId, sourceFingerprint: await books.review(recordId) }
  // Each fault replaces one field of a request that is otherwise good. A voucher of ledger 2 gets
  // the same message as an unposted one, so the answer does not tell which it was.
  const refusals = [
    [{ sourceFingerprint: 'older' }, '电子凭证来源已变化，请刷新后重新复核'],
    [{ voucherId: await post(1, 1) }, '只能关联当前账套已记账凭证'],
    [{ voucherId: await post(2, 2) }, '只能关联当前账套已记账凭证'],
  ] as const
  for (const [fault, message] of refusals) {
    expect((await link(books.clerk, { ...request, ...fault })).error?.message).toBe(message)
  }
  expect(await books.run(link, request)).toEqual({ voucherId })
  expect(readLog().at(-1)).toEqual(['link', { voucherId, existingBookkept: true }])
  const linked = { status: 'converted', linked_voucher_id: voucherId, last_error: null }
  expect(await books.findRow(recordId)).toMatchObject(linked)
  // The request would suit any of the four steps; it is the existing link that stops them.
  for (const step of [verify, parse, convert, link]) {
    expect((await step(books.clerk, request)).error?.code).toBe('CONFLICT')
  }

  // The limit is one voucher for a document, not one document for a voucher: a second document
  // joins the same one. It needs its own number, because 04400 is taken.
  const second = await books.receive('b.pdf')
  const sourceFingerprint = await books.review(second, { sourceNumber: '2' })
  await books.run(link, { recordId: second, voucherId, sourceFingerprint })
  // The ledger id may come as text, and the list starts with the newest document.
  expect((await books.run(list, { ledgerId: '1' })).map(({ id }) => id)).toEqual([second, recordId])
})

test('a copy that was altered after its review is not booked', async () => {
  const recordId = await books.receive('a.pdf')
  const sourceFingerprint = await books.review(recordId)
  // One added blank is enough to change the checksum of the stored copy.
  appendFileSync((await books.findRow(recordId)).stored_path, ' ')
  // The payload has no extract fields, yet parse reports the checksum: the file is checked before
  // the fields are read.
  for (const step of [parse, convert, link]) {
    const { error } = await step(books.clerk, { recordId, sourceFingerprint })
    expect(error?.message).toBe('存档文件校验和不一致，已阻止处理')
  }
})

test('two bookings that swap their numbers take their documents along', async () => {
  const voucherIds = []
  for (const sourceNumber of ['1', '2']) {
    const sourceRecordId = await books.receive(`${sourceNumber}.pdf`)
    // Saving a voucher with the id and fingerprint of a document links the two.
    const source = { sourceRecordId, sourceFingerprint: await books.review(sourceRecordId, { sourceNumber }) }
    voucherIds.push((await saveTestVoucher(books.clerk, 1, source)).voucherId)
  }
  await books.run(swapVoucherPositionsCommand, { voucherIds })
  const newestFirst = await books.run(list, { ledgerId: 1 })
  // The list gives document 2 and then document 1. Before the swap their vouchers would read
  // second, first; now document 2 hangs on the first voucher and document 1 on the second.
  expect(newestFirst.map((row) => row.linked_voucher_id)).toEqual(voucherIds)
})

test('an unknown record is not found; a stranger reads nothing and leaves no note', async () => {
  const recordId = await books.receive('a.pdf')
  // Has the right to enter vouchers, but in ledger 2, so it is the access to ledger 1 that fails.
  const stranger = createTestContext({ db: books.db, permissions: { voucher_entry: true }, ledgerIds: [2] })
  for (const command of [list, verify, parse, convert, link]) {
    expect((await command(stranger, { ledgerId: 1, recordId })).error?.code).toBe('UNAUTHORIZED')
  }
  for (const step of [verify, parse, convert, link]) {
    // Parse and convert add the record id to the details of the error; verify and link do not.
    const details = step === parse || step === convert ? { recordId: 9 } : null
    const notFound = { code: 'NOT_FOUND', message: '电子凭证记录不存在', details }
    expect((await step(books.clerk, { recordId: 9 })).error).toEqual(notFound)
  }
  // Neither the refused stranger nor the unknown id 9 may leave a log, and the record that does
  // exist must show no error of theirs.
  expect(readLog()).toEqual([])
  expect((await books.findRow(recordId)).last_error).toBeNull()
})
