/*
 * Holds the state behind the package screen: the lists of the current ledger, the message to show
 * and the action that is running. An action passes through an optional question, its request, its
 * message and, if it changed something, a reload of the lists. An import then also opens the
 * ledger that it made. The refresh has a runner of its own, so its state stays apart from that of
 * the other buttons.
 */
import { useState } from 'react'
import { failureText } from '../../state/failures/failureText.ts'
import { refreshLedgers, rememberUser } from '../../state/ledgers/ledgerList.ts'
import { useLedgerStore } from '../../state/ledgers/ledgerStore.ts'
import { bridge } from '../../state/requests/bridge.ts'
import { isCancelled } from '../../state/requests/replies.ts'
import { useLedgerRows } from '../../state/requests/useLedgerRows.ts'
import { useSingleAction } from '../../state/requests/useSingleAction.ts'
import { useWallpaperStore } from '../../state/user/wallpaperStore.ts'
import {
  askQuestion,
  failureMessage,
  type Message,
  showMessage,
  switchLedger,
  useLedgerMessage,
} from '../../ui/index.ts'
import type { Outcome, PackageAction } from './packageActions.ts'
import { NO_LISTS, type PackageLists, readPackageLists } from './packageLists.ts'

/** What a button needs to do its work and to show that it does. */
export type ButtonFor = (name: string, action: PackageAction) => { busy: boolean; onClick: () => void }

export interface Packages {
  lists: PackageLists
  isLoading: boolean
  isRefreshing: boolean
  message: Message | null
  refresh: () => void
  buttonFor: ButtonFor
}

/** The backups and archives of the current ledger, and the actions on them, one at a time. */
export function usePackages(): Packages {
  const ledgerId = useLedgerStore((state) => state.currentLedger?.id)
  const [message, setMessage] = useLedgerMessage()
  // An import ends in the ledger that it has made, and is told there too.
  const [lastImport, setLastImport] = useState<Outcome>()
  const { rows, isLoading, reload } = useLedgerRows(readPackageLists, NO_LISTS, tellLoadFailure)
  const actions = useSingleAction()
  const refreshing = useSingleAction()

  function tellLoadFailure(error: unknown) {
    setMessage(failureMessage(error, '加载备份与归档信息失败'))
  }

  async function perform({ question, send, failure }: PackageAction) {
    // The user is noted before the first wait, so that an answer which arrives after a change of
    // user can be dropped below.
    const isSameUser = rememberUser()
    if (question && !(await askQuestion(question.text, question))) return
    setMessage(null)
    setLastImport(undefined)
    // A failed request becomes an outcome that has a message but asks for no reload. A cancelled
    // one becomes undefined and ends without a word.
    const outcome = await send().catch((error: unknown): Outcome | undefined =>
      isCancelled(error) ? undefined : { message: failureMessage(error, failure) },
    )
    if (!outcome || !isSameUser()) return
    setMessage(outcome.message)
    // A failed reload puts its own message in place of the outcome's, but does not keep an
    // imported ledger from being opened.
    if (outcome.hasChanged) await reload().catch(tellLoadFailure)
    if (outcome.importedLedgerId) {
      setLastImport(outcome)
      await openImportedLedger(outcome.importedLedgerId, isSameUser)
    }
  }

  // The screen's own message comes first. The import's message fills in only while the ledger that
  // it made is the current one.
  return {
    lists: rows,
    isLoading,
    isRefreshing: isLoading || refreshing.running !== null,
    message: message ?? (lastImport && lastImport.importedLedgerId === ledgerId ? lastImport.message : null),
    refresh: () => refreshing.run('refresh', () => reload().catch(tellLoadFailure)),
    // The name ties a button to its running action, so two buttons with the same name would show
    // busy together.
    buttonFor: (name, action) => ({
      busy: actions.running === name,
      onClick: () => actions.run(name, () => perform(action)),
    }),
  }
}

async function openImportedLedger(ledgerId: number, isSameUser: () => boolean): Promise<void> {
  try {
    // The list is read anew before the switch, so that the ledger just made can be found in it.
    await refreshLedgers()
    await switchLedger(ledgerId)
    // The package's preferences may have brought another picture.
    const wallpaper = await bridge.api.settings.wallpaper()
    // The user may have changed during the waits above, and the picture fetched for one user must
    // not be set for another.
    if (isSameUser()) useWallpaperStore.getState().setWallpaper(wallpaper)
  } catch (error) {
    if (isSameUser()) showMessage(failureText(error, '加载账套列表失败'))
  }
}
