import { useLedgerStore } from '../state/ledgers/ledgerStore.ts'
import { bridge } from '../state/requests/bridge.ts'
import { useAuthStore } from '../state/user/authStore.ts'
import { listEdits } from '../state/workspace/editNotices.ts'
import { useUIStore } from '../state/workspace/uiStore.ts'
import { askQuestion } from '../ui/index.ts'

/** Signs out, whatever the main process answers. Unsaved edits go with the tabs, so it asks before. */
export async function signOut(): Promise<void> {
  const count = listEdits().length
  const question = `还有 ${count} 项内容未保存，退出登录将丢失这些修改。`
  if (count > 0 && !(await askQuestion(question, { danger: true, confirmText: '放弃修改并退出' }))) return
  await bridge.api.auth.logout().catch(() => {})
  useUIStore.getState().resetWorkspace()
  useLedgerStore.getState().reset()
  useAuthStore.getState().logout()
}
