import type { ReportSnapshotContent } from '../../../../shared/contracts/statement.ts'
import type { TableRow } from '../../../../shared/contracts/table.ts'

/** From a label of the form to that of the statement, both normalised. */
export type LabelAliases = ReadonlyMap<string, string>

const ALIASES = [
  ['一年内到期的长期债权投资', '一年内到期的长期投资'],
  ['文物文化资产', '文物资源'],
  ['无形资产', '无形资产净值'],
  ['应付工资', '应付职工薪酬'],
  ['应交税金', '应交税费'],
  ['预计负债', '预计负债'],
  ['限定性净资产转为非限定性净资产', '限定性净资产转为非限定性净资产'],
  ['净资产变动额若为净资产减少额以“-”号填列', '净资产变动额减少以“-”号填列'],
  ['处置固定资产和无形资产所收回的现金', '处置固定资产、无形资产和其他非流动资产收回的现金'],
  ['购建固定资产和无形资产所支付的现金', '购建固定资产、无形资产和其他非流动资产支付的现金'],
  ['四、汇率变动对现金的影响额', '汇率变动对现金及现金等价物的影响'],
] as const

export function buildLabelAliases(): LabelAliases {
  return new Map(ALIASES.map(([form, statement]) => [normalizeLabel(form), normalizeLabel(statement)]))
}

/** A label without what differs from form to form: blanks, numbering, brackets, "其中：", colons and commas. */
export function normalizeLabel(label: string): string {
  return label
    .replace(/\s/g, '')
    .replace(/^（[一二三四五六七八九十]+）/, '')
    .replace(/[()（）]/g, '')
    .replace(/^[一二三四五六七八九十]+[、.．]/, '')
    .replace(/^其中[:：]/, '')
    .replace(/[:：]+$/, '')
    .replace(/[，,、]/g, '')
}

/** A row stands under each of its texts. The later of two namesakes wins: a line over the heading above it. */
export function tableRowsByLabel({
  tables = [],
}: Pick<ReportSnapshotContent, 'tables'>): Map<string, TableRow> {
  const rows = new Map<string, TableRow>()
  for (const row of tables.flatMap((table) => table.rows)) {
    for (const { value } of row.cells) {
      if (typeof value === 'string' && value.trim()) rows.set(normalizeLabel(value), row)
    }
  }
  return rows
}

export function getMappedRow(
  rows: ReadonlyMap<string, TableRow>,
  aliases: LabelAliases,
  formLabel: string,
): TableRow | undefined {
  const label = normalizeLabel(formLabel)
  return rows.get(aliases.get(label) ?? label)
}
