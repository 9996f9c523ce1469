/*
 * Connects the dialog for independent templates with the requests that read and write them. State
 * holds the id of the edited template, not the template, which is looked up in the loaded list on
 * each render; reloading the list after a write therefore brings the stored state into the dialog.
 * Actions go through the shared editor, which tracks the running one and its message. Save and
 * import share one path that stores the template, remembers its id and reloads the list.
 */
import { useState } from 'react'
import type { StandardType } from '../../../../shared/accountingStandards.ts'
import { bridge } from '../../../state/requests/bridge.ts'
import { succeeded } from '../../../state/requests/replies.ts'
import { askQuestion } from '../../../ui/index.ts'
import { mergeSubjectTemplateEntries } from '../grid/templateRows.ts'
import type { Templates } from '../useTemplates.ts'
import type { CustomTemplateDialogProps } from './AccountingStandardCustomTemplateDialog.tsx'
import type { CustomTemplateContent } from './customTemplateDraft.ts'
import { useEditor } from './useEditor.ts'

interface CustomTemplateEditor {
  /** Opens a new template. */
  openCustomTemplateDialog: (baseStandardType: StandardType) => void
  /**
   * The base type given here applies as long as the list has no template with this id.
   */
  openIndependentTemplateEditor: (templateId: string, baseStandardType: StandardType) => void
  dialog: CustomTemplateDialogProps
}

/** The editor of the templates that stand by themselves. */
export function useCustomTemplateEditor(
  { independent, references, isRefreshing, openCurrent }: Templates,
  canManageTemplate: boolean,
  onDeleted: (text: string) => void,
): CustomTemplateEditor {
  const editor = useEditor()
  // Null stands for a template that has not been stored yet.
  const [editedId, setEditedId] = useState<string | null>(null)
  const [defaultBaseStandardType, setDefaultBaseStandardType] = useState<StandardType>('enterprise')
  // Undefined for a new template, and also when the list doesn't contain the id; clearing and
  // deleting are refused then.
  const template = independent.value.find(({ id }) => id === editedId)
  const baseStandardType = template?.baseStandardType ?? defaultBaseStandardType

  function edit(templateId: string | null, standardType: StandardType) {
    setEditedId(templateId)
    setDefaultBaseStandardType(standardType)
  }

  // Sends nothing but the base type, so unsaved edits have no part in the workbook.
  function download() {
    editor.run('download', '下载模板失败', async () => {
      const file = await succeeded(bridge.api.settings.downloadTemplateWorkbook(baseStandardType))
      return `模板已生成：${file.filePath || '保存成功'}`
    })
  }

  // An import is stored at once. The payload carries the fields as edited, so unsaved changes to
  // name, description and rows are stored with it. The number reported is that of the file, not of
  // the merged entries.
  function importEntries(payload: CustomTemplateContent) {
    editor.run('import', '批量导入失败', async () => {
      const file = await succeeded(bridge.api.settings.parseTemplateImport(payload.baseStandardType))
      const entries = mergeSubjectTemplateEntries(payload.entries, file.template.entries)
      await store({ ...payload, entries })
      return `已合并导入 ${file.template.entryCount} 个自定义新增科目`
    })
  }

  // The question comes before run, so no action counts as busy while the user decides, and
  // declining leaves the message as it was.
  async function clear() {
    if (!template) return editor.refuse('当前环境不支持模板清空')
    const isSure = await askQuestion('确定一键删除自行添加的科目吗？', { danger: true, confirmText: '清空' })
    if (!isSure) return
    editor.run('clear', '清空模板失败', async () => {
      await succeeded(bridge.api.settings.clearCustomTemplateEntries(template.id))
      await independent.load()
      return '已一键删除自行添加的科目'
    })
  }

  async function remove() {
    if (!template) return editor.refuse('当前环境不支持删除自定义模板')
    const { id, templateName } = template
    const question = `确定删除自定义模板“${templateName}”吗？删除后不可恢复。`
    if (!(await askQuestion(question, { danger: true, confirmText: '删除' }))) return
    // The dialog closes only after deletion and reload have succeeded; if either rejects, the
    // lines below don't run and it stays open. Closing clears the message, so the success text
    // goes to the page through onDeleted and null is returned here.
    editor.run('delete', '删除自定义模板失败', async () => {
      await succeeded(bridge.api.settings.deleteCustomTemplate(id))
      await independent.load()
      editor.close()
      setEditedId(null)
      onDeleted(`已删除自定义模板：${templateName}`)
      return null
    })
  }

  // The refusal sets a message without starting an action.
  function save(payload: CustomTemplateContent) {
    if (!canManageTemplate) return editor.refuse('仅 admin 账号可维护自定义模板')
    editor.run('save', '保存自定义模板失败', async () => {
      await store(payload)
      return `已保存 ${payload.entries.length} 个自定义新增科目`
    })
  }

  /** From its first save on, a new template is the stored one, even if the list can't be read again. */
  async function store(payload: CustomTemplateContent) {
    // Without an id the request is for a new template; with one it is for the template being
    // edited.
    const templateId = editedId ?? undefined
    const saved = await succeeded(bridge.api.settings.saveCustomTemplate({ templateId, ...payload }))
    // Has to come before the reload: should that fail, the next save still sends this id and
    // doesn't ask for a second template.
    edit(saved.template.id, saved.template.baseStandardType)
    await independent.load()
  }

  // The reference subjects follow the base type of the edited template, so they switch with it.
  // Editing stays locked until they are loaded and while a refresh is running.
  return {
    openCustomTemplateDialog(standardType) {
      edit(null, standardType)
      editor.open()
    },
    // The editor opens inside the callback, so it is openCurrent that decides when the dialog
    // appears. A new template needs no list entry and opens directly.
    openIndependentTemplateEditor(templateId, standardType) {
      openCurrent(independent, () => {
        edit(templateId, standardType)
        editor.open()
      })
    },
    dialog: {
      open: editor.isOpen,
      template,
      defaultBaseStandardType,
      referenceSubjects: references.value[baseStandardType],
      isReady: references.isLoaded && !isRefreshing,
      isAdmin: canManageTemplate,
      busyAction: editor.busyAction,
      message: editor.message,
      onOpenChange: editor.changeOpen,
      onDownloadTemplate: download,
      onImportTemplate: importEntries,
      onClearTemplate: clear,
      onDeleteTemplate: remove,
      onSaveTemplate: save,
    },
  }
}
