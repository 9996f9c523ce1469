/*
 * Holds the typed password for one user and sends it through `users.savePassword`. The saving
 * state is shared by all rows, so each form tells its own save from that of another row.
 */
import { type FormEvent, type ReactNode, useState } from 'react'
import type { UserOutput } from '../../../shared/contracts/requests/auth.ts'
import { useUnsaved } from '../../state/workspace/editNotices.ts'
import { Button, PasswordInput, useLate } from '../../ui/index.ts'
import type { Users } from './useUsers.ts'

interface PasswordFormProps {
  user: UserOutput
  users: Users
  /** Other buttons in its last line. */
  children: ReactNode
}

/** Gives a user another password, or none. */
export function PasswordForm({ user, users, children }: PasswordFormProps) {
  const [password, setPassword] = useState('')
  const isSaving = users.savingPasswordOf === user.id
  const isAnySavingLong = useLate(users.savingPasswordOf !== null)
  // The field closes only when this user's own save is taking long; a short one leaves it open.
  const isClosed = isSaving && isAnySavingLong
  // The row in `UserRow` carries the `data-user-id` that this looks for.
  const selector = `[data-user-id="${user.id}"] [name="new-password"]`
  useUnsaved(`账号管理 · ${user.username} 的密码`, password !== '', isSaving, selector)

  async function save(text: string) {
    // An empty text removes the password. Success also clears what was typed in the field; failure
    // leaves it.
    if (await users.savePassword(user, text)) setPassword('')
  }

  function submit(event: FormEvent) {
    event.preventDefault()
    save(password)
  }

  // While user 7's save takes long, user 8 can still type but not press the save button.
  return (
    <form onSubmit={submit} className="flex w-[220px] flex-wrap gap-2">
      <PasswordInput
        name="new-password"
        autoComplete="new-password"
        aria-label={`${user.username} 的新密码`}
        placeholder="新密码"
        className="w-[130px]"
        disabled={isClosed}
        value={password}
        onValueChange={setPassword}
      />
      <Button
        type="submit"
        busy={isSaving}
        busyText="保存中..."
        disabled={password === '' || (isAnySavingLong && !isSaving)}
      >
        保存密码
      </Button>
      <Button disabled={isClosed} onClick={() => save('')}>
        设为空密码
      </Button>
      {children}
    </form>
  )
}
