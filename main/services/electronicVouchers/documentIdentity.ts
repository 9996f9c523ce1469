import { statSync } from 'node:fs'
import { basename, extname } from 'node:path'
import type { ElectronicVoucherType } from '../../../shared/contracts/requests/electronicVoucher.ts'
import { computeFileSha256 } from '../../files/fileIntegrity.ts'

export interface ImportedVoucherMetadata {
  originalName: string
  fileExt: string
  sha256: string
  voucherType: ElectronicVoucherType
}

/** What is known of a document's contents. */
export interface SourceData {
  sourceNumber: string | null
  sourceDate: string | null
  /** The digits that a flag brings as text are stored, but identify no document. */
  amountCents: number | string | null
}

/** The first kind with one of its words in the name wins. */
const TYPE_WORDS: [ElectronicVoucherType, RegExp][] = [
  ['digital_invoice', /发票|invoice|ofd/],
  ['bank_receipt', /回单|receipt/],
  ['bank_statement', /对账单|statement/],
]

export function detectElectronicVoucherType(fileName: string): ElectronicVoucherType {
  const name = fileName.toLowerCase()
  return TYPE_WORDS.find(([, words]) => words.test(name))?.[0] ?? 'unknown'
}

/** Tells one business document from all others of its ledger: by its data, and by its bytes until these are known. */
export function buildElectronicVoucherFingerprint(
  input: SourceData & { sha256: string; type: ElectronicVoucherType },
): string {
  const { sha256, type, amountCents } = input
  const number = input.sourceNumber?.trim()
  const date = input.sourceDate?.trim()
  const hasData = number && date && typeof amountCents === 'number'
  return hasData ? `${type}:${number}:${date}:${amountCents}` : `${type}:${sha256}`
}

export function buildImportedVoucherMetadata(filePath: string): ImportedVoucherMetadata {
  // Reading a pipe or a device may never end.
  if (!statSync(filePath).isFile()) throw new Error(`电子凭证源文件不是普通文件：${filePath}`)
  const originalName = basename(filePath)
  return {
    originalName,
    fileExt: extname(originalName).toLowerCase(),
    sha256: computeFileSha256(filePath),
    voucherType: detectElectronicVoucherType(originalName),
  }
}
