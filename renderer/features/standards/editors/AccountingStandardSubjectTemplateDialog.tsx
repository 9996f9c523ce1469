/*
 * Shows the dialog in which an admin edits the top-level subject template of one accounting
 * standard. The stored template and the standard's own subjects are built into a draft that holds
 * the rows as read and the rows as edited. Comparing the two gives the change list, the grouping
 * of the grid and the notice about unsaved work. Nothing is stored from here: saving and importing
 * hand the edited rows to the page through callbacks. When the page passes a new template or new
 * reference subjects, the draft is built again from them.
 */
import { useMemo } from 'react'
import type { StandardType } from '../../../../shared/accountingStandards.ts'
import type {
  CustomTopLevelSubjectTemplate,
  SubjectTemplateEntry,
  TopLevelSubjectReference,
} from '../../../../shared/contracts/subjectTemplates.ts'
import { compareByCode } from '../../../../shared/subjects/subjectTemplateRules.ts'
import { useUnsaved } from '../../../state/workspace/editNotices.ts'
import { formatTime, type Message } from '../../../ui/index.ts'
import { TemplateGrid } from '../grid/TemplateGrid.tsx'
import { toEntries } from '../grid/templateRows.ts'
import { useRowEditing } from '../grid/useRowEditing.ts'
import { ChangeList } from './ChangeList.tsx'
import { EditorDialog } from './EditorDialog.tsx'
import {
  buildInitialTemplateRows,
  type CodedSubject,
  createEditableRow,
  listChanges,
  listTargets,
  splitRows,
} from './subjectTemplateDraft.ts'
import { useDraft } from './useDraft.ts'
import type { EditorAction } from './useEditor.ts'

export interface SubjectTemplateDialogProps {
  open: boolean
  /**
   * With null the dialog works as for 'enterprise'.
   */
  standardType: StandardType | null
  /** The name of the standard ends in a blank. */
  standardLabel: string
  /**
   * With null the rows come from the reference subjects alone.
   */
  template: CustomTopLevelSubjectTemplate | null
  referenceSubjects: readonly TopLevelSubjectReference[]
  isReady: boolean
  isAdmin: boolean
  busyAction: EditorAction | null
  message: Message | null
  onOpenChange: (isOpen: boolean) => void
  onDownloadTemplate: () => void
  /**
   * Receives the rows as they stand in the grid, unsaved edits included, not the rows of an import
   * file.
   */
  onImportTemplate: (entries: SubjectTemplateEntry[]) => void
  onClearTemplate: () => void
  onSaveTemplate: (entries: SubjectTemplateEntry[]) => void
}

/**
 * Shown as hints beside the template facts. The text of a line is also its React key, so two lines
 * must not be equal.
 */
const RECOMMENDED_COLUMNS = [
  '新增科目后按科目代码自动排序，不再维护单独排序号。',
  '科目类别使用中文下拉项，导入和保存时自动映射到系统内部分类码。',
  '结转目标使用下拉框选择，企业损益类、民非收入/费用类必须选定。',
  '模板下载、批量导入、手动保存、清空模板仅 admin 可执行。',
]

