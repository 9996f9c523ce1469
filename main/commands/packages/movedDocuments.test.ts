/*
 * Stores one attachment, rewrites its recorded path as if the books had been set up on a Windows
 * machine, and then expects verification, archive and backup to find the file all the same.
 */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createTestLedger, runCommand } from '../../../test/support/books.ts'
import { addAttachment, backUp, openInstallation } from '../../../test/support/features/installation.ts'
import { verifyElectronicVoucherCommand } from '../electronicVouchers/electronicVoucherCommands.ts'
import { exportArchiveCommand } from './archiveCommands.ts'

test('a data folder that came from another machine has its documents', async () => {
  const { admin, folder } = openInstallation()
  const ledgerId = await createTestLedger(admin)
  const { recordId } = addAttachment(admin, ledgerId, { name: '回单.png', text: 'receipt' })
  // The inner replace swaps this installation's folder for the foreign one, and the outer turns
  // the remaining slashes round. Only the record changes: the file stays where it was, so its
  // stored path names nothing here.
  admin.db
    .prepare(
      `UPDATE electronic_voucher_files SET stored_path = replace(replace(stored_path, ?, ?), '/', '\\')`,
    )
    .run(admin.runtime.userDataPath, 'C:\\Users\\li\\zelk-app')

  // Verification comes first, on the record whose path is already foreign.
  const { verificationStatus } = await runCommand(admin, verifyElectronicVoucherCommand, { recordId })
  expect(verificationStatus).toBe('pending')
  const archive = { ledgerId, fiscalYear: '2026', directoryPath: folder }
  const { exportPath } = await runCommand(admin, exportArchiveCommand, archive)
  expect(readdirSync(join(exportPath, 'original-vouchers'))).toEqual(['1-回单.png'])
  const { packagePath } = await backUp(admin, ledgerId)
  expect(readdirSync(join(packagePath, 'electronic-vouchers'))).toEqual(['回单.png'])
})
