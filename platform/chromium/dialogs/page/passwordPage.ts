/*
 * Builds a form with two password fields and sends the password only when both are filled and
 * equal; cancelling sends a question of another kind. Complaints share one note below the fields,
 * which stays until the user types again.
 */
import type { PageKit } from './pageKit.ts'

export interface PasswordJob {
  title: string
  message: string
}

/** Asks twice for a new password. Runs in the page. */
export function showPasswordPage(kit: PageKit, job: PasswordJob): void {
  const field = (id: string) => kit.build('input', { id, type: 'password', autocomplete: 'off' })
  const first = field('first')
  const second = field('second')
  const note = kit.build('p', { class: 'note bad', role: 'alert' })

  // Selecting the field's content lets the next key replace the rejected entry.
  function complain(message: string, wrong: HTMLInputElement): void {
    note.textContent = message
    wrong.classList.add('wrong')
    wrong.focus()
    wrong.select()
  }

  // The first check that fails speaks alone: 'abc' and '' ask for the repetition, 'abc' and 'abd'
  // report the difference.
  function submit(): void {
    if (first.value === '') complain('请输入密码', first)
    else if (second.value === '') complain('请再次输入密码', second)
    else if (first.value !== second.value) complain('两次输入的密码不一致', second)
    else kit.ask({ kind: 'answer', value: first.value })
  }

  const cancel = () => kit.ask({ kind: 'cancel' })
  document.body.append(
    kit.build(
      'main',
      { class: 'panel password', role: 'dialog', 'aria-labelledby': 'title', 'aria-describedby': 'text' },
      kit.build('h1', { id: 'title' }, job.title),
      kit.build('p', { id: 'text' }, job.message),
      kit.build('label', { for: 'first' }, '新密码'),
      first,
      kit.build('label', { for: 'second' }, '再次输入新密码'),
      second,
      note,
      kit.build(
        'div',
        { class: 'buttons' },
        kit.button('取消', 'plain', cancel),
        kit.button('确定', 'primary', submit),
      ),
    ),
  )
  kit.handleKeys(cancel)
  // A difference concerns both fields, so typing in either one clears both marks.
  for (const input of [first, second]) {
    input.addEventListener('input', () => {
      note.textContent = ''
      first.classList.remove('wrong')
      second.classList.remove('wrong')
    })
    input.addEventListener('keydown', (event) => {
      if (event.key !== 'Enter' || kit.belongsToInput(event)) return
      // Enter in the first field moves on while the second is empty; otherwise it submits, which
      // also brings up the complaint about an empty first field.
      if (input === first && first.value !== '' && second.value === '') second.focus()
      else submit()
    })
  }
  first.focus()
}
