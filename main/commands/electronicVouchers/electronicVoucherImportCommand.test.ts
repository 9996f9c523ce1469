/*
 * Tests the import of a document file into the archive, with real files in a temporary set of
 * books. A good import copies the file into a folder of its operation and writes the record; the
 * tests compare the whole store with the number of documents expected in it. Failures fall into
 * two groups: refusals that come before any copy, and failures during the operation, which must be
 * undone and reported with the operation id. To reach the second group, a hook on the file copy
 * lets something go wrong right after the copy exists.
 */
import { execFileSync } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { createTestContext } from '../../../test/support/commandContext.ts'
import {
  type DocumentBooks,
  EXTRACT,
  openDocumentBooks,
  pdfOf,
  storeOf,
} from '../../../test/support/features/documentBooks.ts'
import { importElectronicVoucherCommand } from './electronicVoucherImportCommand.ts'

const isWindows = process.platform === 'win32'

let books: DocumentBooks
let sourcePath: string

beforeEach(async () => {
  books = await openDocumentBooks()
  // The extension in capitals is deliberate: it has to be recognized and must survive in the
  // archived name.
  sourcePath = books.writeSource('发票.PDF', pdfOf('一'))
})

function importFile(fields: object = {}, context = books.clerk) {
  return importElectronicVoucherCommand(context, { ledgerId: 1, sourcePath, ...fields })
}

/** Lets something happen at the moment at which the copy has just been written. */
function afterCopying(happen: (copyPath: string) => void): void {
  // Keeps the real function before the spy takes its place; calling fs.copyFileSync inside the
  // mock would call the mock again.
  const { copyFileSync } = fs
  const spy = vi.spyOn(fs, 'copyFileSync').mockImplementation((source, target, mode) => {
    copyFileSync(source, target, mode)
    happen(String(target))
  })
  // Modules that import copyFileSync by name hold a binding that does not follow a change of the
  // fs object. This call updates it, and it is needed once more after the restore.
  syncBuiltinESMExports()
  onTestFinished(() => {
    spy.mockRestore()
    syncBuiltinESMExports()
  })
}

test('a write-protected document is archived once under its own name, however its ledger id is written', async () => {
  // The source can only be read, which must not keep the archive from handling its own copy.
  fs.chmodSync(sourcePath, 0o444)
  const operationId = randomUUID()
  const first = await importFile({ operationId, ledgerId: '01', amountCents: '-100' })
  const row = await books.findRow(1)
  // Without number, date and amount the fingerprint is built from the checksum of the file.
  const fingerprint = `digital_invoice:${row.sha256}`
  expect(first.data).toEqual({
    operationId,
    fileId: 1,
    recordId: 1,
    voucherType: 'digital_invoice',
    fingerprint,
  })
  expect(row).toMatchObject({
    status: 'imported',
    amount_cents: -100,
    last_error: null,
    stored_path: join(books.ledgerFolder, `operation-${operationId}`, 'result', '发票.PDF'),
    file_size: Buffer.byteLength(pdfOf('一')),
    linked_voucher_id: null,
    latest_verification_status: 'pending',
  })
  expect(fs.readFileSync(row.stored_path, 'utf8')).toBe(pdfOf('一'))

  // The same operation with the same request gives back the first answer and archives nothing new;
  // 1 and '01' count as the same ledger.
  expect(await importFile({ operationId, amountCents: '-100' })).toEqual(first)
  // Here the amount is missing, so the request is a different one and may not reuse the operation
  // id.
  expect((await importFile({ operationId })).error?.code).toBe('FILE_OPERATION_FAILED')
  expect(books.readStore()).toEqual(storeOf(1))
  // The same bytes are a duplicate within one ledger, not across two.
  expect((await importFile({ ledgerId: 2 })).status).toBe('success')
})

// The first row repeats the content of the source under a new name and trips the unique constraint
// of the database. The second has other bytes but the same number, blanks aside, date and amount.
// The error codes differ, the reason shown to the user does not.
test.each([
  ['the same bytes', 'invoice.pdf', '一', {}, 'SQLITE_CONSTRAINT_UNIQUE'],
  ['the same data', 'invoice.pdf', '二', { ...EXTRACT, sourceNumber: ' 04400 ' }, 'OPERATION_FAILED'],
])(
  'a duplicate with %s is refused, says why and leaves nothing',
  async (_, name, text, fields, errorCode) => {
    await importFile(EXTRACT)
    const operationId = randomUUID()
    const { error } = await importFile({
      sourcePath: books.writeSource(name, pdfOf(text)),
      operationId,
      ...fields,
    })
    const reason = '检测到重复电子凭证，已阻止重复入账'
    expect(error).toEqual({
      code: 'FILE_OPERATION_FAILED',
      message: '文件操作未完成，请按操作 ID 查询处理状态',
      details: { operationId, state: 'failed', errorCode, compensation: 'completed', reason },
    })
    expect(books.readStore()).toEqual(storeOf(1))
  },
)

