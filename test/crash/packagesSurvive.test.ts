/*
 * Breaks off the creation, import, deletion and restoring of packages at chosen changes of files,
 * by killing the process or by a disk without room, and checks the books afterwards. The books are
 * built once per test and copied aside; chooseMoments() runs the work undisturbed to count its
 * changes, and every moment then starts from the copy. inspectBooks() holds the files against the
 * rows and returns the ids to compare. The last test takes backups while another process saves.
 */
import { cpSync, existsSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { beforeEach, expect, test, vi } from 'vitest'
import type { CommandContext } from '../../main/commands/framework/types.ts'
import { listBackupsCommand, validateBackupCommand } from '../../main/commands/packages/backupCommands.ts'
import { closeDatabase } from '../../main/database/connection.ts'
import { FileOperationJournal } from '../../main/services/operations/fileOperationJournal.ts'
import { createTestLedger, runCommand, saveTestVoucher } from '../support/books.ts'
import { watchFileChanges } from '../support/diskCrash.ts'
import {
  addAttachment,
  backUp,
  type Installation,
  listValues,
  openInstallation,
  writeSnapshot,
} from '../support/features/installation.ts'
import { startSecondProcess } from '../support/secondProcess.ts'
import { createTemporaryFolder } from '../support/temporaryFolder.ts'
import { start, WORK } from './packer.ts'

/** With CRASH_TEST_SECONDS set every moment is tried; otherwise a few, and others in each run. */
const IS_THOROUGH = process.env.CRASH_TEST_SECONDS !== undefined
const TIMEOUT_MS = IS_THOROUGH ? 3_600_000 : 120_000
const MOMENTS = 5

const BEFORE = { ledgers: [1, 2], backups: [1, 2] }
/**
 * Creation adds backup 3, import adds ledger 3, deletion takes backup 1. The snapshot is written
 * after both backups but before ledger 2 is made, so restoring leaves ledger 1 alone and both
 * backups; the order in beforeEach must stay as it is.
 */
const CASES = [
  { work: 'create', after: { ledgers: [1, 2], backups: [1, 2, 3] } },
  { work: 'import', after: { ledgers: [1, 2, 3], backups: [1, 2] } },
  { work: 'delete', after: { ledgers: [1, 2], backups: [2] } },
  { work: 'restore', after: { ledgers: [1], backups: [1, 2] } },
] as const

let books: Installation
let savedCopy: string

beforeEach(async () => {
  books = openInstallation()
  const { admin } = books
  await saveTestVoucher(admin, await createTestLedger(admin))
  addAttachment(admin, 1, { name: '发票.pdf', text: 'invoice' })
  await backUp(admin, 1)
  await backUp(admin, 1)
  writeSnapshot(admin)
  await createTestLedger(admin)
  // Closed before copying, so that the copy is not taken from files still in use by this process.
  closeDatabase()
  savedCopy = createTemporaryFolder()
  cpSync(books.folder, savedCopy, { recursive: true })
})

test.each(CASES)(
  'a process killed during $work leaves the old books or the new ones, with all their files',
  async ({ work, after }) => {
    for (const moment of await chooseMoments(work, () => true)) {
      startAfresh()
      // The watcher is set after start(), so changes made while starting do not count, just as in
      // chooseMoments(). With moment 3, three changes are counted and the fourth kills the
      // process.
      const packer = startSecondProcess(`
        import { start, WORK } from './test/crash/packer.ts'
        import { watchFileChanges } from './test/support/diskCrash.ts'
        const admin = start(${JSON.stringify(books.folder)})
        let left = ${moment}
        watchFileChanges(() => left-- === 0 && process.kill(process.pid, 'SIGKILL'))
        await WORK.${work}(admin)`)
      expect(await packer.ended).toBe('')
      // Both states are allowed, since the test does not know whether the kill came before or
      // after the commit. Starting the books again gives recovery its chance before they are
      // inspected.
      expect([BEFORE, after], `killed at change ${moment}`).toContainEqual(
        await inspectBooks(start(books.folder)),
      )
    }
  },
  TIMEOUT_MS,
)

test.each(CASES)(
  'a disk that fills up during $work leaves the books as the answer says, and no half package',
  async ({ work, after }) => {
    // Only changes that take up space can fail on a full disk; renaming and deleting go on and are
    // not counted.
    const needsRoom = (change: string) =>
      ['copyFileSync', 'writeFileSync', 'mkdirSync', 'mkdtempSync'].includes(change)
    for (const moment of await chooseMoments(work, needsRoom)) {
      startAfresh()
      const admin = start(books.folder)
      let left = moment
      const stopWatching = watchFileChanges((change) => {
        // The counter passes zero once, so a single write fails and later ones, such as those of
        // cleaning up, find room again.
        if (needsRoom(change) && left-- === 0)
          throw Object.assign(new Error('full'), { code: 'ENOSPC', syscall: 'write' })
      })
      // Here the answer decides, unlike after a kill: work that reports success must have left the
      // new state, and work that failed the old one.
      const isDone = await WORK[work](admin).then(Boolean, () => false)
      stopWatching()
      expect(await inspectBooks(start(books.folder)), `full at write ${moment}`).toEqual(
        isDone ? after : BEFORE,
      )
    }
  },
  TIMEOUT_MS,
)

test('a backup taken while another process saves holds all that was saved before it, and nothing half', async () => {
  const admin = start(books.folder)
  const clerk = startSecondProcess(`
    import { start } from './test/crash/packer.ts'
    import { saveTestVoucher } from './test/support/books.ts'
    const admin = start(${JSON.stringify(books.folder)})
    ready()
    for (;; sleep(1)) await saveTestVoucher(admin, 1)`)
  await clerk.ready
  const countSaved = () => listValues('SELECT count(*) FROM vouchers')[0] as number
  for (let round = 1; round <= 3; round += 1) {
    // Waits for more than 20, 40 and 60 vouchers in turn, so that the other process is seen to
    // save between the backups.
    await vi.waitFor(() => expect(countSaved()).toBeGreaterThan(round * 20), { timeout: 20_000 })
    // Counted before the backup begins. The clerk goes on saving meanwhile, so the package may
    // hold more than this but not fewer.
    const savedBefore = countSaved()
    const packed = new DatabaseSync((await WORK.create(admin)).backupPath, { readOnly: true })
    const count = (rows: string) =>
      packed.prepare(`SELECT count(*) AS count FROM ${rows}`).get()!.count as number
    // A whole voucher has two entries and one log entry: 25 vouchers go with 50 entries and 25 log
    // rows, which gives 25 three times. A voucher packed without its other rows makes the counts
    // differ.
    const counts = [
      count('vouchers'),
      count('voucher_entries') / 2,
      count("operation_logs WHERE module = 'voucher'"),
    ]
    packed.close()
    expect(counts[0]).toBeGreaterThanOrEqual(savedBefore)
    expect(new Set(counts).size).toBe(1)
  }
  await clerk.kill()
})

/**
 * The connection is closed before its files are removed; callers open the fresh copy with start().
 */
function startAfresh(): void {
  closeDatabase()
  rmSync(books.folder, { recursive: true })
  cpSync(savedCopy, books.folder, { recursive: true })
}

/** Numbers of changes of files, spread over those that the work makes when nothing disturbs it. */
async function chooseMoments(
  work: keyof typeof WORK,
  counts: (change: string) => boolean,
): Promise<number[]> {
  const admin = start(books.folder)
  let total = 0
  const stopWatching = watchFileChanges((change) => {
    if (counts(change)) total += 1
  })
  await WORK[work](admin).finally(stopWatching)
  // Splits the changes into equal spans and picks one at random from each. With 20 changes and 5
  // moments a span is 4 long, and index 2 gives one of 8 to 11. When length equals total, each
  // span is one change, so every change is tried once.
  const length = IS_THOROUGH ? total : Math.min(total, MOMENTS)
  return Array.from({ length }, (_, index) => Math.floor(((index + Math.random()) * total) / length))
}

/** Fails for whatever is missing or left over, and for books that take no further import. */
async function inspectBooks(admin: CommandContext) {
  const ledgers = listValues('SELECT id FROM ledgers')
  const backups = (await runCommand(admin, listBackupsCommand)).map(({ id }) => id).reverse()
  for (const backupId of backups) {
    expect(await runCommand(admin, validateBackupCommand, { backupId })).toMatchObject({ valid: true })
  }
  const packed = readdirSync(join(books.folder, 'backups'), { recursive: true }) as string[]
  // A database file without a listed backup is a leftover of creation or deletion, and fails here.
  expect(packed.filter((path) => path.endsWith('.db'))).toHaveLength(backups.length)
  expect(packed.filter((path) => /staging|item-/.test(path))).toEqual([])

  for (const path of listValues('SELECT stored_path FROM electronic_voucher_files')) {
    expect(readFileSync(path as string, 'utf8')).toBe('invoice')
  }
  const dataFolder = dirname(books.databasePath)
  const assets = join(dataFolder, 'import-assets')
  // Ledger 3 exists only through the import, which brings one folder of attachments; without that
  // ledger there must be none.
  expect(existsSync(assets) ? readdirSync(assets) : []).toHaveLength(ledgers.includes(3) ? 1 : 0)
  expect(readdirSync(dataFolder).filter((name) => /staging|recovery/.test(name))).toEqual([])
  const journal = new FileOperationJournal(books.databasePath)
  expect(journal.listUnsettled()).toEqual([])
  journal.close()

  // Comes last because it changes the books; the ids returned were read before it.
  await WORK.import(admin)
  return { ledgers, backups }
}
