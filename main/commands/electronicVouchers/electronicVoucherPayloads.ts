import type {
  ElectronicVoucherExtract,
  ElectronicVoucherSource,
} from '../../../shared/contracts/requests/electronicVoucher.ts'
import type { Fields } from '../../../shared/isRecord.ts'
import { INEXACT_AMOUNT_MESSAGE } from '../../../shared/money.ts'
import { isCalendarDate } from '../../../shared/periods.ts'
import { invalid } from '../../runtime/commandError.ts'
import type { SourceData } from '../../services/electronicVouchers/documentIdentity.ts'

/**
 * An id as it came, for looking a row up: the database reads the digits of a flag as their number. From then on
 * the row's own id counts.
 */
export function readGivenId(fields: Fields, name: 'ledgerId' | 'recordId' | 'voucherId'): number {
  const id = fields[name]
  if (typeof id !== 'number' && typeof id !== 'string') throw new Error(`缺少有效的 ${name}`)
  return id as number
}

/** What an import says of its document beforehand. Nobody has reviewed it: it only has to be fit for storing. */
export function readSourceData(fields: Fields): SourceData {
  const { amountCents = null } = fields
  // A larger amount could be stored, but never be read again, nor the list of its ledger.
  const isDigits = typeof amountCents === 'string' && /^-?\d+$/.test(amountCents)
  if (amountCents !== null && !Number.isSafeInteger(isDigits ? Number(amountCents) : amountCents)) {
    throw invalid(INEXACT_AMOUNT_MESSAGE)
  }
  return {
    sourceNumber: readText(fields, 'sourceNumber'),
    sourceDate: readText(fields, 'sourceDate'),
    amountCents: amountCents as SourceData['amountCents'],
  }
}

/** The reviewed data of a document. An absent field keeps what is stored. */
export function readExtract(fields: Fields, stored: ElectronicVoucherSource): ElectronicVoucherExtract {
  const resolve = (name: string, storedText: string | null) =>
    fields[name] === undefined ? storedText : (readText(fields, name)?.trim() ?? null)
  const sourceNumber = resolve('sourceNumber', stored.source_number)
  const sourceDate = resolve('sourceDate', stored.source_date)
  const counterpartName = resolve('counterpartName', stored.counterpart_name)
  const { amountCents = stored.amount_cents } = fields
  const isAmount = typeof amountCents === 'number' && Number.isSafeInteger(amountCents)
  if (!sourceNumber?.trim() || !sourceDate || !isCalendarDate(sourceDate) || !isAmount) {
    throw invalid('结构化复核需填写来源号码、有效日期和整数分金额')
  }
  return { sourceNumber, sourceDate, amountCents, counterpartName }
}

/** A number is no text here: an invoice's twenty digits, or its leading zeros, would not have arrived whole. */
function readText(fields: Fields, name: string): string | null {
  const text = fields[name] ?? null
  if (text !== null && typeof text !== 'string') throw invalid(`${name} 必须为字符串`)
  return text
}
