/*
 * Puts the main process's question about closing the window to the user and sends back the answer.
 * Each question has a number, kept in `request` while the dialog is open, and each reply carries
 * it. The open edits and the discard step decide which form is drawn. With edits the way out takes
 * two steps, and jumping to an edit cancels the closing first.
 */
import { Dialog } from '@base-ui/react/dialog'
import { ArrowRight, DoorOpen, FilePen, OctagonAlert } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import type { CloseAction } from '../../shared/contracts/windowClose.ts'
import { bridge } from '../state/requests/bridge.ts'
import { type ListedEdit, listEdits, useEdits } from '../state/workspace/editNotices.ts'
import { useUIStore } from '../state/workspace/uiStore.ts'
import { Button, classes, Shade } from '../ui/index.ts'
import { type CloseForm, describeClose, describePlace } from './closeForm.ts'
import { focusEdit } from './focusEdit.ts'

const CONFIRMATION_ID = 'close-confirmation'
const ICONS: Record<CloseForm['kind'], typeof DoorOpen> = {
  leave: DoorOpen,
  edits: FilePen,
  discard: OctagonAlert,
}

/** Answers the question whether the window may close, over every tab and dialog and on the login screen too. */
export function CloseConfirmation() {
  const [request, setRequest] = useState<number | null>(null)
  const [isDiscarding, setDiscarding] = useState(false)
  // A ref, because `finalFocus` reads it while the dialog closes and nothing drawn depends on it.
  const isJumping = useRef(false)
  const firstButton = useRef<HTMLButtonElement>(null)
  const edits = listEdits(useEdits())
  const form = describeClose(edits, isDiscarding)
  // A form without an onward text offers only the way back. When that changes, the effect below
  // focuses and reports the form again.
  const isSaving = !form.onward

  useEffect(() => {
    // Kept inside the effect: the listener is registered once and would see only the first value
    // of `request`.
    let shown: number | null = null
    return bridge.closeGuard?.onRequest((id) => {
      // Null takes the question back: the dialog closes, and the next question starts before the
      // discard step.
      if (id === null) setDiscarding(false)
      // The main process repeats its question when the user tries again to close: the answer is on screen already.
      else if (id === shown) bridge.closeGuard?.reply(id, 'shown')
      shown = id
      // A jump made from an earlier question must not stop this one from giving the focus back.
      isJumping.current = false
      setRequest(id)
    })
  }, [])

  // Every change of the form is shown and told anew.
  const shownForm = request === null ? null : [isDiscarding, isSaving].join()
  // Runs once the form has been rendered, so 'shown' is not sent ahead of it. The flags are joined
  // to a text such as "false,true", which compares by value; a new array would run the effect on
  // each render.
  useEffect(() => {
    if (request === null || shownForm === null) return
    firstButton.current?.focus()
    bridge.closeGuard?.reply(request, 'shown')
  }, [request, shownForm])

  function finish(action: CloseAction) {
    if (request === null) return
    // Looks at the edits again at the moment of the click, as a save may have begun since the last
    // render. Only confirming waits for saves; cancelling goes through.
    if (action === 'confirm' && listEdits().some((edit) => edit.saving)) return
    bridge.closeGuard?.reply(request, action)
    setRequest(null)
    setDiscarding(false)
  }

  // Serves the Escape key as well as the button. From the discard form it leads back to the list
  // of edits, and the question stays open.
  function goBack() {
    if (form.kind === 'discard') setDiscarding(false)
    else finish('cancel')
  }

  // With open edits the first press only switches to the discard form; the second one confirms.
  // The plain leave form confirms at once.
  function goOn() {
    if (form.kind === 'edits') setDiscarding(true)
    else finish('confirm')
  }

  function visit(edit: ListedEdit) {
    // Has to be set before `finish` closes the dialog, or the dialog would return the focus to
    // where it was and compete with the edit for it.
    isJumping.current = true
    finish('cancel')
    // An edit without a tab is reached through the dialog that creates a ledger; for others that
    // dialog is shut and their tab comes to the front. The suspension is lifted because the
    // workspace is inert under it.
    useUIStore.setState({
      ...(edit.tabId === null ? { ledgerDialog: 'create' } : { activeTabId: edit.tabId, ledgerDialog: null }),
      isMenuSuspended: false,
      suspendedModule: null,
    })
    edit.reveal?.()
    // Waits a frame so that the tab or dialog opened above can be drawn before the focus goes
    // there.
    requestAnimationFrame(() => focusEdit(edit, CONFIRMATION_ID))
  }

  const Icon = ICONS[form.kind]
  return (
    <Dialog.Root
      open={request !== null}
      disablePointerDismissal
      onOpenChange={(isOpen) => !isOpen && goBack()}
    >
      <Dialog.Portal data-above-boxes>
        <Shade className="z-70" />
        <Dialog.Popup
          id={CONFIRMATION_ID}
          initialFocus={firstButton}
          finalFocus={() => !isJumping.current}
          className="fixed inset-0 z-70 m-auto flex h-fit max-h-[calc(100vh-48px)] w-[480px] flex-col rounded-dialog bg-sheet px-6 pt-5 pb-4 shadow-dialog outline-none"
        >
          <div className="flex items-center gap-3">
            <span
              className={classes(
                'flex size-9 shrink-0 items-center justify-center rounded-full',
                form.kind === 'discard' ? 'bg-bad-weak text-bad' : 'bg-accent-weak text-accent',
              )}
            >
              <Icon size={18} aria-hidden />
            </span>
            <Dialog.Title className="text-title font-semibold">{form.title}</Dialog.Title>
          </div>
          <Dialog.Description aria-live="polite" className="mt-2 text-muted">
            {form.description}
          </Dialog.Description>
          {edits.length > 0 && form.kind !== 'discard' && <EditList edits={edits} onVisit={visit} />}
          <div className="mt-5 flex justify-end gap-2">
            <Button ref={firstButton} onClick={goBack}>
              {form.back}
            </Button>
            {form.onward && (
              <Button
                kind={form.kind === 'leave' ? 'primary' : form.kind === 'discard' ? 'danger' : 'dangerPlain'}
                onClick={goOn}
              >
                {form.onward}
              </Button>
            )}
          </div>
        </Dialog.Popup>
      </Dialog.Portal>
    </Dialog.Root>
  )
}

function EditList({ edits, onVisit }: { edits: ListedEdit[]; onVisit: (edit: ListedEdit) => void }) {
  const tabs = useUIStore((state) => state.tabs)
  return (
    <ul className="mt-4 min-h-0 overflow-y-auto rounded-panel border border-line">
      {edits.map((edit, index) => {
        // An edit without a tab gives -1, so `tab` is undefined and the line with the place is
        // left out. Otherwise places count from 1: index 0 is shown as 1.
        const position = tabs.findIndex((tab) => tab.id === edit.tabId)
        const tab = tabs[position]
        return (
          <li
            // biome-ignore lint/suspicious/noArrayIndexKey: two edits may read the same
            key={index}
            className="flex min-h-12 items-center justify-between gap-3 border-b border-line px-3 py-1.5 last:border-b-0"
          >
            <div className="min-w-0">
              <p className="truncate">{edit.label}</p>
              {tab && (
                <p className="truncate text-note text-muted">
                  {describePlace(edit.label, position + 1, tab.title)}
                </p>
              )}
            </div>
            <Button
              kind="quiet"
              icon={ArrowRight}
              iconAtEnd
              disabled={edit.saving}
              onClick={() => onVisit(edit)}
            >
              {edit.saving ? '保存中…' : '前往处理'}
            </Button>
          </li>
        )
      })}
    </ul>
  )
}
