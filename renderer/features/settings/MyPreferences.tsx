/*
 * Lets a user pick the ledger and the start page that work begins with, beside the wallpaper
 * panel. useStartChoices keeps two copies of the choices, the stored ones and those on screen, and
 * any difference between them marks the page as unsaved. Loading fills both copies, and saving
 * sends the pair on screen and then makes it the stored one. The wallpaper panel shares the
 * message line, but the save button sends only the two start choices.
 */
import { useState } from 'react'
import { describeLedger } from '../../state/ledgers/ledgerChoice.ts'
import { useLedgerStore } from '../../state/ledgers/ledgerStore.ts'
import { bridge } from '../../state/requests/bridge.ts'
import { succeeded } from '../../state/requests/replies.ts'
import { useLatestAnswer } from '../../state/requests/useLatestAnswer.ts'
import { useSingleAction } from '../../state/requests/useSingleAction.ts'
import { useUnsaved } from '../../state/workspace/editNotices.ts'
import { HOME_TAB_PRESETS, resolveStartupTabPreset } from '../../state/workspace/modules.ts'
import { failureMessage, good, type Message, Panel, type Tell, tellOutcome } from '../../ui/index.ts'
import { Choice, SettingsPage } from './SettingsPage.tsx'
import { WallpaperPanel } from './WallpaperPanel.tsx'

const START_PAGES = HOME_TAB_PRESETS.map(({ id, title }) => ({ value: id, label: title }))
const SAVE_TEXTS = { withoutDesktop: '浏览器预览模式不支持保存个人偏好', failed: '保存个人偏好失败' }

/** What each user chooses for themselves: where work begins after signing in, and the wallpaper. */
export function MyPreferences() {
  const ledgers = useLedgerStore((state) => state.ledgers)
  const [message, setMessage] = useState<Message | null>(null)
  const { chosen, setChosen, isSaving, save } = useStartChoices(setMessage)
  // The preference is kept as text while a ledger's id is converted with String, because an option
  // is matched by its value.
  return (
    <SettingsPage title="我的偏好" isSaving={isSaving} onSave={save} message={message}>
      <Panel className="grid grid-cols-2 gap-3">
        <Choice
          title="默认账套"
          help="登录后优先进入该账套；若账套未授权或已失效，将自动回退到首个可访问账套。"
          value={chosen.default_ledger_id}
          options={[
            { value: '', label: '跟随首个可访问账套' },
            ...ledgers.map((ledger) => ({ value: String(ledger.id), label: describeLedger(ledger) })),
          ]}
          onValueChange={(default_ledger_id) => setChosen({ ...chosen, default_ledger_id })}
        />
        <Choice
          title="默认首页"
          help="登录成功后，如果当前没有打开中的工作标签，则自动打开这里配置的首页。"
          value={chosen.default_home_tab}
          options={START_PAGES}
          onValueChange={(default_home_tab) => setChosen({ ...chosen, default_home_tab })}
        />
      </Panel>
      <WallpaperPanel message={message} tell={setMessage} />
    </SettingsPage>
  )
}

function useStartChoices(tell: Tell) {
  // Stands in until the stored choices arrive, and remains if loading fails. Both copies start out
  // equal, so the page doesn't count as changed meanwhile.
  const [saved, setSaved] = useState(() => readStartChoices({}))
  const [chosen, setChosen] = useState(saved)
  const action = useSingleAction<'save'>()
  const isSaving = action.running !== null
  // Compared field by field, since every choice builds a new object. Going back to the stored
  // values makes the page unchanged again.
  const isDirty =
    chosen.default_ledger_id !== saved.default_ledger_id || chosen.default_home_tab !== saved.default_home_tab
  useUnsaved('个人偏好', isDirty, isSaving)

  useLatestAnswer({
    ask: async () => readStartChoices(await bridge.api.settings.preferences()),
    onAnswer(stored) {
      // Both copies need the answer: with only one of them set, loading alone could mark the page
      // as changed.
      setChosen(stored)
      setSaved(stored)
    },
    onFailure: (error) => tell(failureMessage(error, '加载个人偏好失败')),
  })

  async function saveBoth(): Promise<Message> {
    await succeeded(bridge.api.settings.setPreferences(chosen))
    // Set after the await, so a request that rejects leaves the page unsaved. `chosen` is the pair
    // from when the save began, so anything picked while it ran still counts as unsaved.
    setSaved(chosen)
    return good('个人偏好已更新')
  }

  const save = () => action.run('save', () => tellOutcome(tell, SAVE_TEXTS, saveBoth))
  return { chosen, setChosen, isSaving, save }
}

/** A ledger that the user can't see just now stays the choice: the grant may come back. */
function readStartChoices({ default_ledger_id = '', default_home_tab }: Partial<Record<string, string>>) {
  return { default_ledger_id, default_home_tab: resolveStartupTabPreset(default_home_tab).id }
}