/**
 * 2 ** 53 is the first whole number past the safe range, and 9007199254740993 as text would
 * silently become ...992 as a number. Empty text must not pass as 0, nor true as 1.
 */
const BAD_AMOUNTS = [2 ** 53, '9007199254740993', 12.5, '12.5', '1e3', '', true]

// The fields come from functions because the table is built before beforeEach has set books and
// sourcePath.
test.each<[() => object, string, string]>([
  [() => ({ sourcePath: '发票.PDF' }), 'VALIDATION_ERROR', '文件必须使用显式绝对路径'],
  [() => ({ sourcePath: `${sourcePath}x` }), 'NOT_FOUND', '电子凭证源文件不存在'],
  [() => ({ sourcePath: books.folder }), 'INTERNAL_ERROR', '不是普通文件'],
  [() => ({ sourcePath: `${books.databasePath}-shm` }), 'VALIDATION_ERROR', '正在使用的账簿文件'],
  [() => ({ ledgerId: 9 }), 'NOT_FOUND', '账套不存在'],
  [() => ({ ledgerId: true }), 'INTERNAL_ERROR', 'ledgerId'],
  [() => ({ operationId: '1' }), 'INTERNAL_ERROR', 'operationId 必须是 UUID v4'],
  [() => ({ sourceNumber: 4400 }), 'VALIDATION_ERROR', 'sourceNumber 必须为字符串'],
  ...BAD_AMOUNTS.map((amountCents): [() => object, string, string] => [
    () => ({ amountCents }),
    'VALIDATION_ERROR',
    '金额须精确到分且在安全范围内',
  ]),
])('refusal %# comes before anything is copied', async (fields, code, message) => {
  const { error } = await importFile(fields(), books.admin)
  expect(error).toMatchObject({ code, message: expect.stringContaining(message) })
  // The folder of the ledger is made by the first import that gets as far as copying, so its
  // absence shows that none did.
  expect(fs.existsSync(books.ledgerFolder)).toBe(false)
})

// Windows can make neither.
test.runIf(!isWindows)(
  'a pipe is not read, and a name that some system forbids is not archived',
  async () => {
    const pipe = join(books.folder, 'pipe.pdf')
    // Reading a pipe that nobody writes to would block, so it has to be refused by its kind,
    // without opening it.
    execFileSync('mkfifo', [pipe])
    expect((await importFile({ sourcePath: pipe })).error?.message).toContain('不是普通文件')
    // Windows reserves the colon and the name aux; here the files can be created, and the import
    // still asks for another name.
    for (const name of ['a:b.pdf', 'aux.pdf']) {
      const { error } = await importFile({ sourcePath: books.writeSource(name) })
      // Unlike the refusals above, these are met inside the operation, hence the state in the
      // details.
      expect(error?.details).toMatchObject({ state: 'failed', reason: expect.stringContaining('改名') })
    }
    expect(books.readStore()).toEqual(storeOf(0))
  },
)

test.each<[string, (copyPath: string) => void, object]>([
  [
    'the source changes',
    (copyPath) => fs.appendFileSync(copyPath, 'x'),
    { details: { reason: '电子凭证源文件在导入期间发生变化' } },
  ],
  [
    'the disk is full',
    () => {
      // Built like an error of Node, with code and path. It is thrown after the real copy was
      // made, so there is a file to clear away.
      throw Object.assign(new Error('no space'), { code: 'ENOSPC', syscall: 'copyfile', path: sourcePath })
    },
    {
      details: { errorCode: 'ENOSPC', reason: expect.stringMatching(/磁盘空间不足：.*electronic-vouchers/) },
    },
  ],
  [
    'the grant is withdrawn',
    () => books.db.exec('DELETE FROM user_ledger_permissions'),
    { code: 'UNAUTHORIZED' },
  ],
])('nothing is left when %s during the copy', async (_, happen, failure) => {
  afterCopying(happen)
  const { error } = await importFile()
  // The withdrawn grant shows that access is checked again after the copy: the clerk still had it
  // when the import began.
  expect(error).toMatchObject(failure)
  // Holds for all three cases: whatever the code of the error, it reports that the copy was taken
  // back.
  expect(error?.details).toMatchObject({ state: 'failed', compensation: 'completed' })
  expect(books.readStore()).toEqual(storeOf(0))
})

test('whoever may not enter vouchers in the ledger does not learn whether a file exists', async () => {
  const { db, runtime } = books
  const auditor = createTestContext({ db, runtime, permissions: { audit: true }, ledgerIds: [1] })
  const stranger = createTestContext({ db, runtime, permissions: { voucher_entry: true }, ledgerIds: [2] })
  // The file does not exist, so an answer of NOT_FOUND would give that away. Both callers must be
  // refused for their rights first: one lacks the right to enter vouchers, the other has it in
  // another ledger.
  const missing = { sourcePath: `${sourcePath}x` }
  expect((await importFile(missing, auditor)).error?.code).toBe('FORBIDDEN')
  expect((await importFile(missing, stranger)).error?.code).toBe('UNAUTHORIZED')
})
