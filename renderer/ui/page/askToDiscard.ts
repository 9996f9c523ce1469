import { type ListedEdit, listEdits } from '../../state/workspace/editNotices.ts'
import { isLedgerPage } from '../../state/workspace/tabs.ts'
import { useUIStore } from '../../state/workspace/uiStore.ts'
import { askQuestion } from '../dialogs/messageBoxes.tsx'

/** Asks before a step drops unsaved edits, each named by its label. Without any, the step may be taken. */
export async function askToDiscard(
  labels: readonly string[],
  [verb, object = '']: [verb: string, object?: string],
): Promise<boolean> {
  if (labels.length === 0) return true
  const question = `还有未保存的内容，${verb}${object}将丢失：\n${labels.join('\n')}`
  return askQuestion(question, { danger: true, confirmText: `放弃修改并${verb}` })
}

/** Another ledger, and another chart of this one, begin its pages afresh. */
export function askToRestartLedgerPages(object: '账套' | '准则'): Promise<boolean> {
  return askToDiscard(listEditsOfLedgerPages(), ['切换', object])
}

/** The labels of what goes when the ledger's pages begin afresh. */
export function listEditsOfLedgerPages(): string[] {
  const pageIds = new Set(
    useUIStore
      .getState()
      .tabs.filter(isLedgerPage)
      .map(({ id }) => id),
  )
  return listLosable(({ tabId }) => tabId !== null && pageIds.has(tabId))
}

export function askToChangePeriod(period: string): Promise<boolean> {
  return askToDiscard(
    listLosable(({ isLostIn }) => isLostIn?.(period) === true),
    ['切换', '会计期间'],
  )
}

/** What is being saved is on its way to its own place. */
function listLosable(isLost: (edit: ListedEdit) => boolean): string[] {
  return listEdits()
    .filter((edit) => !edit.saving && isLost(edit))
    .map(({ label }) => label)
}
