/*
 * Moves one of three ledgers to a second installation by backup and import, and checks that it
 * arrives complete and without traces of its neighbours. keepBooks fills the ledgers, readRows
 * turns the database into a form that does not depend on ids, and readBooks collects what the
 * application itself reports. Both readings are taken on the old installation before its folder is
 * deleted, and again on the new one, where they must be equal. A second backup then shows that the
 * imported ledger can be moved on.
 */
import { cpSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import type { DatabaseSync } from 'node:sqlite'
import { expect, test } from 'vitest'
import {
  createAuxiliaryItemCommand,
  createSubjectCommand,
} from '../../main/commands/accounts/accountCommands.ts'
import { saveInitialBalancesCommand } from '../../main/commands/accounts/initialBalanceCommands.ts'
import {
  getAuxiliaryBalancesCommand,
  getDetailLedgerCommand,
  getJournalCommand,
  listSubjectBalancesCommand,
} from '../../main/commands/books/bookCommands.ts'
import { closePeriodCommand, executeCarryForwardCommand } from '../../main/commands/closing/periodCommands.ts'
import type { Command, CommandContext } from '../../main/commands/framework/types.ts'
import { exportArchiveCommand } from '../../main/commands/packages/archiveCommands.ts'
import { validateBackupCommand } from '../../main/commands/packages/backupCommands.ts'
import { importBackupCommand } from '../../main/commands/packages/backupImportCommand.ts'
import { generateReportCommand } from '../../main/commands/reporting/reportingCommands.ts'
import { getWallpaperStateCommand } from '../../main/commands/settings/wallpaperCommands.ts'
import { voucherBatchActionCommand } from '../../main/commands/vouchers/voucherBatchCommands.ts'
import { getColumnNames, getSchemaObjects } from '../../main/database/migrations/migrationSchema.ts'
import { walkTree } from '../../main/files/fileTree.ts'
import { createTestLedger, runCommand, saveTestVoucher } from '../support/books.ts'
import { addAttachment, addWallpaper, backUp, openInstallation } from '../support/features/installation.ts'
import { createTemporaryFolder } from '../support/temporaryFolder.ts'

/** What belongs to an installation, and not to a ledger. */
const LEFT_OUT_TABLES = [
  'archive_exports',
  'auth_sessions',
  'backup_packages',
  'file_operation_commits',
  'migration_conflicts',
]

/**
 * Columns that may differ after the move, by table. They are skipped in nested rows too, so a
 * user's password hash does not matter where a voucher names that user.
 */
const LEFT_OUT_COLUMNS: Record<string, string[]> = {
  subjects: ['created_at'],
  system_settings: ['updated_at'],
  // Those who are there already stay as they are, the others come without rights.
  users: ['password_hash', 'permissions', 'is_admin', 'auth_revision', 'is_enabled', 'created_at'],
  // Two files of one name get two names, and all lie elsewhere: what they hold is compared.
  electronic_voucher_files: ['stored_name', 'stored_path'],
}

/** The references that the schema does not declare. */
const UNDECLARED_PARENTS: Record<string, string> = {
  ledger_id: 'ledgers',
  user_id: 'users',
  imported_by: 'users',
  emergency_reversal_by: 'users',
  source_record_id: 'electronic_voucher_records',
}

/** Not about the ledger, kept by each machine for itself, or written by the move itself. */
const IS_COMPARED: Record<string, string> = {
  operation_logs: "module <> 'backup'",
  system_settings: "key NOT GLOB '*_last_dir'",
  user_preferences: "key <> 'custom_wallpaper_relative_path'",
  users: "username <> 'newcomer'",
}

test('a ledger comes back whole on a new machine', async () => {
  const old = openInstallation()
  // One ledger is kept before the moved one and one after it. The backup has to pick its rows from
  // between foreign ones, and their old ids need not fit the new database.
  await keepBooks(old.admin, '邻家秘账')
  const ledgerId = await keepBooks(old.admin, '华东贸易')
  await keepBooks(old.admin, '邻家秘账二')
  old.signIn({ username: 'li', ledgerIds: [1, ledgerId] })
  const picture = readFileSync(addWallpaper(old.admin))
  old.admin.db.exec(
    "INSERT INTO user_preferences VALUES (2, 'default_home_tab', 'voucher-list', '2026-01-02')",
  )
  await runCommand(old.admin, exportArchiveCommand, {
    ledgerId,
    fiscalYear: '2026',
    directoryPath: old.folder,
  })
  const { packagePath } = await backUp(old.admin, ledgerId)
  // The old state is read after the backup has been made and before anything is deleted, as the
  // old installation is gone by the time of the comparison.
  const rows = readRows(old.admin.db, ledgerId)
  const books = await readBooks(old.admin, ledgerId)
  // An empty table would compare as equal without proving anything. A table added to the schema
  // therefore fails here until keepBooks fills it or it is left out by name.
  expect(Object.keys(rows).filter((table) => rows[table]!.length === 0)).toEqual([])

  const stick = join(createTemporaryFolder(), '备份')
  cpSync(packagePath, stick, { recursive: true })
  const files = [...walkTree(stick)].filter(({ isDirectory }) => !isDirectory)
  // The search goes through the raw bytes of each file. The first neighbour's name is also the
  // beginning of the second one's, so one search finds both.
  expect(files.filter(({ absolutePath }) => readFileSync(absolutePath).includes('邻家秘账'))).toEqual([])
  const { admin, signIn } = openInstallation()
  // With the old folder gone, the import can draw on nothing but the copy. The copy is deleted in
  // turn after the import, so files that were only referred to there would be missing below.
  rmSync(old.folder, { recursive: true })
  // A user who is already there takes up an id, so the imported users cannot simply keep the ids
  // they had.
  signIn({ username: 'newcomer' })
  const { importedLedgerId } = await runCommand(admin, importBackupCommand, { packagePath: stick })
  rmSync(stick, { recursive: true })

  expect(readRows(admin.db, importedLedgerId)).toEqual(rows)
  const originals = admin.db.prepare('SELECT stored_path FROM electronic_voucher_files ORDER BY id').all()
  expect(originals.map((row) => readFileSync(row.stored_path as string, 'utf8'))).toEqual([
    '华东贸易 1',
    '华东贸易 2',
  ])
  const { wallpaperUrl } = await runCommand(admin, getWallpaperStateCommand)
  expect(wallpaperUrl).toContain(picture.toString('base64'))
  expect(await readBooks(admin, importedLedgerId)).toEqual(books)

  // The second backup is made from imported data alone. It must be valid and still carry the
  // wallpaper, byte for byte.
  const next = await backUp(admin, importedLedgerId)
  expect(await runCommand(admin, validateBackupCommand, next)).toMatchObject({ valid: true })
  expect(readFileSync(join(next.packagePath, 'settings-assets/chief-wallpaper.png'))).toEqual(picture)
})

/** A ledger with a row in every table and a closed January. Its name stands in every text of its own. */
async function keepBooks(admin: CommandContext, name: string): Promise<number> {
  const ledgerId = await createTestLedger(admin, { name })
  const run = (command: Command, payload: object) => runCommand(admin, command, { ledgerId, ...payload })
  // Takes the highest id for the newest row, so it has to be called right after the insert that is
  // meant.
  const lastId = (table: string) => admin.db.prepare(`SELECT max(id) AS id FROM ${table}`).get()!.id as number
  await run(createAuxiliaryItemCommand, { category: 'custom', code: '1', name })
  const itemId = lastId('auxiliary_items')
  await run(createSubjectCommand, {
    parentCode: '1122',
    code: '112201',
    name,
    auxiliaryCategories: ['custom'],
    customAuxiliaryItemIds: [itemId],
  })
  // Debit and credit are equal, as opening balances must be. The odd cent would show a rounding
  // error on the way.
  const entries = [
    { subjectCode: '1002', debitAmount: '5000.01' },
    { subjectCode: '4001', creditAmount: '5000.01' },
  ]
  await run(saveInitialBalancesCommand, { period: '2026-01', entries })

  const post = (...lines: [string, number][]) =>
    saveTestVoucher(admin, ledgerId, { entries: lines, summary: name, status: 2 })
  const { voucherId } = await post(['112201', 300.07], ['6001', -300.07])
  await post(['1002', 1200.5], ['2001', -1200.5])
  // Taking the posting back and repeating it leaves a reason and an approval tag behind, two more
  // texts that have to survive the move.
  await run(voucherBatchActionCommand, {
    action: 'unbookkeep',
    voucherIds: [voucherId],
    reason: name,
    approvalTag: name,
  })
  await run(voucherBatchActionCommand, { action: 'bookkeep', voucherIds: [voucherId] })
  await run(executeCarryForwardCommand, { period: '2026-01' })
  // The carry-forward voucher is the newest one at this point. It is audited first and then
  // posted, and both come before the period is closed.
  for (const action of ['audit', 'bookkeep'])
    await run(voucherBatchActionCommand, { action, voucherIds: [lastId('vouchers')] })
  await run(closePeriodCommand, { period: '2026-01' })

  addAttachment(admin, ledgerId, { name: '发票.pdf', text: `${name} 1` })
  // The same file name with another content: the import must not let one original overwrite the
  // other.
  const { recordId } = addAttachment(admin, ledgerId, { name: '发票.pdf', text: `${name} 2` })
  // Fills by hand the columns and tables that the commands above leave empty. The condition on the
  // debit picks the 112201 line of 300.07, the only debit line of that voucher. The name goes into
  // the SQL as it is, so it must not contain a quotation mark.
  admin.db.exec(`
    UPDATE voucher_entries SET auxiliary_item_id = ${itemId} WHERE voucher_id = ${voucherId} AND debit_amount > 0;
    UPDATE electronic_voucher_records SET last_error = '${name}' WHERE id = ${recordId};
    INSERT INTO electronic_voucher_verifications (record_id, verification_message) VALUES (${recordId}, '${name}');
    INSERT INTO voucher_source_links (voucher_id, source_type, source_record_id)
    VALUES (${voucherId}, 'electronic_voucher', ${recordId})`)
  await run(generateReportCommand, { reportType: 'balance_sheet', month: '2026-01' })
  return ledgerId
}

/** Every table and column of the schema, with the row that it names in the place of each id. */
function readRows(db: DatabaseSync, ledgerId: number): Record<string, object[]> {
  // Replaces each reference by the row it points to, and the references in that row likewise,
  // until a row has none left or names a ledger. Two databases with different ids thus give equal
  // results if the same things are connected. The rows must not refer to each other in a circle,
  // or this would not end.
  function describe(table: string, row: Record<string, unknown>): Record<string, unknown> {
    const declared = db.prepare(`PRAGMA foreign_key_list(${table})`).all()
    const columns = getColumnNames(db, table).filter(
      (name) => name !== 'id' && !LEFT_OUT_COLUMNS[table]?.includes(name),
    )
    return Object.fromEntries(
      columns.map((name) => {
        // A declared foreign key comes first; the list by column name only steps in where the
        // schema is silent.
        const parent =
          (declared.find(({ from }) => from === name)?.table as string) ?? UNDECLARED_PARENTS[name]
        if (!parent || row[name] === null) return [name, row[name]]
        if (parent === 'ledgers') return [name, row[name] === ledgerId ? 'this ledger' : 'another ledger']
        // A reference to a row that does not exist gives undefined here and makes the nested call
        // throw, so a dangling id cannot pass unnoticed.
        return [
          name,
          describe(parent, db.prepare(`SELECT * FROM ${parent} WHERE id = ?`).get(row[name] as number)!),
        ]
      }),
    )
  }
  const tables = getSchemaObjects(db).filter(
    ({ type, name }) => type === 'table' && !LEFT_OUT_TABLES.includes(name),
  )
  return Object.fromEntries(
    tables.map(({ name }) => {
      const condition = name === 'ledgers' ? `id = ${ledgerId}` : (IS_COMPARED[name] ?? 'TRUE')
      // The order counts in the comparison: the import has to insert rows in their old sequence.
      // Settings are sorted by key, because the new installation may have written its own in
      // another order.
      const rows = db
        .prepare(
          `SELECT * FROM ${name} WHERE ${condition} ORDER BY ${name === 'system_settings' ? 'key' : 'rowid'}`,
        )
        .all()
        .map((row) => describe(name, row))
      // Drops rows that belong to no ledger and those that lead to a foreign one at any depth: a
      // voucher line goes because its voucher names another ledger. Tables without a ledger_id
      // column give undefined, not null, and stay.
      return [
        name,
        rows.filter((row) => row.ledger_id !== null && !JSON.stringify(row).includes('another ledger')),
      ]
    }),
  )
}

/** The account books and newly computed statements, without ids and times. */
async function readBooks(admin: CommandContext, ledgerId: number): Promise<string> {
  const answers: unknown[] = []
  const query = { ledgerId, startDate: '2026-01-01', endDate: '2026-12-31', subjectCode: '1122' }
  for (const command of [
    listSubjectBalancesCommand,
    getDetailLedgerCommand,
    getJournalCommand,
    getAuxiliaryBalancesCommand,
  ]) {
    answers.push(await runCommand(admin, command as Command, query))
  }
  for (const reportType of ['balance_sheet', 'income_statement', 'cashflow_statement', 'equity_statement']) {
    // One payload serves all four statements, with a range of periods and a single month side by
    // side.
    const payload = { ledgerId, reportType, startPeriod: '2026-01', endPeriod: '2026-02', month: '2026-02' }
    answers.push(await runCommand(admin, generateReportCommand, payload))
  }
  // Leaving out a value removes its key from the text. Keys such as voucher_id, voucherId or
  // createdAt go, while a word that merely ends in small "id", such as "paid", stays.
  const text = JSON.stringify(
    answers,
    (key, value) => (/(^id|_id|Id|_at|At)$/.test(key) ? undefined : value),
    1,
  )
  // Guards against two answers that are equal because both are empty. The bank holds 5,000.01 from
  // the opening and 1,200.50 from a voucher, which is 6,200.51, or 620051 in cents.
  expect(text).toContain('620051')
  return text
}
