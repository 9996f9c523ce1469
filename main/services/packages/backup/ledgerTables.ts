/** A column that holds the id of a row of another table. */
export interface Reference {
  table: string
  /** What the row is called when a package lacks it. Without a label the column becomes null then. */
  label?: string
}

export interface LedgerTable {
  name: string
  /** For a table without `ledger_id`: the reference through which its rows belong to a ledger. */
  belongsThrough?: string
  references?: Record<string, Reference>
  /** Columns that an import leaves to their defaults. */
  notImported?: string[]
}

/** Users can be deleted; what they did stays. */
const USER: Reference = { table: 'users' }
const SUBJECT: Reference = { table: 'subjects', label: '科目' }
const AUXILIARY_ITEM: Reference = { table: 'auxiliary_items', label: '辅助项' }
const CASH_FLOW_ITEM: Reference = { table: 'cash_flow_items', label: '现金流量项目' }
const VOUCHER: Reference = { table: 'vouchers', label: '凭证' }
const ELECTRONIC_FILE: Reference = { table: 'electronic_voucher_files', label: '电子凭证文件' }
export const ELECTRONIC_RECORD = { table: 'electronic_voucher_records', label: '电子凭证记录' }

export function missingRowError(label: unknown, id: unknown): Error {
  return new Error(`${label} 映射缺失：${id}`)
}

/**
 * The numbered rows of which a ledger consists, each table after those that it refers to. Backup and import both
 * follow this list: a table that is missing here is missing in every backup.
 */
export const LEDGER_TABLES: readonly LedgerTable[] = [
  { name: 'periods' },
  { name: 'subjects', notImported: ['created_at'] },
  { name: 'auxiliary_items' },
  { name: 'subject_auxiliary_categories', belongsThrough: 'subject_id', references: { subject_id: SUBJECT } },
  {
    name: 'subject_auxiliary_custom_items',
    belongsThrough: 'subject_id',
    references: { subject_id: SUBJECT, auxiliary_item_id: AUXILIARY_ITEM },
  },
  { name: 'cash_flow_items' },
  { name: 'cash_flow_mappings', references: { cash_flow_item_id: CASH_FLOW_ITEM } },
  { name: 'pl_carry_forward_rules' },
  { name: 'initial_balances' },
  {
    name: 'vouchers',
    references: { creator_id: USER, auditor_id: USER, bookkeeper_id: USER, emergency_reversal_by: USER },
  },
  {
    name: 'voucher_entries',
    belongsThrough: 'voucher_id',
    references: { voucher_id: VOUCHER, auxiliary_item_id: AUXILIARY_ITEM, cash_flow_item_id: CASH_FLOW_ITEM },
  },
  { name: 'electronic_voucher_files', references: { imported_by: USER } },
  { name: 'electronic_voucher_records', references: { file_id: ELECTRONIC_FILE } },
  {
    name: 'electronic_voucher_verifications',
    belongsThrough: 'record_id',
    references: { record_id: ELECTRONIC_RECORD },
  },
  {
    name: 'voucher_source_links',
    belongsThrough: 'voucher_id',
    references: { voucher_id: VOUCHER, source_record_id: ELECTRONIC_RECORD },
  },
  { name: 'report_snapshots', references: { generated_by: USER } },
  { name: 'operation_logs', references: { user_id: USER } },
]
