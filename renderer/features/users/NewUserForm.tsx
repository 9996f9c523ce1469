/*
 * Form for a new account: three texts, the permissions and the ledgers. Ticks are kept as edits on
 * top of `DEFAULT_GRANTS`, and each render works out from them the grants that are shown and sent.
 * Only a successful `create` empties the form.
 */
import { type FormEvent, useRef, useState } from 'react'
import { useUnsaved } from '../../state/workspace/editNotices.ts'
import { Button, PasswordInput, TextInput } from '../../ui/index.ts'
import { applyEdits, DEFAULT_GRANTS, keepEdits, NO_EDITS, type Right } from './grants.ts'
import { LedgerChoice } from './LedgerChoice.tsx'
import { PermissionChoice } from './PermissionChoice.tsx'
import type { Users } from './useUsers.ts'

const EMPTY = { username: '', realName: '', password: '' }

export function NewUserForm({
  ledgers,
  isCreating,
  create,
}: Pick<Users, 'ledgers' | 'isCreating' | 'create'>) {
  const nameField = useRef<HTMLInputElement>(null)
  const [texts, setTexts] = useState(EMPTY)
  const [edits, setEdits] = useState(NO_EDITS)
  // A ledger deleted while the form is open drops out here, and so does a box put back to its
  // default: ticking `audit` and unticking it again leaves nothing unsaved.
  const kept = keepEdits(edits, DEFAULT_GRANTS, ledgers)
  const grants = applyEdits(DEFAULT_GRANTS, kept)
  // The texts are compared untrimmed, so a single space already counts as typed.
  const isTyped = Object.values(texts).some((text) => text !== '')
  useUnsaved('账号管理 · 新建账号', isTyped || kept.size > 0, isCreating, '[name="new-username"]')

  // React needs a new Map to notice the change, and the shared `NO_EDITS` must not be altered.
  const toggle = (right: Right, isGranted: boolean) => setEdits(new Map(edits).set(right, isGranted))

  async function submit(event: FormEvent) {
    event.preventDefault()
    const { username, realName, password } = texts
    // The names are trimmed but the password goes as typed, since spaces may belong to it.
    // `grants` adds the full `permissions` and `ledgerIds`, defaults included.
    const done = await create({ username: username.trim(), realName: realName.trim(), password, ...grants })
    // After a failure everything typed stays for another try.
    if (!done) return
    setTexts(EMPTY)
    setEdits(NO_EDITS)
    // The cursor returns to the login name, ready for the next account.
    nameField.current?.focus()
  }

  return (
    <form
      onSubmit={submit}
      className="grid shrink-0 grid-cols-[auto_1fr] gap-x-4 gap-y-3 rounded-panel border border-line bg-ground p-4"
    >
      <div className="col-span-2 flex gap-2">
        <TextInput
          ref={nameField}
          className="w-[180px]"
          name="new-username"
          aria-label="登录名"
          placeholder="登录名"
          value={texts.username}
          onValueChange={(username) => setTexts({ ...texts, username })}
        />
        <TextInput
          className="w-[180px]"
          aria-label="真实姓名"
          placeholder="真实姓名"
          value={texts.realName}
          onValueChange={(realName) => setTexts({ ...texts, realName })}
        />
        <PasswordInput
          className="w-[180px]"
          autoComplete="new-password"
          aria-label="密码"
          placeholder="密码（可空）"
          value={texts.password}
          onValueChange={(password) => setTexts({ ...texts, password })}
        />
        <Button type="submit" kind="primary" busy={isCreating} className="ml-auto">
          新增用户
        </Button>
      </div>
      <h3 className="text-muted">功能权限</h3>
      <div className="flex flex-wrap gap-x-5 gap-y-1.5">
        <PermissionChoice prefix="权限：" grants={grants} onToggle={toggle} />
      </div>
      <h3 className="text-muted">账套权限</h3>
      {ledgers.length > 0 ? (
        <LedgerChoice columns={3} linesInSight={3.5} ledgers={ledgers} grants={grants} onToggle={toggle} />
      ) : (
        <p className="text-faint">当前暂无可分配账套。</p>
      )}
    </form>
  )
}
