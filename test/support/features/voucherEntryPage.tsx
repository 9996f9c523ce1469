/*
 * Mounts the voucher entry screen on scripted books, without the frame around it. A tab is opened
 * in the UI store before the first render, and the screen takes its params from there. Through
 * `window.voucherTrial` a test reaches the books and can open the tab again with other params.
 */
import '../../../renderer/styles.css'
import { createRoot } from 'react-dom/client'
import { scriptBooks } from '../../../renderer/features/vouchers/books.fake.ts'
import { VoucherEntry } from '../../../renderer/features/vouchers/VoucherEntry.tsx'
import type { VoucherEntryTabParams } from '../../../renderer/state/workspace/tabParams.ts'
import { useUIStore } from '../../../renderer/state/workspace/uiStore.ts'
import { WorkspaceTab } from '../../../renderer/state/workspace/workspaceTab.ts'
import { keepCompositionKeys, MessageBoxes } from '../../../renderer/ui/index.ts'

/** The entry screen over books in memory, for `entry.browser.test.ts`. */
const books = scriptBooks()

/**
 * Shows the first tab of the store only, under the fixed value "voucher-entry", which is also the
 * id that `open` gives.
 */
function TrialTab() {
  const tab = useUIStore((state) => state.tabs[0])
  return (
    <WorkspaceTab value="voucher-entry">
      <div role="tabpanel" tabIndex={-1} className="h-full">
        <VoucherEntry {...tab?.params} />
      </div>
    </WorkspaceTab>
  )
}

function open(params?: VoucherEntryTabParams) {
  const tab = { id: 'voucher-entry', title: '凭证录入', componentType: 'VoucherEntry' } as const
  useUIStore.getState().openTab({ ...tab, params })
}

// Comes before the render, so that the screen finds its tab the first time.
open()
keepCompositionKeys(window)
createRoot(document.getElementById('root')!).render(
  <>
    <TrialTab />
    <MessageBoxes />
  </>,
)

const voucherTrial = { books, open }
Object.assign(window, { voucherTrial })

declare global {
  interface Window {
    voucherTrial: typeof voucherTrial
  }
}
