/*
 * Edits one independent template, stored or new, as a local draft of name, description and rows.
 * The draft starts from the stored template, and `useRowEditing` and the two text fields change it
 * through `setDraft`. Nothing is written here: saving and importing hand the content built from
 * the draft to the owner, whose answer comes back through the properties. `EditorDialog` supplies
 * the commands, and `TemplateGrid` shows the rows.
 */
import { useMemo, useRef } from 'react'
import type { StandardType } from '../../../../shared/accountingStandards.ts'
import type {
  IndependentCustomSubjectTemplate,
  TopLevelSubjectReference,
} from '../../../../shared/contracts/subjectTemplates.ts'
import { compareByCode, listCarryForwardTargets } from '../../../../shared/subjects/subjectTemplateRules.ts'
import { useUnsaved } from '../../../state/workspace/editNotices.ts'
import { Field, formatTime, type Message, TextArea, TextInput, useLate } from '../../../ui/index.ts'
import { TemplateGrid } from '../grid/TemplateGrid.tsx'
import { useRowEditing } from '../grid/useRowEditing.ts'
import {
  buildPayload,
  type CustomTemplateContent,
  createEditableRow,
  isDraftChanged,
  openDraft,
} from './customTemplateDraft.ts'
import { EditorDialog } from './EditorDialog.tsx'
import { useDraft } from './useDraft.ts'
import type { EditorAction } from './useEditor.ts'

export interface CustomTemplateDialogProps {
  open: boolean
  /** The stored one; a new template has none. */
  template: IndependentCustomSubjectTemplate | undefined
  /**
   * Counts only for a new template; a stored one keeps its own base.
   */
  defaultBaseStandardType: StandardType
  referenceSubjects: readonly TopLevelSubjectReference[]
  isReady: boolean
  isAdmin: boolean
  busyAction: EditorAction | null
  message: Message | null
  onOpenChange: (isOpen: boolean) => void
  onDownloadTemplate: () => void
  /**
   * Receives the draft as it stands on screen, just as saving does, so the owner also knows the
   * unsaved edits when it imports.
   */
  onImportTemplate: (content: CustomTemplateContent) => void
  onClearTemplate: () => void
  onDeleteTemplate: () => void
  onSaveTemplate: (content: CustomTemplateContent) => void
}

/** A list of subjects with a name of its own, apart from every standard and ledger. */
export function AccountingStandardCustomTemplateDialog({
  open,
  template,
  defaultBaseStandardType,
  referenceSubjects,
  isReady,
  isAdmin,
  busyAction,
  message,
  onOpenChange,
  onDownloadTemplate,
  onImportTemplate,
  onClearTemplate,
  onDeleteTemplate,
  onSaveTemplate,
}: CustomTemplateDialogProps) {
  // Decides the rules for rows, the carry-forward targets and the payload, so all three must use
  // this one value.
  const baseStandardType = template?.baseStandardType ?? defaultBaseStandardType
  const nameField = useRef<HTMLInputElement>(null)
  // The opened content is kept beside the draft as `loaded`, the mark against which changes are
  // measured. Updates must spread the last state, as the fields do, or that mark is lost.
  const [{ loaded, ...draft }, setDraft] = useDraft([template, baseStandardType], () => {
    const loaded = openDraft(template)
    return { ...loaded, loaded }
  })
  const { name, description, rows } = draft
  const { grid, changeRow, removeRow, addRow } = useRowEditing(setDraft, createEditableRow, baseStandardType)

  // `toSorted` makes a copy: the grid shows the rows by code, while the draft keeps its own order.
  const groups = useMemo(() => [{ ...OWN_GROUP, rows: rows.toSorted(compareByCode) }], [rows])
  const targets = useMemo(
    () => listCarryForwardTargets(baseStandardType, referenceSubjects),
    [baseStandardType, referenceSubjects],
  )
  // Wider than its name: importing, clearing and deleting count too. Only a download leaves the
  // stored template as it is.
  const isSaving = busyAction !== null && busyAction !== 'download'
  // A closed dialog stays mounted with its draft, so `open` keeps leftovers from being reported as
  // unsaved.
  useUnsaved('会计准则 · 自定义模板', open && isDraftChanged(draft, loaded), isSaving)

  // The grid locks at once, whereas the text fields wait for `isSlow`, except for a user who is no
  // administrator: for them the fields are disabled from the start.
  const isLocked = !isAdmin || !isReady || busyAction !== null
  // Quick work leaves no flicker in the fields.
  const isSlow = useLate(isLocked)
  // A new template passes no `onDelete`, so that button is absent. The first focus goes to the
  // name only for administrators, as the field is disabled for others.
  return (
    <EditorDialog
      open={open}
      title={template ? `维护自定义模板：${template.templateName}` : '新增自定义模板'}
      note="自定义模板独立于系统预设模板保存，不会写回企业或民非系统模板。"
      isReady={isReady}
      isAdmin={isAdmin}
      busyAction={busyAction}
      message={message}
      saveText="保存"
      canClear={rows.length > 0}
      onOpenChange={onOpenChange}
      onDownload={onDownloadTemplate}
      onImport={() => onImportTemplate(buildPayload(draft, baseStandardType))}
      onAddRow={addRow}
      onSave={() => onSaveTemplate(buildPayload(draft, baseStandardType))}
      onClear={onClearTemplate}
      onDelete={template && onDeleteTemplate}
      initialFocus={isAdmin ? nameField : undefined}
    >
      <div className="flex shrink-0 gap-4">
        <Field
          label="模板名称"
          note={`最近保存：${template?.updatedAt ? formatTime(template.updatedAt) : '尚未保存'}`}
          className="w-[300px]"
        >
          <TextInput
            ref={nameField}
            placeholder="请输入模板名称"
            disabled={!isAdmin || isSlow}
            value={name}
            onValueChange={(text) => setDraft((last) => ({ ...last, name: text }))}
          />
        </Field>
        <Field label="模板说明" className="flex-1">
          <TextArea
            rows={2}
            placeholder="请输入模板说明，例如适用行业、使用边界、命名规则"
            disabled={!isAdmin || isSlow}
            value={description}
            onValueChange={(text) => setDraft((last) => ({ ...last, description: text }))}
          />
        </Field>
      </div>
      <TemplateGrid
        ref={grid}
        groups={groups}
        standardType={baseStandardType}
        targets={targets}
        isAdmin={isAdmin}
        isLocked={isLocked}
        onChange={changeRow}
        onRemove={removeRow}
      />
    </EditorDialog>
  )
}

/**
 * Kept outside the component, as these texts never change; the memo above adds the rows to them.
 */
const OWN_GROUP = {
  title: '当前自定义模板科目',
  note: '这里只显示自行添加的一级科目；“清空模板”会一键删除这里的全部科目。',
  empty: '当前还没有自定义新增科目，可先模板下载、批量导入，或直接手动新增科目。',
}
