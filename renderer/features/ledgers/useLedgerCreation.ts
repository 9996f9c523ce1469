/*
 * Holds the draft of a new ledger and turns it into a ledger. Typing merges into the form, which
 * is compared with the form as opened to tell whether anything would be lost. Submitting checks
 * the form first and then sends it as a single action. On success the dialog closes, the list is
 * read anew and the screen switches to the new ledger, in that order, unless the user has changed
 * in the meantime.
 */
import { useState } from 'react'
import { failureText } from '../../state/failures/failureText.ts'
import { refreshLedgers, rememberUser } from '../../state/ledgers/ledgerList.ts'
import { useLedgerStore } from '../../state/ledgers/ledgerStore.ts'
import { bridge } from '../../state/requests/bridge.ts'
import { succeeded } from '../../state/requests/replies.ts'
import { useSingleAction } from '../../state/requests/useSingleAction.ts'
import { useUnsaved } from '../../state/workspace/editNotices.ts'
import { useUIStore } from '../../state/workspace/uiStore.ts'
import { localDate, showMessage, switchLedger } from '../../ui/index.ts'
import { createLedgerForm, findFormFault, isFormChanged, type LedgerForm } from './ledgerForm.ts'

export const NAME_FIELD = 'new-ledger-name'

export interface LedgerCreation {
  form: LedgerForm
  change: (changes: Partial<LedgerForm>) => void
  isPending: boolean
  isSaving: boolean
  open: () => void
  cancel: () => void
  submit: () => void
}

/** A ledger in the making. It stays pending, with all that was typed, while its dialog is hidden. */
export function useLedgerCreation(): LedgerCreation {
  const [opened, setOpened] = useState(() => createLedgerForm(localDate()))
  const [form, setForm] = useState(opened)
  const [isPending, setPending] = useState(false)
  const action = useSingleAction<'create'>()
  const isSaving = action.running !== null
  useUnsaved('新建账套', isPending && isFormChanged(form, opened), isSaving, `[name="${NAME_FIELD}"]`)

  function open() {
    useUIStore.setState({ ledgerDialog: 'create' })
    // A pending draft comes back as it was left. Otherwise the form is made anew, so its month is
    // that of this opening and not of the first render.
    if (isPending) return
    const fresh = createLedgerForm(localDate())
    setOpened(fresh)
    setForm(fresh)
    setPending(true)
  }

  function close() {
    setPending(false)
    useUIStore.setState({ ledgerDialog: null })
  }

  async function create() {
    // Taken before the request goes out, because it must remember who sent it.
    const isSameUser = rememberUser()
    try {
      const { id } = await succeeded(
        bridge.api.ledger.create({
          ...form,
          name: form.name.trim(),
          taxpayerIdentificationNumber: form.taxpayerIdentificationNumber.trim(),
        }),
      )
      if (!isSameUser()) return
      close()
      await refreshLedgers()
      await switchLedger(id)
    } catch (failure) {
      if (isSameUser()) showMessage(failureText(failure, '创建账套失败'))
    }
  }

  return {
    form,
    // Builds on the last state, so two changes made before the next render both stay.
    change: (changes) => setForm((last) => ({ ...last, ...changes })),
    isPending,
    isSaving,
    open,
    // What is on its way can't be taken back: its answer still finds the dialog.
    cancel: () => isSaving || close(),
    submit() {
      if (isSaving) return
      // Read at the moment of the press, so the name is compared with the list as it is now.
      const fault = findFormFault(form, useLedgerStore.getState().ledgers)
      if (fault) showMessage(fault)
      else action.run('create', create)
    },
  }
}
