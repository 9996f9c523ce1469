/*
 * Links the dialog for a standard's top-level subject template with the requests that download,
 * import, clear and save it. The chosen standard picks the template out of `topLevel`; while there
 * is none, every handler refuses with a message. Otherwise it hands `editor.run` an action name, a
 * text for failure and a task that returns the text for success. Import and save both go through
 * `save`, which reloads `topLevel` just as clearing does, so that the dialog gets what is now
 * stored.
 */
import { useState } from 'react'
import { STANDARD_LABEL, type StandardType } from '../../../../shared/accountingStandards.ts'
import type { SubjectTemplatePayload } from '../../../../shared/contracts/requests/settings.ts'
import type {
  SubjectTemplateEntry,
  TopLevelSubjectReference,
} from '../../../../shared/contracts/subjectTemplates.ts'
import { bridge } from '../../../state/requests/bridge.ts'
import { succeeded } from '../../../state/requests/replies.ts'
import { askQuestion } from '../../../ui/index.ts'
import { mergeSubjectTemplateEntries } from '../grid/templateRows.ts'
import type { Templates } from '../useTemplates.ts'
import type { SubjectTemplateDialogProps } from './AccountingStandardSubjectTemplateDialog.tsx'
import { dropsBuiltInSubject } from './subjectTemplateDraft.ts'
import { useEditor } from './useEditor.ts'

/**
 * One array for all renders, so that the dialog's prop keeps its identity while no standard is
 * chosen.
 */
const NO_SUBJECTS: TopLevelSubjectReference[] = []

interface SubjectTemplateEditor {
  openTemplateDialog: (standardType: StandardType) => void
  dialog: SubjectTemplateDialogProps
}

/** The editor of the template that every new ledger of a standard receives. */
export function useSubjectTemplateEditor(
  { topLevel, references, isRefreshing, openCurrent }: Templates,
  canManageTemplate: boolean,
): SubjectTemplateEditor {
  const editor = useEditor()
  const [standardType, setStandardType] = useState<StandardType | null>(null)
  // Null until a standard is chosen. Each handler works with the template of the render that made
  // it.
  const template = standardType && topLevel.value[standardType]

  function handleDownloadTemplate() {
    if (!template) return editor.refuse('当前环境不支持模板下载')
    editor.run('download', '下载导入模板失败', async () => {
      const file = await succeeded(bridge.api.settings.downloadTemplateWorkbook(template.standardType))
      return `模板已生成：${file.filePath || '保存成功'}`
    })
  }

  // `current` is what the dialog holds, unsaved edits included, and the merged result is stored at
  // once: an import saves those edits too. The message counts the file alone. With 3 entries in
  // the editor and 2 in the file, one code shared, 4 are stored and 2 reported.
  function handleImportTemplate(current: SubjectTemplateEntry[]) {
    if (!template) return editor.refuse('当前环境不支持模板导入')
    editor.run('import', '导入一级科目模板失败', async () => {
      const { standardType, templateName, templateDescription } = template
      const file = await succeeded(bridge.api.settings.parseTemplateImport(standardType))
      const entries = mergeSubjectTemplateEntries(current, file.template.entries)
      await save({ standardType, templateName, templateDescription, entries })
      return `已合并导入 ${file.template.entryCount} 个一级科目模板条目${describeKept(entries)}`
    })
  }

  // The question comes before `editor.run`, so a refusal starts no action and leaves no message.
  async function handleClearTemplate() {
    if (!template) return editor.refuse('当前环境不支持模板清空')
    const { standardType } = template
    const question = `确定清空“${STANDARD_LABEL[standardType]}”的自定义一级科目模板吗？`
    if (!(await askQuestion(question, { danger: true, confirmText: '清空' }))) return
    editor.run('clear', '清空一级科目模板失败', async () => {
      await succeeded(bridge.api.settings.clearSubjectTemplate(standardType))
      await topLevel.load()
      return '当前准则的自定义一级科目模板已清空'
    })
  }

  function handleSaveTemplate(entries: SubjectTemplateEntry[]) {
    if (!template) return editor.refuse('当前环境不支持模板维护')
    if (!canManageTemplate) return editor.refuse('仅 admin 账号可维护一级科目模板')
    editor.run('save', '保存一级科目模板失败', async () => {
      const { standardType, templateName } = template
      const saved = await save({ standardType, templateName, entries })
      return `已保存 ${saved.template.entryCount} 个模板条目${describeKept(entries)}`
    })
  }

  // The sentence that goes behind the success message when the entries leave out or switch off a
  // subject that the system brings along; otherwise nothing is added.
  function describeKept(entries: SubjectTemplateEntry[]): string {
    const isDropped = standardType !== null && dropsBuiltInSubject(entries, references.value[standardType])
    return isDropped ? '。系统科目不能删除或停用，账套中仍会保留' : ''
  }

  // The reload must wait for the store to answer, or it could read the template as it was before.
  async function save(payload: SubjectTemplatePayload) {
    const saved = await succeeded(bridge.api.settings.saveSubjectTemplate(payload))
    await topLevel.load()
    return saved
  }

  return {
    openTemplateDialog(wanted) {
      // The standard is set in the same callback that opens the dialog, so it can't open on the
      // standard chosen last time.
      openCurrent(topLevel, () => {
        setStandardType(wanted)
        editor.open()
      })
    },
    dialog: {
      open: editor.isOpen,
      standardType,
      standardLabel: standardType ? `${STANDARD_LABEL[standardType]} ` : '',
      template,
      referenceSubjects: standardType ? references.value[standardType] : NO_SUBJECTS,
      isReady: topLevel.isLoaded && references.isLoaded && !isRefreshing,
      isAdmin: canManageTemplate,
      busyAction: editor.busyAction,
      message: editor.message,
      onOpenChange: editor.changeOpen,
      onDownloadTemplate: handleDownloadTemplate,
      onImportTemplate: handleImportTemplate,
      onClearTemplate: handleClearTemplate,
      onSaveTemplate: handleSaveTemplate,
    },
  }
}
