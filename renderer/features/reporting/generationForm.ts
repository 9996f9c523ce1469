import type {
  GenerateReportPayload,
  ReportSnapshotSummary,
} from '../../../shared/contracts/requests/report.ts'
import type { ReportType } from '../../../shared/contracts/statement.ts'

/** What the user chooses before a statement is generated. A month may be empty. */
export interface GenerationForm {
  month: string
  startPeriod: string
  endPeriod: string
  includeUnposted: boolean
  showCashflowPreviousAmount: boolean
}

export interface GenerationPlace {
  reportType: ReportType | null
  ledgerId: number | undefined
  period: string
}

/** The equity statement is one of the whole year so far. */
export function createGenerationForm(reportType: ReportType | null, period: string): GenerationForm {
  return {
    month: period,
    startPeriod: period && reportType === 'equity_statement' ? `${period.slice(0, 4)}-01` : period,
    endPeriod: period,
    includeUnposted: false,
    showCashflowPreviousAmount: true,
  }
}

/** The request, or why there is none. The working period stands in for an empty month. */
export function planGeneration(
  { month, startPeriod, endPeriod, includeUnposted }: GenerationForm,
  { reportType, ledgerId, period }: GenerationPlace,
  isDesktop: boolean,
): GenerateReportPayload | string {
  if (!reportType) return '报表类型未识别'
  if (ledgerId === undefined) return '请先选择账套'
  if (!period) return '请先选择会计期间'
  if (!isDesktop) return '浏览器预览模式不支持生成报表'
  const request = { ledgerId, reportType, includeUnpostedVouchers: includeUnposted }
  if (reportType === 'balance_sheet') return { ...request, month: month || period }
  if (startPeriod && endPeriod && startPeriod > endPeriod) return '起始月份不能晚于结束月份'
  return { ...request, startPeriod: startPeriod || period, endPeriod: endPeriod || period }
}

export function describeGenerated({ report_name, include_unposted_vouchers }: ReportSnapshotSummary): string {
  const reminder = '。默认口径仅统计已记账凭证；如需立即查看刚保存但未记账的凭证影响，请勾选“未记账凭证”。'
  return `已生成并保存 ${report_name}${include_unposted_vouchers ? '' : reminder}`
}
