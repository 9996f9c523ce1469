/*
 * Gives the settings pages their common frame and the small blocks they are built from. Nothing
 * here keeps state: values, messages and callbacks come from the page, and a change goes back to
 * it through the callback it passed in.
 */
import { Save } from 'lucide-react'
import type { ReactNode } from 'react'
import {
  Button,
  type Message,
  MessageLine,
  Page,
  PageHead,
  Select,
  type SelectOption,
} from '../../ui/index.ts'

interface SettingsPageProps {
  title: string
  isSaving: boolean
  onSave: () => void
  message: Message | null
  children: ReactNode
}

/** Panels of settings above a line that is always in sight: how the last action ended, and the button that saves. */
export function SettingsPage({ title, isSaving, onSave, message, children }: SettingsPageProps) {
  // The panels scroll in their own area, which min-h-0 allows to shrink, while the line below
  // keeps its height. The button comes first in the markup, and flex-row-reverse puts it on the
  // right.
  return (
    <Page>
      <PageHead title={title} />
      <div className="flex min-h-0 flex-col gap-3 overflow-y-auto">{children}</div>
      <div className="flex shrink-0 flex-row-reverse items-center gap-4">
        <Button kind="primary" icon={Save} busy={isSaving} busyText="保存中..." onClick={onSave}>
          保存
        </Button>
        <MessageLine message={message} className="min-w-0 flex-1 wrap-anywhere" />
      </div>
    </Page>
  )
}

export function Caption({ title, help }: { title: string; help: string }) {
  return (
    <div className="min-w-0">
      <h3 className="font-semibold">{title}</h3>
      <p className="mt-0.5 text-note text-muted">{help}</p>
    </div>
  )
}

/**
 * Value, options and callback share one type, so a page with literal options gets one of those
 * literals back and not just any string.
 */
interface ChoiceProps<Value> {
  title: string
  help: string
  value: Value
  options: readonly SelectOption<Value>[]
  onValueChange: (value: Value) => void
}

/** Side by side their lists stand on one line, however long the help is. */
export function Choice<Value extends string>({ title, help, ...select }: ChoiceProps<Value>) {
  // The caption is a heading and not a label element, so the select needs the title as its
  // accessible name too.
  return (
    <div className="flex min-w-0 flex-col justify-between gap-2">
      <Caption title={title} help={help} />
      <Select aria-label={title} {...select} />
    </div>
  )
}

export function InfoCard({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="flex min-w-0 flex-col gap-0.5 rounded-control bg-ground px-3 py-2 text-note text-muted">
      <h4 className="text-body font-semibold text-ink">{title}</h4>
      {children}
    </section>
  )
}
