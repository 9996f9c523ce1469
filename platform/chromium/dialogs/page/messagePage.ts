/*
 * Shows a message as an alert panel and reports which button the user chose, as an index into the
 * job's labels. A click and Escape take the same way through `press`, so the asker receives one
 * kind of answer.
 */
import type { MessageBoxOptions } from '../../../dialogs.ts'
import type { PageKit } from './pageKit.ts'

export type MessageJob = Required<MessageBoxOptions>

/** A message with its buttons. Runs in the page. */
export function showMessagePage(kit: PageKit, job: MessageJob): void {
  const press = (index: number) => kit.ask({ kind: 'answer', value: index })
  const buttons = job.buttons.map((label, index) =>
    kit.button(label, index === job.defaultId ? 'primary' : 'plain', () => press(index)),
  )
  const sign = kit.build('span', { class: `sign ${job.type}` }, kit.icon(job.type))
  document.body.append(
    kit.build(
      'main',
      { class: 'panel message', role: 'alertdialog', 'aria-labelledby': 'title', 'aria-describedby': 'text' },
      kit.build('h1', { id: 'title' }, sign, job.title),
      kit.build('p', { id: 'text', class: 'selectable' }, job.message),
      kit.build('div', { class: 'buttons' }, ...buttons),
    ),
  )
  kit.handleKeys(() => press(job.cancelId))
  // Only an element in the document takes the focus, hence after the append. An index without a
  // button, such as -1, focuses nothing.
  buttons[job.defaultId]?.focus()
}
