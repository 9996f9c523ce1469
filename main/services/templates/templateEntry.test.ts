/*
 * Pins down how loose input becomes a template entry. One test compares a complete entry, one
 * table checks single conversions, and another checks the exact message of each refusal. The cases
 * start from three valid field sets and override what they are about.
 */
import { expect, test } from 'vitest'
import type { StandardType } from '../../../shared/accountingStandards.ts'
import { normalizeTemplateEntry } from './templateEntry.ts'

/**
 * An asset needs no closing target, while the expense and the income below do; used bare, those
 * two are refused.
 */
const subject = { code: '1991', name: '医疗设备', category: '资产类', balanceDirection: '借' }
const expense = { code: '6991', name: '项目成本', category: '损益类', balanceDirection: '借' }
const income = { code: '4911', name: '筹款收入', category: 'income', balanceDirection: '贷' }

test('a row of texts becomes an entry', () => {
  // A row as a workbook gives it, all texts. The code is padded with an ideographic space, which
  // trim removes too, and index 4 must yield sort order 5.
  const row = {
    ...expense,
    code: '\u30006991 ',
    isCashFlow: '',
    enabled: '是',
    carryForwardTargetCode: '4103 本年利润',
    note: ' ',
  }
  expect(normalizeTemplateEntry('enterprise', row, 4)).toEqual({
    code: '6991',
    name: '项目成本',
    category: 'profit_loss',
    balanceDirection: 1,
    isCashFlow: false,
    enabled: true,
    sortOrder: 5,
    carryForwardTargetCode: '4103',
    note: null,
  })
})

// Only the listed fields are compared. A target given for an asset is dropped, and 9999 passes
// although no such target is offered.
test.each<[StandardType, object, object]>([
  ['enterprise', { ...subject, code: 1991, balanceDirection: -1 }, { code: '1991', balanceDirection: -1 }],
  ['enterprise', { ...subject, isCashFlow: true, enabled: 'false' }, { isCashFlow: true, enabled: false }],
  ['enterprise', { ...subject, carryForwardTargetCode: '4103' }, { carryForwardTargetCode: null }],
  ['enterprise', { ...expense, carryForwardTargetCode: '本年利润' }, { carryForwardTargetCode: '4103' }],
  ['enterprise', { ...expense, carryForwardTargetCode: '4103 随便' }, { carryForwardTargetCode: '4103' }],
  ['enterprise', { ...expense, carryForwardTargetCode: 9999 }, { carryForwardTargetCode: '9999' }],
  ['npo', { ...income, carryForwardTargetCode: '限定性净资产' }, { carryForwardTargetCode: '3102' }],
])('%s entry %o is read as %o', (standardType, entry, expected) => {
  expect(normalizeTemplateEntry(standardType, entry, 0)).toMatchObject(expected)
})

// The npo case with both a wrong category and a blank name shows that the category is checked
// first. In the last two cases the four digits are not followed by a blank or the end, so no code
// is taken from them.
test.each<[StandardType, unknown, string]>([
  ['enterprise', null, '科目编码不能为空'],
  ['enterprise', { ...subject, code: '19911' }, '一级科目编码必须为 4 位数字'],
  ['enterprise', { ...subject, category: '' }, '科目类别不能为空'],
  ['npo', { ...subject, category: 'equity', name: '' }, '科目类别 equity 不适用于当前账套类型'],
  ['enterprise', { ...subject, name: ' ' }, '科目名称不能为空'],
  ['enterprise', { ...subject, balanceDirection: '' }, '余额方向仅支持“借”或“贷”'],
  ['enterprise', { ...subject, isCashFlow: '对' }, '是否现金科目仅支持“是”或“否”'],
  ['enterprise', { ...subject, enabled: 2 }, '是否启用仅支持“是”或“否”'],
  ['enterprise', { ...subject, sortOrder: '2.5' }, '排序号必须为正整数'],
  ['enterprise', expense, '损益类科目必须指定期末结转目标科目'],
  ['npo', income, '民非收入或费用类科目必须指定期末结转目标科目'],
  [
    'enterprise',
    { ...expense, carryForwardTargetCode: '4103本年利润' },
    '期末结转目标科目必须为 4 位数字编码',
  ],
  ['enterprise', { ...expense, carryForwardTargetCode: '41031' }, '期末结转目标科目必须为 4 位数字编码'],
])('%s entry %o is refused: %s', (standardType, entry, message) => {
  // An Error object makes the whole message count; a plain string would accept any message
  // containing it.
  expect(() => normalizeTemplateEntry(standardType, entry, 0)).toThrow(new Error(message))
})
