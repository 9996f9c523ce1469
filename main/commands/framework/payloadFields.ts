import type { Fields } from '../../../shared/isRecord.ts'
import { fieldsOf } from '../../../shared/isRecord.ts'
import type { ReportRenderOptions } from '../../../shared/reporting/reportTablePresentation.ts'
import { normalizePositiveInteger, normalizeStringField } from './payloadNormalizers.ts'

// Fields that the payloads of several features have in common.

export function readLedgerId({ ledgerId }: Fields): number {
  return normalizePositiveInteger(ledgerId, 'ledgerId', '缺少账套 ledgerId')
}

export function readLedgerPeriod(fields: Fields): { ledgerId: number; period: string } {
  return {
    ledgerId: readLedgerId(fields),
    period: normalizeStringField(fields.period, 'period', '缺少会计期间 period'),
  }
}

/** How a statement is to look in a file or on paper. Only false hides a column. */
export function readRenderOptions(value: unknown): ReportRenderOptions {
  return { showCashflowPreviousAmount: fieldsOf(value).showCashflowPreviousAmount !== false }
}

/** Codes are texts, but people type them as numbers. */
export function normalizeCodeLikeField(value: unknown, field: string): string {
  return normalizeStringField(Number.isFinite(value) ? String(value) : value, field)
}

/** Text of blanks only is a mistake, not an absent code. */
export function normalizeOptionalCodeLikeField(value: unknown, field: string): string | undefined {
  return value == null || value === '' ? undefined : normalizeCodeLikeField(value, field)
}
