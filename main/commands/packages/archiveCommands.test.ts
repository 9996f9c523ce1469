/*
 * Runs the archive commands on an installation with one ledger and one voucher, and compares the
 * packages on disk with the rows in the books. The helper archive exports a year and gives ways to
 * reach the files inside, which later tests read, damage, move or remove. Validation is tried with
 * one kind of damage at a time. The deletion tests need a newer archive of the same ledger and
 * year, since the newest one is refused. Several of them check which files must stay behind.
 */
import {
  appendFileSync,
  existsSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { beforeEach, expect, test } from 'vitest'
import { createTestLedger, runCommand, saveTestVoucher } from '../../../test/support/books.ts'
import {
  addAttachment,
  editManifest,
  type Installation,
  listValues,
  openInstallation,
} from '../../../test/support/features/installation.ts'
import type { CommandContext } from '../framework/types.ts'
import {
  deleteArchiveCommand,
  exportArchiveCommand,
  getArchiveManifestCommand,
  listArchivesCommand,
  validateArchiveCommand,
} from './archiveCommands.ts'

let books: Installation
let admin: CommandContext
let ledgerId: number

beforeEach(async () => {
  books = openInstallation()
  admin = books.admin
  ledgerId = await createTestLedger(admin, { name: '华东贸易' })
  await saveTestVoucher(admin, ledgerId, { date: '2026-01-20' })
})

/**
 * Exports into the folder of the installation and adds two helpers: inPackage gives the path of a
 * file in the package, read its text.
 */
async function archive(fiscalYear = '2026') {
  const exported = await runCommand(admin, exportArchiveCommand, {
    ledgerId,
    fiscalYear,
    directoryPath: books.folder,
  })
  const inPackage = (name: string) => join(exported.exportPath, name)
  return { ...exported, inPackage, read: (name: string) => readFileSync(inPackage(name), 'utf8') }
}

test('an archive holds the rows of one ledger and year, and the originals that are still there', async () => {
  // With the voucher from the setup the ids are 1 for 20 January, 2 for 5 January, 3 for the
  // default date and 4 for another ledger.
  await saveTestVoucher(admin, ledgerId, { date: '2026-01-05' })
  await saveTestVoucher(admin, ledgerId)
  await saveTestVoucher(admin, await createTestLedger(admin))
  // Voucher 3 moves to 2027 and drops out. Of the 2002 log rows, number 2001 belongs to another
  // ledger and number 2002 to the last second of 2025, which leaves 2000. The quotation mark in
  // the module checks that the text is escaped in JSON.
  admin.db.exec(`UPDATE vouchers SET period = '2027-01' WHERE id = 3; DELETE FROM operation_logs;
    WITH RECURSIVE numbers (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM numbers WHERE n < 2002)
    INSERT INTO operation_logs (ledger_id, module, action, created_at)
    SELECT iif(n = 2001, 2, 1), 'a"b', n, iif(n = 2002, '2025-12-31T23:59:59Z', '2026-01-01T00:00:00Z') FROM numbers`)
  // The first name tries to leave the folder. The second takes 83 times 3 bytes plus 6, that is
  // 255 bytes, the most that common file systems allow, so no number fits in front unless it is
  // shortened.
  for (const name of ['../发票.pdf', `${'长'.repeat(83)}ab.pdf`])
    addAttachment(admin, ledgerId, { name, text: name })
  // The record stays while its file is gone: it must be listed among the documents but not counted
  // as an original.
  rmSync(addAttachment(admin, ledgerId, { name: 'gone.pdf', text: 'gone' }).storedPath)
  // Files are compared as text, so the order of the columns and the indentation count as well.
  const stored = (query: string) => JSON.stringify(admin.db.prepare(query).all(), null, 2)
  const logs = stored('SELECT * FROM operation_logs ORDER BY id LIMIT 2000')
  // Months count from zero here, so 1 is February, as in the times expected below.
  admin.now = new Date(2027, 1, 3, 4, 5, 6)
  const { exportId, exportPath, inPackage, read } = await archive()

  expect(exportPath).toMatch(/result.华东贸易_2026_档案包$/)
  // Voucher 2 has the earlier date, so 2 before 1 is the order of the dates and not that in which
  // they were entered.
  expect(read('vouchers.json')).toBe(stored('SELECT * FROM vouchers WHERE id <= 2 ORDER BY id DESC'))
  expect(read('voucher-entries.json')).toBe(stored('SELECT * FROM voucher_entries WHERE voucher_id <= 2'))
  expect(read('operation-logs.json')).toBe(logs)
  expect(JSON.parse(read('electronic-vouchers.json'))).toMatchObject([
    {},
    {},
    { id: 3, original_name: 'gone.pdf' },
  ])
  // The slash of the first name becomes an underscore, and the number in front is the id of the
  // record.
  expect(readdirSync(inPackage('original-vouchers')).sort()).toEqual([
    '1-.._发票.pdf',
    `2-${'长'.repeat(66)}.pdf`,
  ])
  expect(await runCommand(admin, getArchiveManifestCommand, { exportId })).toMatchObject({
    schemaVersion: '1.0',
    ledgerId,
    exportedAt: '2027-02-03 04:05:06',
    counts: { originalVoucherFiles: 2, vouchers: 2, reports: 0 },
    metadata: { selectedDirectory: books.folder },
  })
  // A file that a file manager leaves behind does not count as an original. Any other extra file
  // does, as the damage cases below show.
  writeFileSync(inPackage('original-vouchers/Thumbs.db'), 'of a file manager')
  expect(await runCommand(admin, validateArchiveCommand, { exportId })).toMatchObject({ valid: true })
  // The count adds 2 vouchers, 4 entries, 3 document records and 2000 log rows. The two copied
  // originals are not added.
  expect(await runCommand(admin, listArchivesCommand, { ledgerId: '1' })).toMatchObject([
    { item_count: 2 + 4 + 3 + 2000, status: 'validated', created_at: '2027-02-03 04:05:06' },
  ])
  expect(await runCommand(admin, listArchivesCommand, { ledgerId: '2' })).toEqual([])
})

test('a year without any rows is archived all the same', async () => {
  const { exportId, read } = await archive('1999')
  expect([read('vouchers.json'), read('operation-logs.json')]).toEqual(['[]', '[]'])
  expect(await runCommand(admin, validateArchiveCommand, { exportId })).toMatchObject({ valid: true })
})

// The year must be a text of four plain digits. Blanks, a line break at the end, full-width digits
// and the number 2026 are all refused.
test.each(['24', 'abc', '20260', ' 2026', '2026\n', '２０２６', 2026, undefined])(
  'no archive is made of the year %j',
  async (fiscalYear) => {
    const directoryPath = join(books.folder, 'archives')
    const { error } = await exportArchiveCommand(admin, { ledgerId, fiscalYear, directoryPath })
    expect(error).toMatchObject({ code: 'VALIDATION_ERROR', details: { field: 'fiscalYear' } })
    // The year is checked before the folder is made, so a refusal leaves no trace on disk.
    expect(existsSync(directoryPath)).toBe(false)
  },
)

test('what another process changes between two reads is not half in the archive', async () => {
  const other = new DatabaseSync(books.databasePath)
  const prepare = admin.db.prepare.bind(admin.db)
  admin.db.prepare = (sql) => {
    // The second connection deletes the vouchers just before the archive reads their entries.
    if (sql.includes('FROM voucher_entries')) other.exec('DELETE FROM vouchers')
    return prepare(sql)
  }
  const { read } = await archive()
  other.close()
  // The deletion did take effect in the books, yet the archive has both entries: its reads share
  // one state of the data.
  expect(listValues('SELECT id FROM vouchers')).toEqual([])
  expect(JSON.parse(read('voucher-entries.json'))).toHaveLength(2)
})

type Archive = Awaited<ReturnType<typeof archive>>

/** Older records have no checksum, and only then is the manifest's content looked at. */
const unrecorded = (change: (exported: Archive) => void) => (exported: Archive) => {
  // With a recorded checksum, each change to the manifest would end in the checksum error and the
  // later checks could not be reached.
  admin.db.exec('UPDATE archive_exports SET checksum = NULL')
  change(exported)
}

// Each damage gets past the checks that come before its own. A blank at the end leaves the
// manifest valid JSON, so the checksum alone can tell. The text null parses but has no version,
// and the ledger id '1' differs from the number 1 by its type.
test.each<[string, (exported: Archive) => void]>([
  ['电子档案导出目录不存在', ({ exportPath }) => rmSync(exportPath, { recursive: true })],
  ['电子档案清单文件不存在', ({ manifestPath }) => rmSync(manifestPath)],
  ['电子档案清单校验失败', ({ manifestPath }) => appendFileSync(manifestPath, ' ')],
  ['电子档案清单文件损坏', unrecorded(({ manifestPath }) => writeFileSync(manifestPath, '{'))],
  ['电子档案清单版本不受支持', unrecorded(({ manifestPath }) => writeFileSync(manifestPath, 'null'))],
  ['电子档案清单与账套记录不一致', unrecorded((exported) => editManifest(exported, { ledgerId: '1' }))],
  ['电子档案清单与归档年度不一致', unrecorded((exported) => editManifest(exported, { fiscalYear: '2025' }))],
  ['电子档案导出包缺少必要文件', ({ inPackage }) => rmSync(inPackage('operation-logs.json'))],
  [
    '电子档案原始凭证目录不存在',
    ({ inPackage }) => rmSync(inPackage('original-vouchers'), { recursive: true }),
  ],
  [
    '电子档案原始凭证数量与清单不一致',
    ({ inPackage }) => writeFileSync(inPackage('original-vouchers/x'), ''),
  ],
])('validation finds %s', async (error, damage) => {
  // With one original in the package, the extra file x makes two, against one in the manifest.
  addAttachment(admin, ledgerId, { name: 'a.pdf', text: 'a' })
  const exported = await archive()
  damage(exported)
  expect(await runCommand(admin, validateArchiveCommand, exported)).toMatchObject({ valid: false, error })
  // The verdict is not just answered but also written to the record.
  expect(listValues('SELECT status FROM archive_exports')).toEqual(['failed'])
})

test('an older archive is deleted with its originals, but without the files that it lies among', async () => {
  for (const name of ['a.pdf', `${'长'.repeat(83)}ab.pdf`])
    addAttachment(admin, ledgerId, { name, text: name })
  // The exports run one after another. The archive of 2025 is the oldest of the three but the
  // newest of its year, so it is refused as well.
  const [ofOtherYear, own, newest] = [await archive('2025'), await archive(), await archive()]
  for (const { exportId } of [ofOtherYear, newest]) {
    expect((await deleteArchiveCommand(admin, { exportId })).error?.details?.reason).toContain(
      '请保留最新归档',
    )
  }
  await runCommand(admin, deleteArchiveCommand, { exportId: own.exportId })
  expect(readdirSync(dirname(own.exportPath))).toEqual([])

  // Now the records point straight at the shared folder, where an archive has no folder to itself.
  admin.db.prepare('UPDATE archive_exports SET export_path = ?').run(books.folder)
  writeFileSync(join(books.folder, 'vouchers.json'), '[]')
  // This makes the archive called newest an older one, so that it may be deleted.
  await archive()
  expect(await runCommand(admin, deleteArchiveCommand, { exportId: newest.exportId })).toMatchObject({
    deletedPaths: [join(books.folder, 'vouchers.json')],
  })
})

test('originals stay that no list names, and are not told as somebody else’s', async () => {
  addAttachment(admin, ledgerId, { name: 'a.pdf', text: 'a' })
  const { exportId, inPackage } = await archive()
  await archive()
  // Without this list nothing tells which originals came with the package. They are kept, and
  // isListMissing tells the user why.
  rmSync(inPackage('electronic-vouchers.json'))
  expect(await runCommand(admin, deleteArchiveCommand, { exportId })).toMatchObject({
    keptPaths: [inPackage(join('original-vouchers', '1-a.pdf'))],
    isListMissing: true,
  })
})

test('a newer archive that was moved to the place of an older one outlives the older record', async () => {
  admin.now = new Date(2027, 0, 1)
  const older = await archive()
  // Another time gives the newer manifest other content, and with it another checksum than the one
  // recorded for the older archive.
  admin.now = new Date(2027, 0, 2)
  const newer = await archive()
  rmSync(older.exportPath, { recursive: true })
  renameSync(newer.exportPath, older.exportPath)
  const moved = readdirSync(older.exportPath, { recursive: true })
  const { deletedPaths } = await runCommand(admin, deleteArchiveCommand, { exportId: older.exportId })
  // The older record goes, but the files in its place belong to the newer archive, so none are
  // deleted.
  expect(deletedPaths).toEqual([])
  expect(readdirSync(older.exportPath, { recursive: true })).toEqual(moved)
})
