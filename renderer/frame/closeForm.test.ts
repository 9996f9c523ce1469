/*
 * Pins down the texts of the close confirmation for no edits, open edits, the discard step and a
 * running save, and how an edit's place is worded.
 */
import { expect, test } from 'vitest'
import { describeClose, describePlace } from './closeForm.ts'

const idle = {}
const saving = { saving: true }

// A running save wins over both steps and takes away `onward`, but `back` still follows the step:
// 取消关闭 or 返回.
test.each([
  { edits: [], isDiscarding: false, title: '关闭 Zelk Accounting？', back: '取消', onward: '确认关闭' },
  {
    edits: [idle, idle],
    isDiscarding: false,
    title: '还有 2 项内容未保存',
    back: '取消关闭',
    onward: '放弃修改并关闭',
  },
  { edits: [idle], isDiscarding: true, title: '确认放弃这些修改？', back: '返回', onward: '确认放弃并关闭' },
  // The edits were saved while the question stood.
  { edits: [], isDiscarding: true, title: '关闭 Zelk Accounting？', back: '取消', onward: '确认关闭' },
  { edits: [idle, saving], isDiscarding: false, title: '正在保存', back: '取消关闭', onward: undefined },
  { edits: [saving], isDiscarding: true, title: '正在保存', back: '返回', onward: undefined },
])('$title with $edits.length edits', ({ edits, isDiscarding, ...texts }) => {
  const { title, back, onward } = describeClose(edits, isDiscarding)
  expect({ title, back, onward }).toEqual(texts)
})

// The first label already contains the tab title, so only the position remains.
test('an edit names its tab once', () => {
  expect(describePlace('凭证录入 · 新增凭证', 2, '凭证录入')).toBe('第 2 个标签')
  expect(describePlace('新增科目', 3, '会计科目设置')).toBe('第 3 个标签 · 会计科目设置')
})
