/** What a second record of the same kind means to the user, by the table that refuses it. */
const DUPLICATES: Record<string, string | undefined> = {
  users: '登录名已存在，请换一个登录名',
  subjects: '科目编码已存在，请换一个编码',
  auxiliary_items: '辅助项编码已存在，请换一个编码',
  cash_flow_items: '现金流量项目编码已存在，请换一个编码',
  cash_flow_mappings: '该匹配规则已存在，请勿重复保存',
  vouchers: '凭证号已被占用，请换一个凭证号',
  electronic_voucher_files: '该文件已导入，请勿重复导入',
  electronic_voucher_records: '该电子凭证已导入，请勿重复导入',
}

const FAULTS: [text: RegExp, meaning: string][] = [
  [/FOREIGN KEY constraint failed/g, '该记录仍被其他数据使用，或关联的数据已被删除，请刷新后检查再操作'],
  [/NOT NULL constraint failed: [\w.]+/g, '有必填内容为空，请补全后重试'],
  [/CHECK constraint failed: .*/g, '有内容超出允许的范围，请检查后重试'],
  [/database disk image is malformed/g, '账簿文件已损坏，请停止录入并从备份恢复'],
]

/**
 * The main process words for everybody what has become of the database's file, and hands on the rest as the database
 * says it, of tables and columns: scripts read those texts. On screen stands what an accountant can do about it.
 */
export function readableError(text: string): string {
  const withoutDuplicates = text.replace(
    /UNIQUE constraint failed: (\w+)\.\w+(?:, \w+\.\w+)*/g,
    (_, table: string) => DUPLICATES[table] ?? '相同的记录已存在，请刷新后核对',
  )
  return FAULTS.reduce((told, [fault, meaning]) => told.replace(fault, meaning), withoutDuplicates)
}
