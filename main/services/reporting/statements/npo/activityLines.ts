/*
 * Turns the movements of the subjects into the lines of the non-profit activity statement.
 * sumResultsByLine comes first and gathers what each line added to the net assets, split into
 * unrestricted and restricted. listActivityLines then lays out the form from these results and
 * from the transfers and adjustments within the net assets. Amounts are kept as gains throughout,
 * and expenses change their sign only where they are shown.
 */
import { getRootCode } from '../../../../../shared/subjects/subjectParents.ts'
import type { Movements } from '../basis/entrySums.ts'
import type { StatementChart } from '../basis/statementChart.ts'
import { type AmountPair, negatePair, sumGains, sumPairs } from './amountPair.ts'
import type { NetAssetMovements } from './netAssetMovements.ts'
import type { NgoRestrictionResolver } from './ngoRestriction.ts'

export interface ActivityLine {
  key: string
  label: string
  /** A heading has no amounts. */
  amounts?: AmountPair
}

// The tax declaration finds its amounts by the labels and keys of this file.

const INCOME_LABELS = new Map([
  ['4101', '捐赠收入'],
  ['4201', '会费收入'],
  ['4301', '提供服务收入'],
  ['4401', '政府补助收入'],
  ['4501', '商品销售收入'],
  ['4701', '总部拨款收入'],
  ['4601', '投资收益'],
  ['4901', '其他收入'],
])

/**
 * The order of the entries is also the order of the lines on the form.
 */
const EXPENSE_LABELS = new Map([
  ['5101', '业务活动成本'],
  // Despite its label, no part of the line above.
  ['5201', '  其中：税金及附加'],
  ['5301', '管理费用'],
  ['5401', '筹资费用'],
  ['5501', '资产减值损失'],
  ['5601', '所得税费用'],
  ['5901', '其他费用'],
])

/** Where the subjects go that a template added. */
const OTHER_ROOT_BY_CATEGORY = new Map([
  ['income', '4901'],
  ['expense', '5901'],
])

/** By the top-level subject of each income and expense line, what it added to the net assets. */
export function sumResultsByLine(
  movements: Movements,
  chart: StatementChart,
  isRestricted: NgoRestrictionResolver,
): Map<string, AmountPair> {
  const amounts = [...movements].map(([code, netCents]) => ({ code, netCents }))
  const byLine = Map.groupBy(amounts, ({ code }) => {
    const root = getRootCode(code)
    if (INCOME_LABELS.has(root) || EXPENSE_LABELS.has(root)) return root
    // Subjects that are neither income nor expense, such as cash, end up in a group under
    // undefined, which nobody reads.
    return OTHER_ROOT_BY_CATEGORY.get(chart.get(code)?.category ?? '')
  })
  const roots = [...INCOME_LABELS.keys(), ...EXPENSE_LABELS.keys()]
  // Every root gets a pair, zero when nothing moved, and listActivityLines relies on this when it
  // looks up each label's root.
  return new Map(roots.map((root) => [root, sumGains(byLine.get(root) ?? [], isRestricted)]))
}

/** The whole form for one group of columns. */
export function listActivityLines(
  results: ReadonlyMap<string, AmountPair>,
  moved: NetAssetMovements,
): ActivityLine[] {
  const listLines = (kind: string, labels: Map<string, string>, show: (gains: AmountPair) => AmountPair) =>
    [...labels].map(([root, label]) => ({ key: `${kind}-${root}`, label, amounts: show(results.get(root)!) }))
  const income = listLines('income', INCOME_LABELS, (gains) => gains)
  // An expense of 12 is a gain of -12 and is shown as 12.
  const expenses = listLines('expense', EXPENSE_LABELS, negatePair)
  const { restrictedToUnrestricted, unrestrictedToRestricted, priorAdjustments } = moved
  // The sum takes the gains before that change of sign, so expenses already lower it: 3 of income
  // and 12 of expenses make -9.
  const change = sumPairs([
    ...results.values(),
    restrictedToUnrestricted,
    unrestrictedToRestricted,
    priorAdjustments,
  ])
  // Lines and their order are the same for any amounts, which lets the caller pair two lists by
  // index.
  return [
    { key: 'income-header', label: '一、收入' },
    ...income,
    { key: 'income-total', label: '收入合计', amounts: sumPairs(income.map(({ amounts }) => amounts)) },
    { key: 'expense-header', label: '二、费用' },
    ...expenses,
    { key: 'expense-total', label: '费用合计', amounts: sumPairs(expenses.map(({ amounts }) => amounts)) },
    {
      key: 'restricted-to-unrestricted',
      label: '三、限定性净资产转为非限定性净资产',
      amounts: restrictedToUnrestricted,
    },
    {
      key: 'unrestricted-to-restricted',
      label: '四、非限定性净资产转为限定性净资产',
      amounts: unrestrictedToRestricted,
    },
    { key: 'prior-adjustment', label: '五、以前年度净资产调整', amounts: priorAdjustments },
    { key: 'net-assets-change', label: '六、净资产变动额（减少以“-”号填列）', amounts: change },
  ]
}
