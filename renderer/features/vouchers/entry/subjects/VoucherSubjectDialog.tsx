/*
 * Lets the user give one voucher row its subject, by opening nodes of a tree or by searching. What
 * is typed, what is open and which rows show all come in as props, and typing, toggling and
 * choosing go back through the controller's callbacks. A keyword that is more than blanks puts the
 * flat search results in the tree's place. Both lists report a choice through the same wrapped
 * function, and the tree draws its lines through a virtualizer that depends on the scrolling frame
 * and on a fixed line height.
 */
import { useVirtualizer } from '@tanstack/react-virtual'
import { ChevronDown, ChevronRight } from 'lucide-react'
import { useRef, useState } from 'react'
import type { SubjectRow } from '../../../../../shared/contracts/requests/subject.ts'
import type { SubjectTreeRow } from '../../../../state/subjects/subjectTreeRows.ts'
import {
  Button,
  classes,
  DialogPanel,
  dropSecondClick,
  EmptyState,
  Root,
  TextInput,
} from '../../../../ui/index.ts'
import type { VoucherEntryController } from '../useVoucherEntryController.ts'
import { SubjectIndent } from './SubjectIndent.tsx'

/**
 * Picked from the controller's type, so that a member renamed there stops compiling here. The
 * whole set is spread on to both lists, which take what they need.
 */
type DialogProps = Pick<
  VoucherEntryController,
  | 'closeManualSubjectDialog'
  | 'findEditorField'
  | 'manualSearchResults'
  | 'manualSubjectRowId'
  | 'manualSubjectSearchKeyword'
  | 'manualTreeExpandedCodes'
  | 'manualTreeHasChildren'
  | 'manualVisibleTreeRows'
  | 'selectSubjectFromDialog'
  | 'setManualSubjectSearchKeyword'
  | 'subjectPathByCode'
  | 'toggleManualTreeNode'
>

/**
 * Shared by the heading, the results and the tree lines, which keeps their three columns in step:
 * change the widths here alone.
 */
const LINE = 'grid w-full grid-cols-[140px_minmax(0,1fr)_88px] items-center px-3 text-left'
/**
 * In pixels, and equal to the h-8 of a tree line at a root size of 16px. No line is ever measured,
 * so if the two differ, the lines drift away from the scroll position.
 */
const LINE_HEIGHT = 32

/** The ledger's subjects as a tree, and a search among them, to give one row of the voucher its subject. */
export function VoucherSubjectDialog(props: DialogProps) {
  const search = useRef<HTMLInputElement>(null)
  // State instead of a ref: setting it renders again, and that render hands the tree its scrolling
  // element. On the first render it is still null.
  const [frame, setFrame] = useState<HTMLElement | null>(null)
  const close = props.closeManualSubjectDialog
  // Stands in for the controller's function in both lists. It must be passed after the spread of
  // the props, since the later prop wins.
  function choose(subject: SubjectRow) {
    dropSecondClick()
    props.selectSubjectFromDialog(subject)
  }
  // The row id alone decides whether the dialog is open, so a change to open is ignored and a
  // change to closed goes to the controller.
  return (
    <Root open={props.manualSubjectRowId !== null} onOpenChange={(isOpen) => isOpen || close()}>
      <DialogPanel
        title="手动选择会计科目"
        description="仅允许选择末级科目。科目树默认收起，可按层级展开后选择。"
        actions={<Button onClick={close}>关闭</Button>}
        initialFocus={search}
        finalFocus={props.findEditorField}
        className="h-[85vh]! w-[820px]!"
      >
        <TextInput
          ref={search}
          placeholder="搜索科目代码或名称，仅显示末级科目结果"
          value={props.manualSubjectSearchKeyword}
          onValueChange={props.setManualSubjectSearchKeyword}
          className="shrink-0"
        />
        <div ref={setFrame} className="min-h-0 flex-1 overflow-y-auto rounded-panel border border-edge">
          <div
            className={classes(
              LINE,
              'sticky top-0 h-8 border-b border-edge bg-ground font-semibold text-muted',
            )}
          >
            <span>科目编码</span>
            <span>科目名称</span>
            <span className="text-right">类型</span>
          </div>
          {props.manualSubjectSearchKeyword.trim() ? (
            <SearchResults {...props} selectSubjectFromDialog={choose} />
          ) : (
            <SubjectTree {...props} selectSubjectFromDialog={choose} frame={frame} />
          )}
        </div>
      </DialogPanel>
    </Root>
  )
}

