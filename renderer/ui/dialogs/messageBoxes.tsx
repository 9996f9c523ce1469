import { AlertDialog } from '@base-ui/react/alert-dialog'
import { type KeyboardEvent, useLayoutEffect, useRef } from 'react'
import { create } from 'zustand'
import { Button } from '../Button.tsx'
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
      useBoxes.setState(({ boxes }) => ({ boxes: boxes.filter((other) => other !== shown) }))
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
  const enterButton = useRef<HTMLButtonElement>(null)
  // The next box takes the place of the last one, and finds the focus on the button that answered that.
  useLayoutEffect(() => {
    const button = enterButton.current
    if (box && button?.parentElement?.contains(document.activeElement)) button.focus()
  }, [box])
  return (
    <AlertDialog.Root open={Boolean(box)} onOpenChange={(isOpen) => !isOpen && box?.answer(false)}>
      <AlertDialog.Portal>
        <Shade className="z-60" />
        <AlertDialog.Popup
          initialFocus={enterButton}
          onKeyDown={ignoreHeldEnter}
          className="fixed inset-0 z-60 m-auto h-fit w-[420px] rounded-dialog bg-sheet px-6 pt-5 pb-4 shadow-dialog outline-none"
        >
          <AlertDialog.Title className="sr-only">
            {shown?.kind === 'question' ? '请确认' : '提示'}
          </AlertDialog.Title>
          <AlertDialog.Description className="max-h-[60vh] overflow-y-auto text-pretty wrap-anywhere whitespace-pre-wrap">
            {shown?.text}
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

/** The press that brought up the question must not answer it. */
function ignoreHeldEnter(event: KeyboardEvent) {
  if (event.repeat && event.key === 'Enter') event.preventDefault()
}
