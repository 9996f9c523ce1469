/*
 * Starts the renderer's own `main.tsx` on scripted answers instead of a main process, with one
 * small page standing in for two components. The answers and the replaced components must be in
 * place before that script runs, which is why it is imported last and dynamically. A test works
 * through `window.trial`: it opens tabs, reaches the scripted desktop and reads what the pages
 * took in.
 */
import { useState } from 'react'
import { componentMap } from '../../renderer/frame/componentMap.tsx'
import { scriptDesktop } from '../../renderer/state/requests/bridge.fake.ts'
import { useUnsaved } from '../../renderer/state/workspace/editNotices.ts'
import type { TabDescriptor } from '../../renderer/state/workspace/tabs.ts'
import { useUIStore } from '../../renderer/state/workspace/uiStore.ts'
import {
  Button,
  DialogPanel,
  Field,
  Page,
  Root,
  TextInput,
  usePageCommands,
} from '../../renderer/ui/index.ts'

/** The frame with a scripted main process and two small pages, for `frame.browser.test.ts`. */
const desktop = scriptDesktop({
  'auth:login': {
    success: true,
    user: { id: 1, username: 'wang', realName: '', permissions: {}, isAdmin: true },
  },
  'ledger:list': [
    {
      id: 3,
      name: '示例科技有限公司',
      standard_type: 'enterprise',
      start_period: '2026-01',
      current_period: '2026-03',
    },
  ],
  'ledger:update': { success: true },
  'settings:preferences': { default_home_tab: 'voucher-entry' },
  'settings:wallpaper': { wallpaperUrl: null },
  'settings:loginWallpaper': { wallpaperUrl: null },
})

/**
 * Shared by both pages, in order of arrival. With "a" in the summary, Enter adds "a" and the page
 * command adds "保存 a", so a test can tell which of them the key reached.
 */
const entered: string[] = []

/** A page with one field, and a dialog with another. */
function TrialPage({ title }: { title: string }) {
  const [summary, setSummary] = useState('')
  const [isOpen, setOpen] = useState(false)
  // Nothing is really saved: one click on the save button turns this on and the next turns it off,
  // so a test decides how long saving lasts.
  const [isSaving, setSaving] = useState(false)
  // The page counts as edited as long as the summary isn't empty; clearing the field is enough to
  // undo that. The selector names the field inside the dialog, not the summary.
  useUnsaved(`${title} · 摘要`, summary !== '', isSaving, '[name="subject"]')
  return (
    <Page ref={usePageCommands({ s: () => entered.push(`保存 ${summary}`) })}>
      <TextInput
        aria-label={`${title}摘要`}
        value={summary}
        onValueChange={setSummary}
        onKeyDown={(event) => event.key === 'Enter' && entered.push(summary)}
      />
      <Button onClick={() => setOpen(true)}>选择科目</Button>
      <Button onClick={() => setSaving(!isSaving)}>保存</Button>
      <Root open={isOpen} onOpenChange={setOpen}>
        <DialogPanel title="选择科目">
          <Field label="科目">
            <TextInput name="subject" />
          </Field>
        </DialogPanel>
      </Root>
    </Page>
  )
}

// Changes the shared map itself, so tabs of these two types show the trial page.
componentMap.VoucherEntry = TrialPage
componentMap.VoucherList = TrialPage
const trial = { desktop, entered, open: (tab: TabDescriptor) => useUIStore.getState().openTab(tab) }
Object.assign(window, { trial })
// A static import would run ahead of everything above, whatever its place in the text.
await import('../../renderer/main.tsx')

declare global {
  interface Window {
    trial: typeof trial
  }
}