/**
 * Nothing here checks for leaves: every line can be clicked and is labelled as one, so the list
 * handed in must hold no others.
 */
function SearchResults({ manualSearchResults, subjectPathByCode, selectSubjectFromDialog }: DialogProps) {
  if (manualSearchResults.length === 0) return <EmptyState>未找到匹配的末级科目</EmptyState>
  // The path below the name tells subjects of the same name apart, and the title gives it in full
  // where it is cut off.
  return manualSearchResults.map((subject) => (
    <button
      key={subject.id}
      type="button"
      title={subjectPathByCode.get(subject.code)}
      onClick={() => selectSubjectFromDialog(subject)}
      className={classes(
        LINE,
        'border-b border-line py-1.5 outline-none hover:bg-hover focus-visible:bg-picked',
      )}
    >
      <span>{subject.code}</span>
      <span className="min-w-0">
        <span className="block truncate">{subject.name}</span>
        <span className="block truncate text-note text-muted">{subjectPathByCode.get(subject.code)}</span>
      </span>
      <span className="text-right text-muted">末级</span>
    </button>
  ))
}

/** Draws only the lines in sight: a chart may name every customer. */
function SubjectTree({ frame, ...props }: DialogProps & { frame: HTMLElement | null }) {
  const { manualVisibleTreeRows: rows, manualTreeExpandedCodes, manualTreeHasChildren } = props
  // Called before the return for an empty tree, because React needs the same hooks in the same
  // order at every render.
  const virtualizer = useVirtualizer({
    count: rows.length,
    getScrollElement: () => frame,
    estimateSize: () => LINE_HEIGHT,
    overscan: 12,
  })
  const inSight = virtualizer.getVirtualItems()
  if (rows.length === 0) return <EmptyState>当前账套暂无可选科目</EmptyState>
  return (
    <div style={{ height: virtualizer.getTotalSize(), paddingTop: inSight[0]?.start }}>
      {inSight.map(({ index }) => {
        // The index is in range, as the count was taken from these same rows.
        const row = rows[index]!
        return (
          <TreeLine
            key={row.code}
            row={row}
            isExpanded={manualTreeExpandedCodes.has(row.code)}
            hasChildren={manualTreeHasChildren.has(row.code)}
            onToggle={props.toggleManualTreeNode}
            onChoose={props.selectSubjectFromDialog}
          />
        )
      })}
    </div>
  )
}

interface TreeLineProps {
  row: SubjectTreeRow
  isExpanded: boolean
  hasChildren: boolean
  /**
   * Takes the code of a category as well as that of a subject.
   */
  onToggle: (code: string) => void
  onChoose: (subject: SubjectRow) => void
}

/**
 * The name button chooses a leaf and toggles anything else. A category's code stays hidden because
 * it is an internal key, and the blank square in place of a chevron keeps names of one level
 * aligned.
 */
function TreeLine({ row, isExpanded, hasChildren, onToggle, onChoose }: TreeLineProps) {
  const Chevron = isExpanded ? ChevronDown : ChevronRight
  // A category is no leaf even when nothing stands below it. The click handler relies on this when
  // it reads the row's subject without a check.
  const isLeaf = row.kind === 'subject' && !hasChildren
  return (
    <div className={classes(LINE, 'h-8 border-b border-line hover:bg-hover')}>
      <span className="flex">
        <SubjectIndent level={row.logicalLevel} />
        {row.kind === 'subject' && row.code}
      </span>
      <span className="flex min-w-0 items-center gap-1">
        <SubjectIndent level={row.logicalLevel} />
        {hasChildren ? (
          <button
            type="button"
            aria-label={isExpanded ? '折叠' : '展开'}
            onClick={() => onToggle(row.code)}
            className="flex size-6 shrink-0 items-center justify-center rounded-control border border-transparent text-muted hover:text-ink focus-ring"
          >
            <Chevron size={14} aria-hidden />
          </button>
        ) : (
          <span className="size-6 shrink-0" />
        )}
        <button
          type="button"
          onClick={() => (isLeaf ? onChoose(row.row!) : onToggle(row.code))}
          className={classes(
            'h-6 min-w-0 flex-1 truncate rounded-control border border-transparent px-1 text-left focus-ring',
            row.kind === 'category' && 'font-semibold',
            row.kind === 'subject' && hasChildren && 'text-muted',
          )}
        >
          {row.name}
        </button>
      </span>
      <span className="text-right text-muted">{row.kind === 'subject' && (isLeaf ? '末级' : '上级')}</span>
    </div>
  )
}
