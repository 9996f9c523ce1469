/*
 * Defines the book of subject balances and the ways from it into other books. read combines the
 * answered balances with a fresh subject chart into display rows, and the menu of a leaf row opens
 * the detail ledger or the auxiliary balances for its code.
 */
import { bridge } from '../../state/requests/bridge.ts'
import { SubjectRange } from './SubjectRange.tsx'
import { BookScreen } from './screen/BookScreen.tsx'
import { type Book, type BookPageProps, describeRange } from './screen/book.ts'
import { balanceColumns, textColumn } from './screen/bookColumns.ts'
import { findSubject, offersItems } from './screen/bookLists.ts'
import { buildSubjectBalanceDisplayRows, type SubjectBalanceDisplayRow } from './subjectBalanceRows.ts'

export function SubjectBalance(props: BookPageProps) {
  return <BookScreen {...props} book={BOOK} />
}

const DETAIL_TAB = { id: 'detail-ledger', title: '科目明细账', componentType: 'DetailLedger' } as const
const AUXILIARY_TAB = {
  id: 'auxiliary-balance',
  title: '辅助余额表',
  componentType: 'AuxiliaryBalance',
} as const

const BOOK: Book<SubjectBalanceDisplayRow> = {
  type: 'subject_balance',
  title: '科目余额表',
  note: '支持区间查询、未记账凭证和零余额科目显示开关。右键科目行可展开账簿导航菜单。',
  fullScreenPrinting: {
    hint: '全屏查看用于大表预览；如需继续打印，不必先退出到原页面，现在可在全屏查看弹层内直接进入打印预览。',
    description: '科目余额表全屏查看弹层，可直接继续进入打印预览或关闭返回原页面。',
  },
  columns: [
    textColumn('subject_code', '科目编码', (row) => row.subject_code, { width: 96 }),
    textColumn('subject_name', '科目名称', (row) => row.subject_name, {
      width: '24%',
      // The level sets the indent of the name: level 1 has none, level 3 is moved in by 2 × 18 =
      // 36 pixels.
      level: (row) => row.level,
    }),
    ...balanceColumns({ grouped: true }),
  ],
  loadsItems: true,
  hasBalanceFilters: true,
  fallbacks: { lists: '加载科目失败', query: '加载科目余额表失败' },
  Choices: SubjectRange,

  async read(query, filters, ledger) {
    // The sums need the chart as it is now: subjects may have been added since the screen loaded its lists.
    const [answer, chart] = await Promise.all([
      bridge.api.book.subjectBalances({ ...query, includeZeroBalance: filters.includeZeroBalance }),
      bridge.api.subject.list(ledger.id),
    ])
    // The subject range is not named in the request above; it is passed to the row builder here,
    // beside the chart and the ledger's standard.
    const rows = buildSubjectBalanceDisplayRows(answer, {
      chart,
      standard: ledger.standard_type,
      range: filters,
    })
    return { rows, heading: describeRange(query) }
  },

  rowMenu({ subject_code: code, is_leaf }, { openBook }, lists) {
    // Rows that are not leaves, such as parent subjects, get an empty menu.
    if (!is_leaf) return []
    return [
      { label: '查询明细账', onSelect: () => openBook(DETAIL_TAB, { presetSubjectCode: code }) },
      { label: '查询总账', disabled: true, onSelect: () => {} },
      {
        label: '查询辅助账',
        disabled: !offersItems(findSubject(lists, code), lists.items),
        // The same code at both ends narrows the range to this one subject. The entry is disabled
        // where the subject offers no items, since the other book's range lists leave such
        // subjects out.
        onSelect: () => openBook(AUXILIARY_TAB, { presetSubjectCodeStart: code, presetSubjectCodeEnd: code }),
      },
    ]
  },
}
