/*
 * Runs small vouchers, written as short texts, through the mapping and compares the item of every
 * entry and the error messages. Each case gives the entries, the expected items in the same order
 * and, where there are any, the errors.
 */
import { expect, test } from 'vitest'
import { applyCashFlowMappings, type CashFlowMappingRule } from './cashFlowMapping.ts'

/**
 * 1122 and 2203 share item 1, so both together stay unambiguous, while 2221 leads to another item
 * for each direction. The last rule pairs two cash subjects and must never take effect.
 */
const RULES: CashFlowMappingRule[] = [
  rule('1002', '1122', 'inflow', 1),
  rule('1002', '2203', 'inflow', 1),
  rule('1002', '2221', 'inflow', 2),
  rule('1002', '2221', 'outflow', 6),
  rule('1001', '1122', 'inflow', 3),
  rule('1002', '1001', 'inflow', 9),
]

function rule(
  subjectCode: string,
  counterpartSubjectCode: string,
  entryDirection: 'inflow' | 'outflow',
  cashFlowItemId: number,
): CashFlowMappingRule {
  return { subjectCode, counterpartSubjectCode, entryDirection, cashFlowItemId }
}

/** "借 1002 #5": a debit of subject 1002 for which the user chose item 5. */
function entry(text: string) {
  // Without a third part the item is null. Codes that begin with 100 count as cash, so 1001 and
  // 1002 do and 1122 does not.
  const [side, subjectCode = '', item] = text.split(' ')
  return {
    subjectCode,
    debitCents: side === '借' ? 100 : 0,
    creditCents: side === '贷' ? 100 : 0,
    cashFlowItemId: item ? Number(item.slice(1)) : null,
    isCashFlow: subjectCode.startsWith('100'),
  }
}

const UNMATCHED = '未命中现金流量匹配规则，请手工指定'
const AMBIGUOUS = '命中多个现金流量项目，请手工指定'
const TRANSFER = '为内部现金互转，不应指定现金流量项目'
const ALONE = '缺少对方科目，无法匹配现金流量项目'

// The counterparts 1122 and 6001 appear in both orders because a missing rule must be noticed
// whether it comes first or later. 112201 finds nothing: rules match whole codes, not prefixes.
test.each<[entries: string[], items: (number | null)[], errors?: string[]]>([
  [
    ['借 1002', '贷 1122'],
    [1, null],
  ],
  [
    ['借 2221', '贷 1002'],
    [null, 6],
  ],
  [
    ['借 1122', '贷 2221 #5'],
    [null, 5],
  ],
  [
    ['借 1002', '贷 1122', '贷 2203', '贷 1122'],
    [1, null, null, null],
  ],
  [['借 1002', '贷 1122', '贷 2221'], [null, null, null], [`第1行${AMBIGUOUS}`]],
  [
    ['借 1002 #7', '贷 1122', '贷 2221'],
    [7, null, null],
  ],
  [
    ['借 1002 #7', '贷 6001'],
    [7, null],
  ],
  [['借 1002', '贷 6001'], [null, null], [`第1行${UNMATCHED}`]],
  [['借 1002', '贷 1122', '贷 6001'], [null, null, null], [`第1行${UNMATCHED}`]],
  [['借 1002', '贷 6001', '贷 1122'], [null, null, null], [`第1行${UNMATCHED}`]],
  [['借 1002', '贷 112201'], [null, null], [`第1行${UNMATCHED}`]],
  [
    ['借 1002', '贷 1001'],
    [null, null],
  ],
  [
    ['借 1002 #7', '贷 1001 #8'],
    [null, null],
    [`第1行${TRANSFER}`, `第2行${TRANSFER}`],
  ],
  [
    ['借 1002', '贷 1001', '贷 1122'],
    [1, null, null],
  ],
  [
    ['借 1122', '借 1002', '借 1001', '贷 1122'],
    [null, 1, 3, null],
  ],
  [
    ['借 1122', '借 1002', '借 1001 #7'],
    [null, null, 7],
    [`第2行${ALONE}`, `第3行${ALONE}`],
  ],
])('%j have the cash-flow items %j', (texts, items, errors = []) => {
  const entries = texts.map(entry)
  expect(applyCashFlowMappings(entries, RULES)).toEqual({
    entries: entries.map((given, index) => ({ ...given, cashFlowItemId: items[index] })),
    errors,
  })
  // Built anew from the texts, the entries must still be equal: the mapping returns copies and
  // leaves its input alone.
  expect(entries).toEqual(texts.map(entry))
})
