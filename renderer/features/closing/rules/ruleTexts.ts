/**
 * Holds the wording of the rule pages in two sets, one for enterprise books and one for non-profit
 * books, and picks between them by the standard type.
 */
const EDITOR_HINT = '如需逐个科目单独维护，请使用顶部“自定义编辑”按钮进入独立交互框。'

const ENTERPRISE = {
  ledgerType: '企业',
  source: '末级损益科目',
  pageNote: '为末级损益类科目维护结转目标。系统执行损益结转时，会严格按这里保存的规则生成结转凭证。',
  targetNote: '企业账套仅允许结转到本年利润及其末级明细。',
  tableNote: `仅末级损益科目参与设置。若你在“会计科目设置”中新增了自定义末级损益科目，需要在这里补齐结转目标后，期末损益结转才会完整覆盖。${EDITOR_HINT}`,
}

/**
 * The type is taken from ENTERPRISE, so a text added there must be added here before it compiles.
 */
const NPO: typeof ENTERPRISE = {
  ledgerType: '民非',
  source: '末级收入/费用科目',
  pageNote: '为末级收入/费用科目维护结转目标。系统执行期末结转时，会严格按这里保存的规则生成结转凭证。',
  targetNote: '民非账套仅允许结转到非限定性净资产或限定性净资产及其末级明细。',
  tableNote: `仅末级收入/费用科目参与设置。若你在“会计科目设置”中新增了自定义末级收入或费用科目，需要在这里补齐结转目标后，期末结转才会完整覆盖。${EDITOR_HINT}`,
}

/** Non-profit books have no profit: they speak of income, expenses and net assets. */
export function getRuleTexts(standardType: string): typeof ENTERPRISE {
  // Anything but 'npo' gets the enterprise wording, also the '' that stands for no ledger.
  return standardType === 'npo' ? NPO : ENTERPRISE
}
