import type { StandardType } from '../../../shared/accountingStandards.ts'
import { isPeriod } from '../../../shared/periods.ts'

export interface LedgerForm {
  name: string
  /** "YYYY-MM" */
  startPeriod: string
  standardType: StandardType
  taxpayerIdentificationNumber: string
}

/** What the dialog opens with: a ledger usually starts in the month in which it is made. */
export function createLedgerForm(today: string): LedgerForm {
  return {
    name: '',
    startPeriod: today.slice(0, 7),
    standardType: 'enterprise',
    taxpayerIdentificationNumber: '',
  }
}

export function isFormChanged(form: LedgerForm, opened: LedgerForm): boolean {
  return (Object.keys(opened) as (keyof LedgerForm)[]).some((field) => form[field] !== opened[field])
}

/** Why a ledger can't be made from the form; null when it can. The main process looks through every ledger again. */
export function findFormFault(form: LedgerForm, ledgers: readonly { name: string }[]): string | null {
  const name = form.name.trim()
  if (!name) return '账套名称不能为空'
  if (ledgers.some((ledger) => ledger.name === name)) return '已存在同名账套，请使用其他名称'
  return isPeriod(form.startPeriod) ? null : '起始会计期间格式应为 YYYY-MM'
}
