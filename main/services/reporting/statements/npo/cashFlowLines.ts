import type { FlowRow, FlowSection } from '../basis/cashFlowForm.ts'
import type { CashFlowItem } from '../basis/cashFlows.ts'

// The tax declaration finds its amounts by these labels. They are the keys of the rows too, so some keys repeat.

/** A line with what brings an entry onto it. An item that bears the line's label as its name does too. */
interface LineRule {
  label: string
  counterpartRoots?: readonly string[]
  itemCodes?: readonly string[]
  /** What the item is called in the enterprise's words. */
  itemName?: string
}

interface Activity {
  heading: string
  receipts: readonly LineRule[]
  payments: readonly LineRule[]
  net: string
}

// biome-ignore format: one line of the form a line
const ACTIVITIES: readonly Activity[] = [
  {
    heading: '一、业务活动产生的现金流量：',
    receipts: [
      { label: '接受捐赠收到的现金', counterpartRoots: ['4101'] },
      { label: '收取会费收到的现金', counterpartRoots: ['4201'] },
      { label: '提供服务收到的现金', counterpartRoots: ['4301'], itemCodes: ['CF01'] },
      { label: '销售商品收到的现金', counterpartRoots: ['4501'], itemCodes: ['CF01'] },
      { label: '政府补助收到的现金', counterpartRoots: ['4401'] },
      { label: '收到的其他与业务活动有关的现金', counterpartRoots: ['4601', '4701', '4901'], itemCodes: ['CF02', 'CF03'], itemName: '收到其他与经营活动有关的现金' },
    ],
    payments: [
      { label: '提供捐赠或者资助支付的现金', counterpartRoots: ['5101'] },
      { label: '支付给员工以及为员工支付的现金', counterpartRoots: ['2204'], itemCodes: ['CF05'], itemName: '支付给职工以及为职工支付的现金' },
      { label: '购买商品、接受服务支付的现金', counterpartRoots: ['2202', '1141'], itemCodes: ['CF04'], itemName: '购买商品、接受劳务支付的现金' },
      { label: '各项税费支付的现金', counterpartRoots: ['2206'], itemCodes: ['CF06'], itemName: '支付的各项税费' },
      { label: '支付的其他与业务活动有关的现金', counterpartRoots: ['2209', '2301', '5201', '5301', '5401', '5501', '5601', '5901'], itemCodes: ['CF07'], itemName: '支付其他与经营活动有关的现金' },
    ],
    net: '业务活动产生的现金流量净额',
  },
  {
    heading: '二、投资活动产生的现金流量：',
    receipts: [
      { label: '收回投资所收到的现金', itemCodes: ['CF08'], itemName: '收回投资收到的现金' },
      { label: '取得投资收益所收到的现金', itemCodes: ['CF09'], itemName: '取得投资收益收到的现金' },
      { label: '处置固定资产、无形资产和其他非流动资产收回的现金', itemCodes: ['CF10'], itemName: '处置固定资产等长期资产收回的现金净额' },
      { label: '收到的其他与投资活动有关的现金', itemCodes: ['CF11'], itemName: '收到其他与投资活动有关的现金' },
    ],
    payments: [
      { label: '购建固定资产、无形资产和其他非流动资产支付的现金', itemCodes: ['CF12'], itemName: '购建固定资产等长期资产支付的现金' },
      { label: '对外投资所支付的现金', itemCodes: ['CF13'], itemName: '投资支付的现金' },
      { label: '支付的其他与投资活动有关的现金', itemCodes: ['CF14'], itemName: '支付其他与投资活动有关的现金' },
    ],
    net: '投资活动产生的现金流量净额',
  },
  {
    heading: '三、筹资活动产生的现金流量：',
    receipts: [
      { label: '借款所收到的现金', itemCodes: ['CF16'], itemName: '取得借款收到的现金' },
      { label: '收到的其他与筹资活动有关的现金', itemCodes: ['CF15', 'CF17'], itemName: '收到其他与筹资活动有关的现金' },
    ],
    payments: [
      { label: '偿还借款所支付的现金', itemCodes: ['CF18'], itemName: '偿还债务支付的现金' },
      { label: '偿付利息所支付的现金', itemCodes: ['CF19'], itemName: '分配股利、利润或偿付利息支付的现金' },
      { label: '支付的其他与筹资活动有关的现金', itemCodes: ['CF20'], itemName: '支付其他与筹资活动有关的现金' },
    ],
    net: '筹资活动产生的现金流量净额',
  },
]

const RULES = ACTIVITIES.flatMap(({ receipts, payments }) => [...receipts, ...payments])

export const SECTIONS: readonly FlowSection[] = ACTIVITIES.map(({ heading, receipts, payments, net }) => ({
  heading: toRow(heading),
  receipts: receipts.map(({ label }) => toRow(label)),
  receiptTotal: toRow('现金流入小计'),
  payments: payments.map(({ label }) => toRow(label)),
  paymentTotal: toRow('现金流出小计'),
  net: toRow(net),
}))

/**
 * The counterparts decide before the item, which is one and the same for donations, dues and grants. Among several
 * lines that fit, the first of the form takes the whole entry.
 */
export function findNgoCashFlowLine(
  item: CashFlowItem,
  counterpartRoots: readonly string[],
): string | undefined {
  const rule =
    RULES.find((candidate) => candidate.counterpartRoots?.some((root) => counterpartRoots.includes(root))) ??
    RULES.find((candidate) => takesItem(candidate, item))
  return rule?.label
}

function takesItem({ label, itemCodes, itemName }: LineRule, { code, name }: CashFlowItem): boolean {
  return itemCodes !== undefined && (itemCodes.includes(code) || name === label || name === itemName)
}

function toRow(label: string): FlowRow {
  return { key: label, label }
}
