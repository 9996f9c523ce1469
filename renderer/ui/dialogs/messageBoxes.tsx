import { AlertDialog } from '@base-ui/react/alert-dialog'
import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import { flushSync } from 'react-dom'
import { create } from 'zustand'
import { Button } from '../Button.tsx'
import { focusAtOnce, hasFocusMovedOn, keepEnterInPlace, useGoneWhenClosed } from './keyboard.ts'
import { Shade } from './Shade.tsx'

interface Box {
  kind: 'message' | 'question'
  text: string
  danger: boolean
  confirmText: string
  answer: (confirmed: boolean) => void
}

const useBoxes = create<{ boxes: Box[] }>()(() => ({ boxes: [] }))

/** Shows a message over the whole window and resolves when the user has put it away. */
export async function showMessage(text: string): Promise<void> {
  await open({ kind: 'message', text, danger: false, confirmText: '确定' })
}

/**
 * Asks a yes/no question over the whole window. Escape and "取消" are a no. Enter is a yes, unless something would be
 * lost: then say `danger`.
 */
export function askQuestion(
  text: string,
  { danger = false, confirmText = '确定' }: { danger?: boolean; confirmText?: string } = {},
): Promise<boolean> {
  return open({ kind: 'question', text, danger, confirmText })
}

function open(box: Omit<Box, 'answer'>): Promise<boolean> {
  return new Promise((resolve) => {
    const answer = (confirmed: boolean) => {
      // Whoever waits for the answer finds the box gone and the focus back.
      flushSync(() => useBoxes.setState(({ boxes }) => ({ boxes: boxes.filter((other) => other !== shown) })))
      resolve(confirmed)
    }
    const shown: Box = { ...box, answer }
    useBoxes.setState(({ boxes }) => ({ boxes: [...boxes, shown] }))
  })
}

/** The place of the boxes: mounted once, beside everything else. They show one after the other. */
export function MessageBoxes() {
  const box = useBoxes((state) => state.boxes[0])
  const lastBox = useRef(box)
  if (box) lastBox.current = box
  const shown = box ?? lastBox.current
  const [first, rest] = splitText(shown?.text ?? '')
  const enterButton = useRef<HTMLButtonElement>(null)
  const popup = useRef<HTMLDivElement>(null)
  const actions = useGoneWhenClosed(Boolean(box))
  const takeWantedFocus = useHeldFocus(popup, enterButton)
  useEffect(keepEnterInPlace, [])
  // The next box takes the place of the last one, and finds the focus on the button that answered that.
  useLayoutEffect(() => {
    const button = enterButton.current
    if (box && button?.parentElement?.contains(document.activeElement)) button.focus()
  }, [box])
  return (
    <AlertDialog.Root
      actionsRef={actions}
      open={Boolean(box)}
      onOpenChange={(isOpen) => !isOpen && box?.answer(false)}
    >
      <AlertDialog.Portal>
        <Shade className="z-60" />
        <AlertDialog.Popup
          ref={popup}
          initialFocus={() => focusAtOnce(popup.current, enterButton.current)}
          finalFocus={() => {
            const wanted = takeWantedFocus()
            return !hasFocusMovedOn(popup.current) && (wanted ?? true)
          }}
          className="fixed inset-0 z-60 m-auto h-fit w-[420px] rounded-dialog bg-sheet px-6 pt-5 pb-4 shadow-dialog outline-none"
        >
          <AlertDialog.Title className="sr-only">
            {shown?.kind === 'question' ? '请确认' : '提示'}
          </AlertDialog.Title>
          <AlertDialog.Description className="flex max-h-[60vh] flex-col text-pretty wrap-anywhere whitespace-pre-wrap">
            <span className="overflow-y-auto">{first}</span>
            {rest && <span className="shrink-0">{rest}</span>}
          </AlertDialog.Description>
          <div className="mt-5 flex justify-end gap-2">
            {shown?.kind === 'question' && (
              <Button ref={shown.danger ? enterButton : undefined} onClick={() => box?.answer(false)}>
                取消
              </Button>
            )}
            <Button
              ref={shown?.danger ? undefined : enterButton}
              kind={shown?.danger ? 'danger' : 'primary'}
              onClick={() => box?.answer(true)}
            >
              {shown?.confirmText}
            </Button>
          </div>
        </AlertDialog.Popup>
      </AlertDialog.Portal>
    </AlertDialog.Root>
  )
}

/** Where there are paragraphs, the first is a list of any length. It scrolls, and what is asked below stays in sight. */
function splitText(text: string): [first: string, rest: string] {
  const end = text.indexOf('\n\n')
  // The blank line between them is drawn by one of the two breaks.
  return end < 0 ? [text, ''] : [text.slice(0, end), text.slice(end + 1)]
}

/**
 * What lies under a box goes on working, and may reach for the focus: a screen that begins afresh, a list that closes.
 * The box keeps it. The returned function tells who wanted it last, and is to have it afterwards.
 */
function useHeldFocus(popup: RefObject<HTMLElement | null>, enterButton: RefObject<HTMLElement | null>) {
  const wanted = useRef<HTMLElement | null>(null)
  useEffect(() => {
    function hold({ target, relatedTarget }: FocusEvent) {
      const box = popup.current
      if (!box || useBoxes.getState().boxes.length === 0 || !(target instanceof HTMLElement)) return
      if (box.parentElement?.contains(target) || target.closest('[data-above-boxes]')) return
      wanted.current = target
      const place =
        relatedTarget instanceof HTMLElement && box.contains(relatedTarget)
          ? relatedTarget
          : enterButton.current
      place?.focus()
    }
    window.addEventListener('focusin', hold)
    return () => window.removeEventListener('focusin', hold)
  }, [popup, enterButton])
  return () => {
    const place = wanted.current
    wanted.current = null
    return place?.isConnected ? place : null
  }
}