/** The subjects that every new ledger of a standard receives, with what a save would change. */
export function AccountingStandardSubjectTemplateDialog({
  open,
  standardType: givenStandardType,
  standardLabel,
  template,
  referenceSubjects,
  isReady,
  isAdmin,
  busyAction,
  message,
  onOpenChange,
  onDownloadTemplate,
  onImportTemplate,
  onClearTemplate,
  onSaveTemplate,
}: SubjectTemplateDialogProps) {
  // The hooks below run on each render, even before a standard is chosen, and need a valid type.
  const standardType = givenStandardType ?? 'enterprise'
  // The sources are compared by identity. A template or reference list that is a new object, even
  // with equal content, discards the unsaved rows, so the page must pass the same objects between
  // loads.
  const [{ initialRows, rows }, setDraft] = useDraft([standardType, template, referenceSubjects], () => {
    const initialRows = buildInitialTemplateRows(standardType, template?.entries ?? [], referenceSubjects)
    // Both start as the same array, so a fresh draft has no changes. Edits must replace rows and
    // leave initialRows alone, or there is nothing left to compare with.
    return { initialRows, rows: initialRows }
  })
  const { grid, changeRow, removeRow, addRow } = useRowEditing(setDraft, createEditableRow, standardType)

  // A sorted copy for display and comparison; the draft itself keeps its own order.
  const orderedRows = useMemo(() => rows.toSorted(compareByCode), [rows])
  const changes = useMemo(() => listChanges(initialRows, orderedRows), [initialRows, orderedRows])
  // The group of new subjects appears once it has a row, while the current group stays even when
  // empty. A row changes group as soon as its typed code matches one of the initial codes.
  const groups = useMemo(() => {
    const { currentRows, newRows } = splitRows(initialRows, orderedRows)
    const current = { ...CURRENT_GROUP, rows: currentRows }
    return newRows.length > 0 ? [{ title: '待新增科目', rows: newRows }, current] : [current]
  }, [initialRows, orderedRows])
  // As text the choices stay the same while other rows are typed, and their lists need not be drawn again.
  const targetsText = JSON.stringify(listTargets(standardType, referenceSubjects, orderedRows))
  // Parsing again only when the text differs keeps the same array between renders.
  const targets = useMemo<CodedSubject[]>(() => JSON.parse(targetsText), [targetsText])

  // Rows without a code are missing from the changes, so the count is compared too: with 3 initial
  // rows and one blank row added, changes is empty but 4 differs from 3, and the draft is dirty. A
  // closed dialog reports nothing.
  const isDirty = open && (changes.length > 0 || rows.length !== initialRows.length)
  // A running download does not count as saving.
  const isSaving = busyAction !== null && busyAction !== 'download'
  useUnsaved(`会计准则 · ${standardLabel}一级科目模板`, isDirty, isSaving)

  // Import and save both take the rows in draft order, not in the sorted order of the grid.
  return (
    <EditorDialog
      open={open}
      title={`${standardLabel}自定义一级科目模板`}
      note="模板仅影响新建账套或无业务数据账套的准则重建，不会直接覆盖已有业务账套。"
      isReady={isReady}
      isAdmin={isAdmin}
      busyAction={busyAction}
      message={message}
      saveText="保存维护"
      canClear={Boolean(template?.entryCount)}
      onOpenChange={onOpenChange}
      onDownload={onDownloadTemplate}
      onImport={() => onImportTemplate(toEntries(rows))}
      onAddRow={addRow}
      onSave={() => onSaveTemplate(toEntries(rows))}
      onClear={onClearTemplate}
    >
      <div className="flex h-[120px] shrink-0 gap-3">
        <TemplateFacts template={template} isAdmin={isAdmin} />
        <ChangeList changes={changes} />
      </div>
      <TemplateGrid
        ref={grid}
        groups={groups}
        standardType={standardType}
        targets={targets}
        isAdmin={isAdmin}
        isLocked={!isAdmin || !isReady || busyAction !== null}
        onChange={changeRow}
        onRemove={removeRow}
      />
    </EditorDialog>
  )
}

/**
 * Read during rendering, when the module has already run, so it can stand below the component that
 * uses it.
 */
const CURRENT_GROUP = {
  title: '当前模板科目',
  note: '当前模板下已经存在的一级科目会列示在这里，可直接手动进行修改维护。',
  empty: '当前模板还没有已保存科目，可先新增科目并保存，或执行批量导入。',
}

/**
 * These facts describe the stored template; rows added or removed in the draft don't alter the
 * count until the template is read again.
 */
function TemplateFacts({ template, isAdmin }: Pick<SubjectTemplateDialogProps, 'template' | 'isAdmin'>) {
  return (
    <section className="flex shrink-0 gap-4 rounded-panel border border-line bg-ground px-3 py-2.5">
      <div>
        <p>模板名称：{template?.templateName ?? '-'}</p>
        <p>最近导入：{template?.updatedAt ? formatTime(template.updatedAt) : '尚未导入'}</p>
        <p>当前条目数：{template?.entryCount ?? 0}</p>
        {!isAdmin && (
          <p className="w-0 min-w-full text-note text-waiting">模板一级科目维护仅允许 admin 账号执行。</p>
        )}
      </div>
      <div className="text-note text-muted">
        <h3 className="font-semibold">维护要点</h3>
        {RECOMMENDED_COLUMNS.map((line) => (
          <p key={line}>{line}</p>
        ))}
      </div>
    </section>
  )
}
