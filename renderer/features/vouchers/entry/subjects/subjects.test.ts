/*
 * Checks how subjects are searched, placed below each other and shown as a tree. The cases build a
 * real chart from short tuples and pass it to the search and tree functions, without a screen or
 * store.
 */
import { expect, test } from 'vitest'
import type { SubjectRow } from '../../../../../shared/contracts/requests/subject.ts'
import { buildSubjectChart } from './subjectChart.ts'
import { listVisibleTreeRows } from './subjectChoice.ts'
import { filterLeafVoucherSubjectsByKeyword } from './subjectSearch.ts'

/**
 * Without a parent given, the place follows from code and category alone. The cast covers the
 * fields left out here.
 */
function chart(...subjects: [code: string, name?: string, category?: string, parent?: string][]) {
  return buildSubjectChart(
    subjects.map(
      ([code, name = '', category = 'asset', parent_code = null], id) =>
        ({ id, code, name, category, parent_code }) as SubjectRow,
    ),
    'enterprise',
  )
}

test('subjects are found by code before name, whole before begun before contained, short before long', () => {
  // 10 is in a category of its own; among the assets it would become the parent of 1001 and no
  // longer be a leaf.
  const { searchableLeaves } = chart(
    ['1001', '库存现金'],
    ['1002', '银行存款'],
    ['100201', '工商银行'],
    ['1012', '其他货币资金'],
    ['41', '实收资本'],
    ['4101', '10号基金', 'equity'],
    ['410101', '盈余', 'equity'],
    ['5001', '工资 1001'],
    ['10', '现汇', 'common'],
  )
  const find = (keyword: string) =>
    filterLeafVoucherSubjectsByKeyword(searchableLeaves, keyword).map(({ code }) => code)
  // 4101 has a name that begins with 10 but is missing, since 410101 stands below it. 5001 comes
  // last because only its name contains 10.
  expect(find(' 10 ')).toEqual(['10', '1001', '1012', '100201', '410101', '5001'])
  expect(find('1001')).toEqual(['1001', '5001'])
  // Both names begin with the keyword, so the shorter code goes first.
  expect(find('工')).toEqual(['5001', '100201'])
  // Only 1002 bears this name, and it has a subject below it.
  expect(find('银行存款')).toEqual([])
  expect(find(' ')).toEqual([])
})

test('no more than twenty matches', () => {
  // 1000 to 1024: all begin with 10 and none begins another, so 25 leaves match.
  const leaves = Array.from({ length: 25 }, (_, index): [string] => [String(1000 + index)])
  expect(filterLeafVoucherSubjectsByKeyword(chart(...leaves).searchableLeaves, '10')).toHaveLength(20)
})

test('a subject stands below the one it names, else below the longest code of its category that begins its own', () => {
  // 1999 doesn't exist, so 10020101 falls back to its longest prefix, 100201. 100202 may name a
  // parent in another category, but 100203 names none and finds no prefix among the liabilities.
  const { hierarchy, pathByCode } = chart(
    ['1002', '银行存款'],
    ['100201', '工行', 'asset', '1002'],
    ['10020101', '基本户', 'asset', '1999'],
    ['100202', '外币', 'common', '1002'],
    ['10020201', '美元', 'common'],
    ['100203', '孤儿', 'liability'],
  )
  expect([...hierarchy.logicalParentByCode.values()]).toEqual([
    null,
    '1002',
    '100201',
    '1002',
    '100202',
    null,
  ])
  expect([...hierarchy.logicalLevelByCode.values()]).toEqual([1, 2, 3, 2, 3, 1])
  expect(pathByCode.get('10020101')).toBe('1002 银行存款 > 100201 工行 > 10020101 基本户')
})

test('the tree opens level by level, and keeps what was open below a closed node', () => {
  const tree = chart(
    ['1002', '银行存款'],
    ['100201', '工行'],
    ['10020101', '基本户'],
    ['2001', '借款', 'liability'],
    ['9', '别类', 'income'],
  )
  // Categories are shown by name, as their codes are internal keys.
  const show = (...expanded: string[]) =>
    listVisibleTreeRows(tree, new Set(expanded)).map(({ code, name }) => (code.startsWith('_') ? name : code))
  const ASSETS = '__category__asset'
  expect(show()).toEqual(['资产类', '负债类'])
  expect(show(ASSETS)).toEqual(['资产类', '1002', '负债类'])
  expect(show(ASSETS, '1002', '100201')).toEqual(['资产类', '1002', '100201', '10020101', '负债类'])
  // 100201 is open, but its parent is closed and hides it.
  expect(show(ASSETS, '100201')).toEqual(['资产类', '1002', '负债类'])
  expect(show('1002', '100201')).toEqual(['资产类', '负债类'])
})
