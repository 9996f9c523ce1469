/*
 * Checks what a backup makes of electronic documents whose files were changed in the store after
 * they had been received. The first test forges three of four files, carries the books through two
 * rounds of backup and import, and looks at status, messages and convertibility after each. The
 * second makes two files equal and expects the backup to fail and to name both. Record ids follow
 * the order of the names given to openReviewedBooks, and the expectations rely on that.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { runCommand, saveTestVoucher } from '../../../test/support/books.ts'
import { openDocumentBooks, pdfOf } from '../../../test/support/features/documentBooks.ts'
import { backUp, listValues, openInstallation } from '../../../test/support/features/installation.ts'
import { convertElectronicVoucherCommand } from '../electronicVouchers/electronicVoucherCommands.ts'
import { createBackupCommand } from './backupCommands.ts'
import { importBackupCommand } from './backupImportCommand.ts'

/** Books with a verified and reviewed document of each name. */
async function openReviewedBooks(names: string[]) {
  const books = await openDocumentBooks()
  // One document is finished before the next is received, so the first name gets record 1, the
  // second record 2, and so on. findRow below depends on it.
  for (const name of names) await books.review(await books.receive(name), { sourceNumber: name })
  return { ...books, rows: await Promise.all(names.map((_name, index) => books.findRow(index + 1))) }
}

test('a document that was altered in the store comes out of a backup as failed', async () => {
  const books = await openReviewedBooks(['open.pdf', 'booked.pdf', 'purged.pdf', 'intact.pdf'])
  const { voucherId } = await saveTestVoucher(books.admin, 1)
  // Records 2 and 3 both count as converted, but only record 2 has a voucher that refers to it.
  books.db.exec(`UPDATE electronic_voucher_records SET status = 'converted' WHERE id IN (2, 3);
    INSERT INTO voucher_source_links (voucher_id, source_type, source_record_id)
    VALUES (${voucherId}, 'electronic_voucher', 2)`)
  const altered = books.rows.slice(0, 3)
  // The first takes the digest that the second is about to give up.
  const texts = ['booked.pdf', 'forged', 'forged too']
  // The rows keep the digests of the old contents, so these three files no longer match their
  // records. The fourth stays as it was.
  for (const [index, row] of altered.entries()) writeFileSync(row.stored_path, pdfOf(texts[index]!))
  const readLiveRows = () => Promise.all([1, 2, 3, 4].map(books.findRow))
  const liveRows = await readLiveRows()
  const { packagePath } = await backUp(books.admin, 1)
  // Making the backup leaves the live rows as they are; the failure is marked in the package.
  expect(await readLiveRows()).toEqual(liveRows)

  const { admin } = openInstallation()
  await runCommand(admin, importBackupCommand, { packagePath })
  // The messages name the digest recorded on receipt, not that of the forged content.
  const failures = altered.map(({ sha256 }) => expect.stringContaining(sha256))
  const listOf = (column: string, ledgerId: number) =>
    listValues(`SELECT ${column} FROM electronic_voucher_records WHERE ledger_id = ${ledgerId} ORDER BY id`)
  // The forged document with a voucher stays converted, since its booking exists. The one without
  // a voucher falls back to rejected, like the one that was still open.
  expect(listOf('status', 1)).toEqual(['rejected', 'converted', 'rejected', 'parsed'])
  expect(listOf('last_error', 1)).toEqual([...failures, null])

  // The mark travels on with the next backup, once.
  await runCommand(admin, importBackupCommand, { backupId: (await backUp(admin, 1)).backupId })
  // Two imported ledgers with three failures each give six messages. A seventh would mean that the
  // second backup had marked a document again.
  expect(
    listValues(`SELECT verification_message FROM electronic_voucher_verifications
      WHERE verification_status = 'failed' ORDER BY record_id`),
  ).toEqual([...failures, ...failures])
  const convert = async (recordId: number) =>
    (await convertElectronicVoucherCommand(admin, { recordId })).status
  // The first import holds records 1 to 4 and the second 5 to 8, so 1 and 5 are the forged
  // open.pdf and 8 is intact.pdf.
  expect([await convert(1), await convert(5), await convert(8)]).toEqual(['error', 'error', 'success'])
})

test('documents that have become equal are named', async () => {
  const { admin, folder, rows } = await openReviewedBooks(['a.pdf', 'other.pdf', 'b.pdf'])
  const [first, , second] = rows.map((row) => row.stored_path) as [string, string, string]
  writeFileSync(first, readFileSync(second))
  const { error } = await createBackupCommand(admin, { ledgerId: 1, directoryPath: folder })
  // The file in between keeps its own content and is not named.
  expect(error?.details).toMatchObject({
    state: 'failed',
    reason: `电子凭证附件在接收后被改动，以下文件的内容已完全相同：${first}、${second}`,
  })
})
