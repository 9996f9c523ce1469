import type { LedgerRow } from '../../../../shared/contracts/requests/ledger.ts'
import type {
  ExportTaxTemplatePayload,
  TaxDeclarationType,
} from '../../../../shared/contracts/requests/report.ts'
import { isPeriod, parsePeriod } from '../../../../shared/periods.ts'

/** What the user chooses before an export. Month and quarter are both kept, whichever the type needs. */
export interface DeclarationForm {
  declarationType: TaxDeclarationType
  /** The year is kept as it is typed. */
  year: string
  month: number
  quarter: number
  /** Empty for the folder that the user had last. */
  directoryPath: string
}

type Taxpayer = Pick<LedgerRow, 'id' | 'standard_type' | 'taxpayer_identification_number'>

export const declarationLabels: Record<TaxDeclarationType, string> = {
  monthly: '月报',
  quarterly: '季报',
  annual: '年报',
}

/** The working period, or the present month when there is none. */
export function proposePeriod(
  period: string,
  today = new Date(),
): Pick<DeclarationForm, 'year' | 'month' | 'quarter'> {
  const { year, month } = isPeriod(period)
    ? parsePeriod(period)
    : { year: today.getFullYear(), month: today.getMonth() + 1 }
  return { year: String(year), month, quarter: Math.ceil(month / 3) }
}

export function getSavedNumber(ledger: Taxpayer | null): string {
  return ledger?.taxpayer_identification_number.trim() ?? ''
}

/** The request, or why there is none. The form carries the saved number, so the field must show that one. */
export function planExport(
  { declarationType, year, month, quarter, directoryPath }: DeclarationForm,
  ledger: Taxpayer | null,
  enteredNumber: string,
): ExportTaxTemplatePayload | string {
  if (!ledger) return '请先选择账套'
  if (ledger.standard_type !== 'npo') return '税务模板仅支持民间非营利组织账套'
  if (!enteredNumber) return '请先填写纳税人识别号/统一社会信用代码'
  if (enteredNumber !== getSavedNumber(ledger)) return '请先保存纳税人识别号后再导出税务模板'
  return {
    ledgerId: ledger.id,
    declarationType,
    year: Number(year),
    ...(declarationType === 'monthly' && { month }),
    ...(declarationType === 'quarterly' && { quarter }),
    ...(directoryPath && { directoryPath }),
  }
}

/** A root keeps its separator: "D:" alone means the working folder of that drive. */
export function getFolderOf(filePath: string): string {
  const folder = filePath.replace(/[^\\/]*$/, '')
  return /^(?:[a-z]:)?[\\/]$/i.test(folder) ? folder : folder.slice(0, -1)
}
