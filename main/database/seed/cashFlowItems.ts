import type { CashFlowItemRow } from '../../../shared/contracts/requests/cashFlow.ts'

/** The cash-flow items of every new ledger. The cash-flow statements add lines up by these codes. */
export const DEFAULT_CASH_FLOW_ITEMS: readonly Omit<CashFlowItemRow, 'id'>[] = [
  { code: 'CF01', name: '销售商品、提供劳务收到的现金', category: 'operating', direction: 'inflow' },
  { code: 'CF02', name: '收到的税费返还', category: 'operating', direction: 'inflow' },
  { code: 'CF03', name: '收到其他与经营活动有关的现金', category: 'operating', direction: 'inflow' },
  { code: 'CF04', name: '购买商品、接受劳务支付的现金', category: 'operating', direction: 'outflow' },
  { code: 'CF05', name: '支付给职工以及为职工支付的现金', category: 'operating', direction: 'outflow' },
  { code: 'CF06', name: '支付的各项税费', category: 'operating', direction: 'outflow' },
  { code: 'CF07', name: '支付其他与经营活动有关的现金', category: 'operating', direction: 'outflow' },
  { code: 'CF08', name: '收回投资收到的现金', category: 'investing', direction: 'inflow' },
  { code: 'CF09', name: '取得投资收益收到的现金', category: 'investing', direction: 'inflow' },
  { code: 'CF10', name: '处置固定资产等长期资产收回的现金净额', category: 'investing', direction: 'inflow' },
  { code: 'CF11', name: '收到其他与投资活动有关的现金', category: 'investing', direction: 'inflow' },
  { code: 'CF12', name: '购建固定资产等长期资产支付的现金', category: 'investing', direction: 'outflow' },
  { code: 'CF13', name: '投资支付的现金', category: 'investing', direction: 'outflow' },
  { code: 'CF14', name: '支付其他与投资活动有关的现金', category: 'investing', direction: 'outflow' },
  { code: 'CF15', name: '吸收投资收到的现金', category: 'financing', direction: 'inflow' },
  { code: 'CF16', name: '取得借款收到的现金', category: 'financing', direction: 'inflow' },
  { code: 'CF17', name: '收到其他与筹资活动有关的现金', category: 'financing', direction: 'inflow' },
  { code: 'CF18', name: '偿还债务支付的现金', category: 'financing', direction: 'outflow' },
  { code: 'CF19', name: '分配股利、利润或偿付利息支付的现金', category: 'financing', direction: 'outflow' },
  { code: 'CF20', name: '支付其他与筹资活动有关的现金', category: 'financing', direction: 'outflow' },
]
