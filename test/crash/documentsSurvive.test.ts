/*
 * Runs commands in processes of their own on one set of books, and checks that a document or
 * voucher ends up there once or not at all. startClerk() wraps a piece of code in a program that
 * has the database and the clerk's context ready. The first test adds a trap that kills this
 * program at a chosen step, then recovers and repeats the import; race() sets four such programs
 * going at one signal.
 */
import { randomUUID } from 'node:crypto'
import { beforeEach, expect, test } from 'vitest'
import { verifyElectronicVoucherCommand } from '../../main/commands/electronicVouchers/electronicVoucherCommands.ts'
import { importElectronicVoucherCommand } from '../../main/commands/electronicVouchers/electronicVoucherImportCommand.ts'
import { recoverPendingFileOperations } from '../../main/services/operations/fileOperationRecovery.ts'
import { type DocumentBooks, openDocumentBooks, storeOf } from '../support/features/documentBooks.ts'
import { startSecondProcess } from '../support/secondProcess.ts'

let books: DocumentBooks
beforeEach(async () => {
  books = await openDocumentBooks()
})

/** The clerk at work in a process of its own, with `context` and `payload` at hand. */
function startClerk(code: string, payload: object) {
  const { databasePath, folder, clerk } = books
  // The values travel as JSON in the environment, so paths and names need no quoting inside the
  // program's text. The session goes along, and the process resolves its actor from it on its own
  // connection, which waits up to 20 seconds for a lock.
  const work = JSON.stringify({ databasePath, folder, session: clerk.actor!.session, payload })
  return startSecondProcess(
    `import fs from 'node:fs'
    import { syncBuiltinESMExports } from 'node:module'
    import { DatabaseSync } from 'node:sqlite'
    import { importElectronicVoucherCommand } from './main/commands/electronicVouchers/electronicVoucherImportCommand.ts'
    import { createCommandContext } from './main/commands/framework/context.ts'
    import { createVoucherCommand } from './main/commands/vouchers/voucherCommands.ts'
    import { resolveSessionActor } from './main/security/sessionAuthority.ts'
    import { createTestRuntime } from './test/support/commandContext.ts'
    const { databasePath, folder, session, payload } = JSON.parse(process.env.WORK)
    const db = new DatabaseSync(databasePath, { timeout: 20000 })
    const actor = resolveSessionActor(db, session, 'cli')
    const context = createCommandContext({ db, runtime: createTestRuntime(folder), actor })
    const die = () => process.kill(process.pid, 'SIGKILL')
    ${code}
    process.exit()`,
    { WORK: work },
  )
}

// Each trap replaces one function by one that kills the process. Arguments are evaluated before
// the call, so die(renameSync(...)) renames first and dies then, and the broken copy has its first
// nine bytes on disk. The number is what the store holds after recovery: 1 only where the commit
// had gone through.
test.each([
  [
    'in the middle of the copy',
    `fs.copyFileSync = (source, target) => die(fs.writeFileSync(target, fs.readFileSync(source).subarray(0, 9)))`,
    0,
  ],
  [
    'after the publication',
    `const { renameSync } = fs; fs.renameSync = (...paths) => die(renameSync(...paths))`,
    0,
  ],
  [
    'before the commit',
    `const exec = db.exec.bind(db); db.exec = (sql) => (sql === 'COMMIT' ? die() : exec(sql))`,
    0,
  ],
  [
    'after the commit',
    `const exec = db.exec.bind(db); db.exec = (sql) => (exec(sql), sql === 'COMMIT' && die())`,
    1,
  ],
])(
  'an import that is killed %s is whole or gone, and its repetition gives it once',
  async (_, trap, count) => {
    const payload = { ledgerId: 1, sourcePath: books.writeSource('发票.pdf'), operationId: randomUUID() }
    // syncBuiltinESMExports() carries the replaced functions over to modules that import them from
    // node:fs by name. It has to stand after the trap and before the command, or the command would
    // use the real ones.
    const code = `${trap}; syncBuiltinESMExports(); console.log(await importElectronicVoucherCommand(context, payload))`
    // Empty output shows that the trap went off; an import that came through would have printed
    // its result.
    expect(await startClerk(code, payload).ended).toBe('')

    expect(recoverPendingFileOperations(books.db)).toEqual({ busy: false, recovered: 1, manual: 0 })
    expect(books.readStore()).toEqual(storeOf(count))
    // The same operation id is used again. Where nothing was kept the import is now made, and
    // where it was kept no second one is added, so both cases end with one.
    const { recordId } = await books.run(importElectronicVoucherCommand, payload)
    expect(books.readStore()).toEqual(storeOf(1))
    expect(await books.run(verifyElectronicVoucherCommand, { recordId })).toEqual({
      verificationStatus: 'pending',
    })
  },
)

/** How each of four processes that start the command together ends: with "success", or with its error's code. */
async function race(command: string, payload: object): Promise<string[]> {
  // Each process reports ready and then waits for the file named go, so the slow start of a
  // process does not decide the race.
  const code = `ready(); waitForFile(folder + '/go')
    const { status, error } = await ${command}(context, payload)
    console.log(error?.code ?? status)`
  const clerks = Array.from({ length: 4 }, () => startClerk(code, payload))
  await Promise.all(clerks.map(({ ready }) => ready))
  books.writeSource('go')
  // Sorting makes the result independent of who wins; codes in capitals come before "success".
  return (await Promise.all(clerks.map(({ ended }) => ended))).map((output) => output.trim()).sort()
}

test('of several processes that import one file at once, one succeeds', async () => {
  // No operation id is given here, so the four are separate imports of one file and not
  // repetitions of a single one.
  const payload = { ledgerId: 1, sourcePath: books.writeSource('发票.pdf') }
  const failures = Array(3).fill('FILE_OPERATION_FAILED')
  expect(await race('importElectronicVoucherCommand', payload)).toEqual([...failures, 'success'])
  expect(books.readStore()).toEqual(storeOf(1))
})

test('of several processes that save from one draft at once, one succeeds', async () => {
  const sourceRecordId = await books.receive('发票.pdf')
  // All four carry the same draft and the same fingerprint of its review, so each request would be
  // acceptable by itself.
  const outcomes = await race('createVoucherCommand', {
    ledgerId: 1,
    voucherDate: '2026-01-05',
    sourceRecordId,
    sourceFingerprint: await books.review(sourceRecordId),
    entries: [
      { subjectCode: '1122', debit: 100 },
      { subjectCode: '2202', credit: 100 },
    ],
  })
  expect(outcomes).toEqual(['CONFLICT', 'CONFLICT', 'CONFLICT', 'success'])
  expect(books.db.prepare('SELECT id FROM vouchers').all()).toHaveLength(1)
})
