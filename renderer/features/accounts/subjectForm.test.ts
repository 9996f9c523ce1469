/*
 * Checks the pure functions behind the subject dialog: opening a form from a parent or an existing
 * row, ticking boxes, finding what blocks saving, and building the payload. The form functions
 * return new forms, so the tests chain calls and compare the outcome with the form as first
 * opened. The rows are partial objects cast to SubjectRow and carry few fields. The last two tests
 * turn to display texts, namely the auxiliary chips and the options for a parent.
 */
import { expect, test } from 'vitest'
import type { SubjectRow } from '../../../shared/contracts/requests/subject.ts'
import {
  createSubjectForm,
  editSubjectForm,
  findFormFault,
  isSameSubjectForm,
  type SubjectForm,
  toCreation,
  toggleAuxiliaryCategory,
  toggleCustomAuxiliaryItem,
  toUpdate,
} from './subjectForm.ts'
import { getAuxiliaryDisplayItems, listParentOptions } from './subjectTexts.ts'

/**
 * Its is_cash_flow of 1 makes every payload built with this row as parent a cash flow one; PLAIN,
 * with 0, leaves the form's own tick to decide.
 */
const CASH = { code: '1002', name: '银行存款', category: 'asset', is_cash_flow: 1 } as SubjectRow
const PLAIN = { code: '1122', name: '应收账款', category: 'asset', is_cash_flow: 0 } as SubjectRow
/**
 * Passes findFormFault as it stands, so each case in the table below changes just what it is
 * about.
 */
const FORM: SubjectForm = { ...createSubjectForm(PLAIN), code: '112201', name: '甲公司' }
/**
 * Has no tick of its own but names a cash subject as parent, so a true flag in its update can only
 * come from the parent.
 */
const CAR = {
  code: '660201',
  name: '车辆费',
  parent_code: '1002',
  is_cash_flow: 0,
  auxiliary_categories: ['custom', 'customer'],
  auxiliary_custom_items: [
    { id: 7, name: '浙A1' },
    { id: 8, name: '浙A2' },
  ],
} as SubjectRow

test('a tick that a parent forced goes with that parent, and one that the user set stays', () => {
  const proposed = createSubjectForm(CASH)
  expect(toCreation(proposed, 1, CASH).isCashFlow).toBe(true)
  // The flag follows the parent row that is passed in, not parentCode: false in the form and 0 in
  // PLAIN give false. The form itself never stored the forced tick.
  expect(toCreation({ ...proposed, parentCode: '1122' }, 1, PLAIN).isCashFlow).toBe(false)
  expect(toCreation({ ...FORM, isCashFlow: true }, 1, PLAIN).isCashFlow).toBe(true)
  expect(toUpdate(editSubjectForm(CAR), CAR, CASH).isCashFlow).toBe(true)
})

test('ticking and unticking leaves no change, except that the custom items are forgotten', () => {
  const opened = editSubjectForm(CAR)
  // Unticking 7 turns [7, 8] into [8], and ticking it again appends it: [8, 7]. The comparison
  // sorts the ids first, so the forms still count as the same.
  const reordered = toggleCustomAuxiliaryItem(toggleCustomAuxiliaryItem(opened, 7), 7)
  expect(reordered.customAuxiliaryItemIds).toEqual([8, 7])
  expect(isSameSubjectForm(reordered, opened)).toBe(true)
  // Dropping the category empties the ids, and adding it back does not restore them. The ids []
  // against [7, 8] make the forms differ.
  const again = toggleAuxiliaryCategory(toggleAuxiliaryCategory(opened, 'custom'), 'custom')
  expect(again.customAuxiliaryItemIds).toEqual([])
  expect(isSameSubjectForm(again, opened)).toBe(false)
})

const CUSTOM = { auxiliaryCategories: ['custom'] } satisfies Partial<SubjectForm>
const OWN = { is_system: 0 } as SubjectRow
const SYSTEM = { is_system: 1 } as SubjectRow

// The order of checks matters: with the custom category ticked, its faults are reported before an
// empty code. An undefined edited row means creation, which needs parent, code and name; an edit
// needs only the name, and a system subject not even that.
test.each<[change: Partial<SubjectForm>, edited: SubjectRow | undefined, hasItems: boolean, string | null]>([
  [{}, undefined, false, null],
  [{ ...CUSTOM, code: '' }, undefined, false, '自定义辅助项下暂无明细，请先维护'],
  [{ ...CUSTOM, code: '' }, undefined, true, '自定义辅助项至少选择一个明细'],
  [{ ...CUSTOM, customAuxiliaryItemIds: [7] }, undefined, true, null],
  [{ parentCode: ' ', code: '' }, undefined, true, '请选择上级科目'],
  [{ code: ' ' }, undefined, true, '请完整填写科目编码和科目名称'],
  [{ name: ' ' }, undefined, true, '请完整填写科目编码和科目名称'],
  [{ name: ' ' }, OWN, true, '科目名称不能为空'],
  [{ name: ' ', parentCode: '' }, SYSTEM, true, null],
])('%j can be saved or not', (change, edited, hasItems, fault) => {
  expect(findFormFault({ ...FORM, ...change }, edited, hasItems)).toBe(fault)
})

test('custom items stand for their category', () => {
  const labels = (subject: SubjectRow) => getAuxiliaryDisplayItems(subject).map(({ label }) => label)
  expect(labels(CAR)).toEqual(['浙A1', '浙A2', '客户'])
  // Without items the category keeps one chip with its own label instead of vanishing.
  expect(labels({ ...CAR, auxiliary_custom_items: [] })).toEqual(['自定义', '客户'])
})

test('parents are offered below the categories that have subjects', () => {
  const options = listParentOptions([CASH, PLAIN], 'enterprise')
  // The first option has the empty value, which findFormFault refuses as a missing parent when
  // creating. Liabilities get no heading, since no subject here belongs to them.
  expect(options.map(({ label }) => label)).toEqual([
    '请选择上级科目',
    '资产类',
    '1002 银行存款',
    '1122 应收账款',
  ])
})
