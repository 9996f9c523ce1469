/*
 * Defines a book that lists balances by subject and auxiliary item, and hands it to the shared
 * BookScreen. The chosen subject range goes out with the query, the answered rows get keys, and a
 * row's menu leads on to the auxiliary detail book for that subject and item.
 */
import type { AuxiliaryBalanceRow } from '../../../shared/contracts/requests/book.ts'
import { bridge } from '../../state/requests/bridge.ts'
import { SubjectRange } from './SubjectRange.tsx'
import { BookScreen } from './screen/BookScreen.tsx'
import { type Book, type BookPageProps, type BookRow, describeRange } from './screen/book.ts'
import { balanceColumns, rowHasDetail, textColumn } from './screen/bookColumns.ts'

export function AuxiliaryBalance(props: BookPageProps) {
  // BOOK is declared further down, which works because this body runs at render time, after the
  // module has been evaluated.
  return <BookScreen {...props} book={BOOK} />
}

const DETAIL_TAB = { id: 'auxiliary-detail', title: '辅助明细账', componentType: 'AuxiliaryDetail' } as const

const BOOK: Book<AuxiliaryBalanceRow & BookRow> = {
  type: 'auxiliary_balance',
  title: '辅助余额表',
  note: '支持按日期范围、科目范围和未记账口径查询辅助余额。辅助期初当前按历史凭证滚算，不拆分科目期初数。',
  columns: [
    textColumn('subject_code', '科目编码', (row) => row.subject_code, { width: 80 }),
    textColumn('subject_name', '科目名称', (row) => row.subject_name, { width: '13%' }),
    textColumn('auxiliary_category', '辅助类别', (row) => row.auxiliary_category, { width: 80 }),
    textColumn('auxiliary_code', '辅助编码', (row) => row.auxiliary_code, { width: 80 }),
    textColumn('auxiliary_name', '辅助名称', (row) => row.auxiliary_name, { width: '17%' }),
    ...balanceColumns({ grouped: false }),
  ],
  loadsItems: true,
  fallbacks: { lists: '加载辅助项目失败', query: '加载辅助余额表失败' },
  Choices: (props) => <SubjectRange {...props} withItems />,

  async read(query, { subjectCodeStart, subjectCodeEnd }) {
    const answer = await bridge.api.book.auxiliaryBalances({ ...query, subjectCodeStart, subjectCodeEnd })
    // One subject returns with several items, so its code alone would repeat as a key; subject
    // 112202 with item 7 becomes "112202-7".
    const rows = answer.map((row) => ({ ...row, key: `${row.subject_code}-${row.auxiliary_item_id}` }))
    return { rows, heading: describeRange(query) }
  },

  rowMenu: (row, { openBook }) => [
    {
      label: '查询辅助明细账',
      disabled: !rowHasDetail(row),
      // Both presets go along: with the subject alone, the detail book would start at that
      // subject's first item.
      onSelect: () =>
        openBook(DETAIL_TAB, {
          presetSubjectCode: row.subject_code,
          presetAuxiliaryItemId: row.auxiliary_item_id,
        }),
    },
  ],
}
