/*
 * Checks the suggested targets and the reasons against saving on small non-profit charts. chartOf
 * builds a chart from the given net asset codes plus one income and one expense subject, and both
 * tables of cases run on such charts.
 */
import { expect, test } from 'vitest'
import { toCarryForwardChart } from '../../../../shared/subjects/carryForwardChart.ts'
import { findSaveFault, suggestTargets } from './ruleDraft.ts'

/**
 * The parent is null throughout, so that 3101 is no leaf beside 310101 has to be found from the
 * codes.
 */
function chartOf(netAssets: string[]) {
  return toCarryForwardChart('npo', [
    ...netAssets.map((code) => ({ code, name: '', category: 'net_assets', parent_code: null })),
    { code: '410101', name: '捐赠', category: 'income', parent_code: null },
    { code: '510102', name: '', category: 'expense', parent_code: null },
  ])
}

// The suggestions stand in chart order, income before expense. In the second case no leaf fits the
// expense subject, hence ''.
test.each([
  [
    ['3101', '310101', '310102', '3102'],
    ['310101', '3102'],
  ],
  [
    ['3101', '3201'],
    ['3101', ''],
  ],
])('with the net assets %j the suggestions are %j', (netAssets, suggested) => {
  expect([...suggestTargets(chartOf(netAssets)).values()]).toEqual(suggested)
})

// The cases follow the order of the checks. In the second, 3201 is invalid too, but the missing
// target is told first.
test.each([
  [['3201'], '', '', '当前账套没有可用的末级结转目标科目，请先补齐本年利润或净资产明细科目'],
  [['3101'], '3201', '', '以下末级收入/费用科目尚未选择结转目标：510102'],
  [['3101', '310101'], '3101', '9', '存在无效结转目标，请重新选择后保存：410101 捐赠、510102'],
  [['3101'], '3101', '3101', undefined],
])('with the net assets %j, saving "%s" and "%s" meets: %s', (netAssets, first, second, fault) => {
  const targets = new Map([
    ['410101', first],
    ['510102', second],
  ])
  expect(findSaveFault(chartOf(netAssets), targets)).toBe(fault)
})
