import { listEdits } from '../state/workspace/editNotices.ts'
import type { TabDescriptor } from '../state/workspace/tabs.ts'
import { useUIStore } from '../state/workspace/uiStore.ts'
import { askQuestion } from '../ui/index.ts'

/** Closes a tab. Its page goes with all that was typed there, so unsaved edits are asked about first. */
export async function leaveTab({ id, title }: TabDescriptor): Promise<void> {
  const labels = listEdits()
    .filter(({ tabId }) => tabId === id)
    .map(({ label }) => label)
  const question = `“${title}”中还有未保存的内容，关闭标签将丢失：\n${labels.join('\n')}`
  if (labels.length > 0 && !(await askQuestion(question, { danger: true, confirmText: '放弃修改并关闭' })))
    return
  useUIStore.getState().closeTab(id)
}
