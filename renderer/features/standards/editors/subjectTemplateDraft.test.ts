/*
 * Checks how template rows are built, grouped and compared, on a small chart of three subjects.
 * The rows built from that chart alone serve as the starting point that most cases vary by one
 * edit.
 */
import { expect, test } from 'vitest'
import type { StandardType } from '../../../../shared/accountingStandards.ts'
import type { TopLevelSubjectReference } from '../../../../shared/contracts/subjectTemplates.ts'
import type { TemplateRow } from '../grid/templateRows.ts'
import {
  buildInitialTemplateRows,
  createEditableRow,
  dropsBuiltInSubject,
  listChanges,
  listTargets,
  splitRows,
} from './subjectTemplateDraft.ts'

/**
 * One subject for each of three categories: equity can be a target, profit_loss needs one, and
 * asset is neither. The direction is the same throughout, so it plays no part in the results.
 */
const REFERENCES: TopLevelSubjectReference[] = [
  ['1001', '库存现金', 'asset'] as const,
  ['4103', '本年利润', 'equity'] as const,
  ['6001', '主营业务收入', 'profit_loss'] as const,
].map(([code, name, category]) => ({
  code,
  name,
  category,
  balanceDirection: -1,
  categoryLabel: '',
  isCashFlow: false,
}))

/**
 * The cases lean on a fresh row being enabled and unnamed unless the changes say otherwise.
 */
function row(code: string, changes: Partial<TemplateRow> = {}): TemplateRow {
  return { ...createEditableRow(), code, ...changes }
}

// The saved entry for 6001 replaces the chart's name and its enabled flag, and 1412, which the
// chart lacks, is sorted in between 1001 and 4103 although it was saved last.
test('the chart shows as the saved template has it, with the subjects that it adds', () => {
  const saved = [row('6001', { name: '医疗收入', enabled: false }), row('1412', { name: '药品' })]
  const rows = buildInitialTemplateRows('enterprise', saved, REFERENCES)
  expect(rows.map(({ code, name, enabled }) => [code, name, enabled])).toEqual([
    ['1001', '库存现金', true],
    ['1412', '药品', true],
    ['4103', '本年利润', true],
    ['6001', '医疗收入', false],
  ])
})

// Each reference is given a category that closes at period end, so the first row must carry the
// default target.
test.each<[StandardType, string]>([
  ['enterprise', '4103'],
  ['npo', '3101'],
])('a subject of the chart closes into the usual account: %s into %s', (standardType, target) => {
  const closed = standardType === 'npo' ? 'income' : 'profit_loss'
  const references = REFERENCES.map((reference) => ({ ...reference, category: closed }) as const)
  const [first] = buildInitialTemplateRows(standardType, [], references)
  expect(first?.carryForwardTargetCode).toBe(target)
})

/**
 * The rows come sorted by code, which is why they can be unpacked in the order 1001, 4103, 6001.
 */
const initial = buildInitialTemplateRows('enterprise', [], REFERENCES)
const [cash, profit, sales] = initial as [TemplateRow, TemplateRow, TemplateRow]

// Expected lines read kind, code, name and the changed columns joined without a separator, so
// '名称结转目标' stands for two columns and a line without columns ends in a blank. A changed code shows
// as one deletion and one creation, because rows are matched by code.
test.each<[string, TemplateRow[], string[]]>([
  ['blanks around a name', [{ ...cash, name: ' 库存现金 ' }, profit, sales], []],
  ['a row without a code', [...initial, row(' ')], []],
  ['an unnamed subject', [...initial, row(' 1412 ')], ['create 1412 未命名科目 ']],
  ['a removed subject', [cash, profit], ['delete 6001 主营业务收入 ']],
  [
    'an emptied name and another target',
    [cash, profit, { ...sales, name: '', carryForwardTargetCode: '4104' }],
    ['update 6001 主营业务收入 名称结转目标'],
  ],
  [
    'another code',
    [{ ...cash, code: '9001' }, profit, sales],
    ['delete 1001 库存现金 ', 'create 9001 库存现金 '],
  ],
])('%s', (_, rows, expected) => {
  const changes = listChanges(initial, rows)
  expect(changes.map(({ kind, code, name, fields }) => `${kind} ${code} ${name} ${fields.join('')}`)).toEqual(
    expected,
  )
})

// An extra subject such as 1412 drops nothing; leaving 6001 out or turning it off does.
test.each([
  [initial, false],
  [[...initial, row('1412')], false],
  [[cash, profit], true],
  [[cash, profit, { ...sales, enabled: false }], true],
])('a template that drops a subject of the chart is known', (rows, isDropped) => {
  expect(dropsBuiltInSubject(rows, REFERENCES)).toBe(isDropped)
})

// The blanks around 1001 are ignored, and a second row with a known code still joins the current
// ones.
test('a row stands with the new ones until it has a code of the template', () => {
  const [blank, known] = [row(''), row(' 1001 ')]
  expect(splitRows(initial, [...initial, blank, known])).toEqual({
    currentRows: [...initial, known],
    newRows: [blank],
  })
})

// 4999 has no name yet and is left out. 4103 is in both the chart and the rows but is listed once.
test('a named equity subject can be a target at once', () => {
  const own = [row('4999', { category: 'equity' }), row('4105', { name: '医疗基金', category: 'equity' })]
  expect(listTargets('enterprise', REFERENCES, [...initial, ...own])).toEqual([
    { code: '4103', name: '本年利润' },
    { code: '4105', name: '医疗基金' },
  ])
})
