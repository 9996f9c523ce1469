import { type FormEvent, useState } from 'react'
import type { UserOutput } from '../../../shared/contracts/requests/auth.ts'
import { type EditNotice, useEditNotices } from '../../state/editNotices.ts'
import { Button, Cell, PasswordInput, Row, useLate } from '../../ui/index.ts'
import { type Grants, keepEdits, storedGrants, toggleLedger, togglePermission } from './grants.ts'
import { LedgerChoice } from './LedgerChoice.tsx'
import { PermissionChoice } from './PermissionChoice.tsx'
import type { Users } from './useUsers.ts'

/** A user with what was changed and not yet saved. The edits live as long as the row. */
export function UserRow({ user, users }: { user: UserOutput; users: Users }) {
  const [grants, isEdited, setEdits] = useGrantsOf(user, users)
  const [password, setPassword] = useState('')
  const isSavingPermissions = users.savingPermissionsOf === user.id
  const isSavingPassword = users.savingPasswordOf === user.id
  const showsSavingPermissions = useLate(users.savingPermissionsOf !== null)
  const showsSavingPassword = useLate(isSavingPassword)

  const place = `[data-user-id="${user.id}"]`
  const notices: EditNotice[] = []
  if (isEdited || isSavingPermissions) {
    const label = `账号管理 · ${user.username} 的权限`
    notices.push({ label, saving: isSavingPermissions, selector: `${place} input` })
  }
  if (password || isSavingPassword) {
    const label = `账号管理 · ${user.username} 的密码`
    notices.push({ label, saving: isSavingPassword, selector: `${place} [name="new-password"]` })
  }
  useEditNotices(notices)

  async function savePassword(text: string) {
    if (await users.savePassword(user, text)) setPassword('')
  }

  function submitPassword(event: FormEvent) {
    event.preventDefault()
    savePassword(password)
  }

  return (
    <Row data-user-id={user.id} className="*:py-2.5 *:align-top">
      <Cell className="font-semibold wrap-anywhere">{user.username}</Cell>
      <Cell className="wrap-anywhere">{user.realName}</Cell>
      <Cell className="whitespace-nowrap">{user.isAdmin ? '管理员' : '普通用户'}</Cell>
      <Cell>
        {user.isAdmin ? (
          <span className="text-muted">全部权限</span>
        ) : (
          <div className="flex flex-col items-start gap-1.5 whitespace-nowrap">
            <PermissionChoice
              permissions={grants.permissions}
              onToggle={(key) => setEdits(togglePermission(grants, key))}
            />
          </div>
        )}
      </Cell>
      <Cell>
        {user.isAdmin ? (
          <span className="text-muted">全部账套</span>
        ) : (
          <div className="flex flex-col items-start gap-2">
            {users.ledgers.length > 0 ? (
              <LedgerChoice
                ledgers={users.ledgers}
                ledgerIds={grants.ledgerIds}
                onToggle={(id) => setEdits(toggleLedger(grants, id))}
              />
            ) : (
              <span className="text-faint">暂无账套</span>
            )}
            <Button
              busy={isSavingPermissions}
              busyText="保存中..."
              disabled={showsSavingPermissions && !isSavingPermissions}
              onClick={() => users.savePermissions(user, grants)}
            >
              保存权限
            </Button>
          </div>
        )}
      </Cell>
      <Cell>
        <form onSubmit={submitPassword} className="flex gap-2">
          <PasswordInput
            name="new-password"
            autoComplete="new-password"
            placeholder="新密码"
            className="w-[130px]"
            disabled={showsSavingPassword}
            value={password}
            onValueChange={setPassword}
          />
          <Button type="submit" busy={isSavingPassword} busyText="保存中..." disabled={password === ''}>
            保存密码
          </Button>
        </form>
        <div className="mt-2 flex justify-between gap-2">
          <Button disabled={showsSavingPassword} onClick={() => savePassword('')}>
            设为空密码
          </Button>
          {!user.isAdmin && (
            <Button
              kind="dangerPlain"
              disabled={isSavingPermissions || isSavingPassword}
              // The second press of a double click would find the next user's button in this place.
              onClick={({ detail }) => detail <= 1 && users.deleteUser(user)}
            >
              删除
            </Button>
          )}
        </div>
      </Cell>
    </Row>
  )
}

/** The grants on show: what is stored, until the user changes it. */
function useGrantsOf(user: UserOutput, { ledgers }: Users) {
  const stored = storedGrants(user)
  const [edits, setEdits] = useState<Grants | null>(null)
  const kept = keepEdits(edits, stored, ledgers)
  if (kept !== edits) setEdits(kept)
  return [kept ?? stored, kept !== null, setEdits] as const
}
