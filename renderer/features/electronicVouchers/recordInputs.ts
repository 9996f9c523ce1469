import type { ElectronicVoucherListRow } from '../../../shared/contracts/requests/electronicVoucher.ts'
import { amountText } from '../../../shared/money.ts'
import type { EditNotice } from '../../state/workspace/editNotices.ts'

export interface Basis {
  text: string
  isConfirmed: boolean
}

export interface ExtractForm {
  number: string
  date: string
  /** The amount is typed in yuan. */
  amount: string
  counterpart: string
}

/** What is typed about the selected record, beside what was last loaded or submitted. */
export interface RecordInputs {
  recordId: number
  /** Counts the selections: each begins with fresh fields, also that of the same record. */
  selection: number
  basis: Basis
  savedBasis: Basis
  form: ExtractForm
  savedForm: ExtractForm
  voucherId: string
}

export function createRecordInputs(record: ElectronicVoucherListRow, selection: number): RecordInputs {
  const basis = { text: '', isConfirmed: false }
  const form = {
    number: record.source_number ?? '',
    date: record.source_date ?? '',
    amount: record.amount_cents === null ? '' : amountText(record.amount_cents, { grouped: false }),
    counterpart: record.counterpart_name ?? '',
  }
  return { recordId: record.id, selection, basis, savedBasis: basis, form, savedForm: form, voucherId: '' }
}

export type RecordStep = 'check' | 'pass' | 'reject' | 'extract' | 'prefill' | 'link'

/** Which steps the record's state and the inputs allow. */
export function findOpenSteps(
  record: ElectronicVoucherListRow,
  { basis, voucherId }: RecordInputs,
): Record<RecordStep, boolean> {
  const isUnlinked = record.linked_voucher_id === null
  const hasBasis = isUnlinked && basis.text.trim() !== ''
  const isExtracted = isUnlinked && record.status === 'parsed'
  return {
    check: isUnlinked,
    pass: hasBasis && basis.isConfirmed,
    reject: hasBasis,
    extract: isExtracted || (isUnlinked && record.status === 'verified'),
    prefill: isExtracted,
    link: isExtracted && readVoucherId(voucherId) !== null,
  }
}

/** The id that a link is sent with: "007" is 7. Null for anything but digits, also for a blank beside them. */
export function readVoucherId(text: string): number | null {
  return /^\d+$/.test(text) ? Number(text) : null
}

const PATH_FIELD = '[name="sourcePath"]'

/** What the screen would lose if the window closed now. */
export function listEditNotices(screen: {
  isBusy: boolean
  path: string
  record: ElectronicVoucherListRow | undefined
  inputs: RecordInputs | null
}): EditNotice[] {
  const { isBusy, path, record, inputs } = screen
  if (isBusy) return [{ label: '电子凭证 · 正在处理', saving: true }]
  const notices: EditNotice[] = []
  if (path.trim()) notices.push({ label: '电子凭证 · 接收原件', selector: PATH_FIELD })
  if (!inputs || !record || record.linked_voucher_id !== null) return notices
  if (differs(inputs.basis, inputs.savedBasis)) {
    notices.push({ label: '电子凭证 · 人工核验', selector: '[name="basis"]' })
  }
  if (differs(inputs.form, inputs.savedForm)) {
    notices.push({ label: '电子凭证 · 摘录复核', selector: '[name="sourceNumber"]' })
  }
  if (inputs.voucherId.trim()) notices.push({ label: '电子凭证 · 来源关联', selector: '[name="voucherId"]' })
  return notices
}

function differs<Fields extends object>(typed: Fields, saved: Fields): boolean {
  return (Object.keys(typed) as (keyof Fields)[]).some((name) => typed[name] !== saved[name])
}
