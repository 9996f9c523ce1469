// The lines of the three sheets. The export finds a line by its label, which therefore is the statement's own; a line
// of the statement that is missing here is lost without a word.

export interface FormLine {
  label: string
  /** Headings and empty rows have no line number. */
  number?: number
  /** What a sum line adds and subtracts, by line numbers: "14-15". */
  sum?: string
}

/** A line, a heading, or a line with its sum. Headings are not counted. */
type Entry = string | { heading: string } | [label: string, sum: string]

function numberLines(firstNumber: number, entries: Entry[]): FormLine[] {
  let number = firstNumber
  return entries.map((entry) => {
    if (typeof entry === 'string') return { label: entry, number: number++ }
    return 'heading' in entry
      ? { label: entry.heading }
      : { label: entry[0], number: number++, sum: entry[1] }
  })
}

function addUp(first: number, last: number): string {
  return Array.from({ length: last - first + 1 }, (_, index) => first + index).join('+')
}

const gap = (rows: number) => Array.from({ length: rows }, () => ({ heading: '' }))

// Both grand totals must stand in row 35, which leaves the assets room for two headings. And no heading may be named
// like a line (无形资产, 受托代理资产, 受托代理负债): it would receive that line's amount.

export const ASSET_LINES = numberLines(1, [
  { heading: '流动资产：' },
  '货币资金',
  '短期投资',
  '应收款项',
  '预付账款',
  '存货',
  '待摊费用',
  '一年内到期的长期投资',
  '其他流动资产',
  ['流动资产合计', addUp(1, 8)],
  { heading: '非流动资产：' },
  '长期股权投资',
  '长期债权投资',
  '其他长期投资',
  ['长期投资合计', addUp(10, 12)],
  '固定资产原价',
  '减：累计折旧',
  ['固定资产净值', '14-15'],
  '在建工程',
  '固定资产清理',
  ['固定资产合计', addUp(16, 18)],
  '文物资源',
  '无形资产原价',
  '减：累计摊销',
  ['无形资产净值', '21-22'],
  '长期待摊费用',
  ['非流动资产合计', '13+19+20+23+24'],
  '受托代理资产',
  ['资产总计', '9+25+26'],
])

export const LIABILITY_LINES = numberLines(61, [
  { heading: '流动负债：' },
  '短期借款',
  '应付款项',
  '应付职工薪酬',
  '应交税费',
  '预收账款',
  '预提费用',
  '一年内到期的长期负债',
  '其他流动负债',
  ['流动负债合计', addUp(61, 68)],
  { heading: '长期负债：' },
  '长期借款',
  '长期应付款',
  '预计负债',
  '其他长期负债',
  ['长期负债合计', addUp(70, 73)],
  '受托代理负债',
  ['负债合计', '69+74+75'],
  ...gap(6),
  { heading: '净资产：' },
  '非限定性净资产',
  '限定性净资产',
  ['净资产合计', '77+78'],
  ['负债和净资产总计', '76+79'],
])

/** Without the statement's rows four and five: books that need them are refused. */
export const ACTIVITY_LINES = numberLines(1, [
  { heading: '一、收入' },
  '捐赠收入',
  '会费收入',
  '提供服务收入',
  '政府补助收入',
  '商品销售收入',
  '总部拨款收入',
  '投资收益',
  '其他收入',
  ['收入合计', addUp(1, 8)],
  { heading: '二、费用' },
  '业务活动成本',
  // Despite its label, no part of the line above.
  '  其中：税金及附加',
  '管理费用',
  '筹资费用',
  '资产减值损失',
  '所得税费用',
  '其他费用',
  ['费用合计', addUp(10, 16)],
  '三、限定性净资产转为非限定性净资产',
  ['六、净资产变动额（减少以“-”号填列）', '9-17+18'],
])

/** The subtotals bear the same two labels in all three sections: only as formulas do they get their own amounts. */
export const CASHFLOW_LINES = numberLines(1, [
  { heading: '一、业务活动产生的现金流量：' },
  '接受捐赠收到的现金',
  '收取会费收到的现金',
  '提供服务收到的现金',
  '销售商品收到的现金',
  '政府补助收到的现金',
  '收到的其他与业务活动有关的现金',
  ['现金流入小计', addUp(1, 6)],
  '提供捐赠或者资助支付的现金',
  '支付给员工以及为员工支付的现金',
  '购买商品、接受服务支付的现金',
  '各项税费支付的现金',
  '支付的其他与业务活动有关的现金',
  ['现金流出小计', addUp(8, 12)],
  ['业务活动产生的现金流量净额', '7-13'],
  { heading: '二、投资活动产生的现金流量：' },
  '收回投资所收到的现金',
  '取得投资收益所收到的现金',
  '处置固定资产、无形资产和其他非流动资产收回的现金',
  '收到的其他与投资活动有关的现金',
  ['现金流入小计', addUp(15, 18)],
  '购建固定资产、无形资产和其他非流动资产支付的现金',
  '对外投资所支付的现金',
  '支付的其他与投资活动有关的现金',
  ['现金流出小计', addUp(20, 22)],
  ['投资活动产生的现金流量净额', '19-23'],
  { heading: '三、筹资活动产生的现金流量：' },
  '借款所收到的现金',
  '收到的其他与筹资活动有关的现金',
  ['现金流入小计', '25+26'],
  '偿还借款所支付的现金',
  '偿付利息所支付的现金',
  '支付的其他与筹资活动有关的现金',
  ['现金流出小计', addUp(28, 30)],
  ['筹资活动产生的现金流量净额', '27-31'],
  '四、汇率变动对现金的影响额',
  ['五、现金及现金等价物净增加额', '14+24+32+33'],
])
