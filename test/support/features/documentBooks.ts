/*
 * Sets up books in a real file for tests of electronic vouchers and walks documents through
 * import, verification and extraction. The helpers share one clerk context, one temporary folder
 * and one database. `receive` writes a source file and imports it, `review` takes the resulting id
 * further, and `readStore` counts rows and stored folders for comparison with `storeOf`.
 */
import { existsSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import {
  listElectronicVouchersCommand,
  parseElectronicVoucherCommand,
  verifyElectronicVoucherCommand,
} from '../../../main/commands/electronicVouchers/electronicVoucherCommands.ts'
import { importElectronicVoucherCommand } from '../../../main/commands/electronicVouchers/electronicVoucherImportCommand.ts'
import type { Command } from '../../../main/commands/framework/types.ts'
import { getElectronicVoucherRootDir } from '../../../main/services/electronicVouchers/electronicVoucher.ts'
import { createTestLedger, runCommand } from '../books.ts'
import { createTestContext, createTestRuntime } from '../commandContext.ts'
import { createOperationBooks } from './operationBooks.ts'

/**
 * The message has a space at each end, so a test can tell trimmed text from text kept as given.
 */
export const MANUAL_PASS = {
  verificationStatus: 'verified',
  verificationMessage: ' 已在税务平台查验 ',
  manualConfirmation: true,
}

/**
 * The number is a string, which keeps its leading zero; 12345 cents are 123.45 yuan.
 */
export const EXTRACT = { sourceNumber: '04400', sourceDate: '2026-01-05', amountCents: 12345 }

/** Enough of a PDF to count as whole. */
export function pdfOf(text: string): string {
  return `%PDF-1.7\n${text}\n%%EOF\n`
}

export type DocumentBooks = Awaited<ReturnType<typeof openDocumentBooks>>

/** Books in a real file with the ledgers 1 and 2, and a clerk who takes documents into both. They go with the test. */
export async function openDocumentBooks() {
  const { db, folder, databasePath, remove } = createOperationBooks()
  // Registered before the ledgers are made, so that the folder goes even when a later step of the
  // setup throws.
  onTestFinished(remove)
  const runtime = createTestRuntime(folder)
  const admin = createTestContext({ db, runtime, isAdmin: true })
  const ledgerIds = [
    await createTestLedger(admin, { name: '甲公司' }),
    await createTestLedger(admin, { name: '乙公司' }),
  ]
  const clerk = createTestContext({ db, runtime, permissions: { voucher_entry: true }, ledgerIds })
  const run = <Data>(command: Command<Data>, payload: object) => runCommand(clerk, command, payload)
  // Relies on the first ledger of new books getting the id 1, as `receive` and `findRow` do.
  const ledgerFolder = join(getElectronicVoucherRootDir(clerk), 'ledger-1')

  // Without content the text comes from the name, so different names give different documents. The
  // same name overwrites the earlier source.
  function writeSource(name: string, content: string | Buffer = pdfOf(name)): string {
    writeFileSync(join(folder, name), content)
    return join(folder, name)
  }

  /** Answers the id of the new record. */
  async function receive(name: string, fields: object = {}, content?: string): Promise<number> {
    // `fields` comes last and can replace the ledger or the path; the source file is written even
    // then.
    const payload = { ledgerId: 1, sourcePath: writeSource(name, content), ...fields }
    return (await run(importElectronicVoucherCommand, payload)).recordId
  }

  /** Verifies and extracts a record; answers its fingerprint. */
  async function review(recordId: number, extract: object = {}): Promise<string> {
    await run(verifyElectronicVoucherCommand, { recordId, ...MANUAL_PASS })
    await run(parseElectronicVoucherCommand, { recordId, ...EXTRACT, ...extract })
    // Read again after both commands, so the fingerprint is the one that stands after extraction.
    return (await findRow(recordId)).fingerprint
  }

  // Looks in ledger 1 only: for a record of ledger 2 the result is undefined despite the `!`.
  async function findRow(recordId: number) {
    return (await run(listElectronicVouchersCommand, { ledgerId: 1 })).find(({ id }) => id === recordId)!
  }

  /** All that imports have left behind. */
  function readStore() {
    // Rows are counted across both ledgers, but containers only in the folder of ledger 1.
    const count = (rows: string) => db.prepare(`SELECT count(*) AS count FROM ${rows}`).get()!.count
    return {
      files: count('electronic_voucher_files'),
      records: count('electronic_voucher_records'),
      verifications: count(`electronic_voucher_verifications WHERE verification_method = 'initial-import'`),
      logRows: count(`operation_logs WHERE module = 'electronic_voucher' AND action = 'import'`),
      containers: existsSync(ledgerFolder) ? readdirSync(ledgerFolder).length : 0,
    }
  }

  const places = { folder, databasePath, ledgerFolder }
  return { db, runtime, admin, clerk, ...places, run, writeSource, receive, review, findRow, readStore }
}

/** What `readStore` answers for so many whole documents. */
export function storeOf(count: number) {
  return { files: count, records: count, verifications: count, logRows: count, containers: count }
}
