/*
 * Lays down the non-profit balance sheet as two trees of totals, lines and headings. A line names
 * the top-level subjects whose balances it takes, and a total adds up what is nested in it. Lines
 * without subjects receive an amount only when chooseLine in balanceSheet.ts names their key, as
 * it does for the other current assets and liabilities. A deduction is shown with its sign turned
 * but still lowers its total: a balance of -2 on 1602 appears as 2, and the net value is -2.
 */
import { type FormSide, line, total } from '../basis/balanceSheetForm.ts'

// The tax declaration finds its amounts by these labels.

export const ASSETS: FormSide = {
  key: 'assets',
  title: '资产',
  sign: 1n,
  firstLineNo: 1,
  total: total('asset_total', '资产总计', [
    total('flow_assets_total', '流动资产合计', [
      '一、流动资产：',
      line('cash', '货币资金', '1001 1002 1009'),
      line('short_investment', '短期投资', '1101 1102'),
      line('receivables', '应收款项', '1111 1121 1122 1131'),
      line('prepayments', '预付账款', '1141'),
      line('inventory', '存货', '1201 1202'),
      line('prepaid_expense', '待摊费用', '1301'),
      line('current_long_investment', '一年内到期的长期投资'),
      line('other_current_assets', '其他流动资产'),
    ]),
    total('noncurrent_total', '非流动资产合计', [
      '二、非流动资产：',
      total('long_term_investment_total', '长期投资合计', [
        '长期投资：',
        line('long_term_equity', '长期股权投资', '1401 1421'),
        line('long_term_debt', '长期债权投资', '1402'),
        line('other_long_investment', '其他长期投资', '1403'),
      ]),
      total('fixed_assets_total', '固定资产合计', [
        '固定资产：',
        total('fixed_asset_net', '固定资产净值', [
          line('fixed_asset_cost', '固定资产原价', '1501'),
          line('accumulated_depreciation', '减：累计折旧', '1502', 'deduction'),
        ]),
        line('construction_in_progress', '在建工程', '1505'),
        line('fixed_asset_disposal', '固定资产清理', '1509'),
      ]),
      line('cultural_relic', '文物资源', '1506'),
      total('intangible_net', '无形资产净值', [
        '无形资产：',
        line('intangible_original', '无形资产原价', '1601'),
        line('intangible_accumulated', '减：累计摊销', '1602', 'deduction'),
      ]),
      line('long_prepaid', '长期待摊费用', '1701'),
    ]),
    '五、受托代理资产：',
    line('entrusted_asset', '受托代理资产', '1801'),
  ]),
}

/**
 * Balances are debit less credit, so the sign of -1 makes ordinary credit balances positive on
 * this side. Several keys are used by name in balanceSheet.ts and have to be changed there too:
 * both net asset lines and the other current liabilities when balances are placed, liability_total
 * and net_assets_total when the totals are read. The empty texts at the end are filler rows
 * without amounts; their number depends on the length of both sides and must be adjusted when a
 * row is added or removed.
 */
export const LIABILITIES_AND_NET_ASSETS: FormSide = {
  key: 'liabilities_and_net_assets',
  title: '负债和净资产',
  sign: -1n,
  firstLineNo: 61,
  total: total('liability_and_net_assets_total', '负债和净资产总计', [
    total('liability_total', '负债合计', [
      total('flow_liability_total', '流动负债合计', [
        '一、流动负债：',
        line('short_term_loan', '短期借款', '2101'),
        line('payables', '应付款项', '2201 2202 2209'),
        line('payroll', '应付职工薪酬', '2204'),
        line('taxes', '应交税费', '2206'),
        line('advance_receipts', '预收账款', '2203'),
        line('accrued_expense', '预提费用', '2301'),
        line('current_long_liability', '一年内到期的长期负债'),
        line('other_current_liability', '其他流动负债'),
      ]),
      total('long_term_liability_total', '长期负债合计', [
        '二、长期负债：',
        line('long_term_loan', '长期借款', '2501'),
        line('long_term_payable', '长期应付款', '2502'),
        line('estimated_liability', '预计负债', '2503'),
        line('other_long_term_liability', '其他长期负债'),
      ]),
      '三、受托代理负债',
      line('entrusted_liability', '受托代理负债', '2601'),
    ]),
    total('net_assets_total', '净资产合计', [
      '四、净资产：',
      line('unrestricted_net_assets', '非限定性净资产', '3101'),
      line('restricted_net_assets', '限定性净资产', '3102'),
    ]),
    // The grand totals of both sides stand in one row.
    ...Array.from({ length: 9 }, () => ''),
  ]),
}
