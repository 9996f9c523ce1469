/*
 * Lists the lines of the enterprise cash flow statement in three sections, each with receipts,
 * payments, their subtotals and a net. The cash flow statement finds the line of a flow by
 * comparing its item code, in small letters, with these keys, so a changed key would cut its line
 * off from its flows.
 */
import type { FlowSection } from '../basis/cashFlowForm.ts'

// The key of a line is the code of its cash-flow item in small letters.

export const OPERATING: FlowSection = {
  heading: { key: 'operating_header', label: '一、经营活动产生的现金流量：' },
  receipts: [
    { key: 'cf01', label: '销售商品、提供劳务收到的现金' },
    { key: 'cf02', label: '收到的税费返还' },
    { key: 'cf03', label: '收到其他与经营活动有关的现金' },
  ],
  receiptTotal: { key: 'operating_in', label: '经营活动现金流入小计' },
  payments: [
    { key: 'cf04', label: '购买商品、接受劳务支付的现金' },
    { key: 'cf05', label: '支付给职工以及为职工支付的现金' },
    { key: 'cf06', label: '支付的各项税费' },
    { key: 'cf07', label: '支付其他与经营活动有关的现金' },
  ],
  paymentTotal: { key: 'operating_out', label: '经营活动现金流出小计' },
  net: { key: 'operating_net', label: '经营活动产生的现金流量净额' },
}

/**
 * The two subsidiary lines have keys of another shape than cf08 to cf14, so they stay 0 unless an
 * item's code in small letters is that very key.
 */
export const INVESTING: FlowSection = {
  heading: { key: 'investing_header', label: '二、投资活动产生的现金流量：' },
  receipts: [
    { key: 'cf08', label: '收回投资收到的现金' },
    { key: 'cf09', label: '取得投资收益收到的现金' },
    { key: 'cf10', label: '处置固定资产、无形资产和其他长期资产收回的现金净额' },
    { key: 'investing_subsidiary_in', label: '处置子公司及其他营业单位收到的现金净额' },
    { key: 'cf11', label: '收到其他与投资活动有关的现金' },
  ],
  receiptTotal: { key: 'investing_in', label: '投资活动现金流入小计' },
  payments: [
    { key: 'cf12', label: '购建固定资产、无形资产和其他长期资产支付的现金' },
    { key: 'cf13', label: '投资支付的现金' },
    { key: 'investing_subsidiary_out', label: '取得子公司及其他营业单位支付的现金净额' },
    { key: 'cf14', label: '支付其他与投资活动有关的现金' },
  ],
  paymentTotal: { key: 'investing_out', label: '投资活动现金流出小计' },
  net: { key: 'investing_net', label: '投资活动产生的现金流量净额' },
}

/**
 * The item decides the line, not the sign: a repayment under CF18 counts as a payment, and its
 * reversal lowers cf18 instead of raising cf16.
 */
export const FINANCING: FlowSection = {
  heading: { key: 'financing_header', label: '三、筹资活动产生的现金流量：' },
  receipts: [
    { key: 'cf15', label: '吸收投资收到的现金' },
    { key: 'cf16', label: '取得借款收到的现金' },
    { key: 'cf17', label: '收到其他与筹资活动有关的现金' },
  ],
  receiptTotal: { key: 'financing_in', label: '筹资活动现金流入小计' },
  payments: [
    { key: 'cf18', label: '偿还债务支付的现金' },
    { key: 'cf19', label: '分配股利、利润或偿付利息支付的现金' },
    { key: 'cf20', label: '支付其他与筹资活动有关的现金' },
  ],
  paymentTotal: { key: 'financing_out', label: '筹资活动现金流出小计' },
  net: { key: 'financing_net', label: '筹资活动产生的现金流量净额' },
}
