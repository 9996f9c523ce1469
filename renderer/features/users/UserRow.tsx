/*
 * Shows one user with boxes for permissions and ledgers, a password form and a delete button.
 * Ticks gather in `edits` and are laid over the stored rights for display; `savePermissions` gets
 * only the edits. When the stored user changes, edits that it already contains fall away.
 */
import { useState } from 'react'
import type { UserOutput } from '../../../shared/contracts/requests/auth.ts'
import { useUnsaved } from '../../state/workspace/editNotices.ts'
import { Button, Cell, Row, useLate } from '../../ui/index.ts'
import { applyEdits, keepEdits, NO_EDITS, type Right } from './grants.ts'
import { LedgerChoice } from './LedgerChoice.tsx'
import { PasswordForm } from './PasswordForm.tsx'
import { PermissionChoice } from './PermissionChoice.tsx'
import type { Users } from './useUsers.ts'

/** A user with what was changed and not yet saved. The edits live as long as the row. */
export function UserRow({ user, users }: { user: UserOutput; users: Users }) {
  const [edits, setEdits] = useState(NO_EDITS)
  const kept = keepEdits(edits, user, users.ledgers)
  // Setting state while rendering is sound only because `keepEdits` returns the same Map when
  // nothing drops out; a new one each time would render without end. Example: ledger 3 was ticked
  // and saved, the user now holds it, so that edit goes and the next pass finds nothing to drop.
  if (kept !== edits) setEdits(kept)
  const grants = applyEdits(user, kept)
  const isSaving = users.savingPermissionsOf === user.id
  // True for a long save in any row. It disables the save buttons of the others, while this row's
  // own shows that it is busy.
  const isAnySavingLong = useLate(users.savingPermissionsOf !== null)
  const selector = `[data-user-id="${user.id}"] input`
  useUnsaved(`账号管理 · ${user.username} 的权限`, kept.size > 0, isSaving, selector)

  // Built on `kept`, so that an edit already dropped does not come back.
  const toggle = (right: Right, isGranted: boolean) => setEdits(new Map(kept).set(right, isGranted))

  /** The button goes with its row: the focus goes on to a harmless field of the next one. */
  async function remove(button: HTMLElement) {
    const row = button.closest('tr')
    // Looked up before the request, while the row is surely still in the table. The last row falls
    // back on the one before it.
    const next = row?.nextElementSibling ?? row?.previousElementSibling
    const isDone = await users.deleteUser(user)
    // If the user has moved the focus elsewhere in the meantime, it stays there.
    if (isDone && document.activeElement === button)
      next?.querySelector<HTMLElement>('[name="new-password"]')?.focus()
  }

  // An administrator has every right, so words stand in place of the boxes and there is no delete
  // button. The password can still be changed.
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
            <PermissionChoice grants={grants} onToggle={toggle} />
          </div>
        )}
      </Cell>
      <Cell>
        {user.isAdmin ? (
          <span className="text-muted">全部账套</span>
        ) : (
          <div className="flex flex-col items-start gap-2">
            {users.ledgers.length > 0 ? (
              <LedgerChoice ledgers={users.ledgers} grants={grants} onToggle={toggle} />
            ) : (
              <span className="text-faint">暂无账套</span>
            )}
            <Button
              busy={isSaving}
              busyText="保存中..."
              disabled={isAnySavingLong && !isSaving}
              onClick={() => users.savePermissions(user, kept)}
            >
              保存权限
            </Button>
          </div>
        )}
      </Cell>
      <Cell>
        <PasswordForm user={user} users={users}>
          {!user.isAdmin && (
            <Button
              kind="dangerPlain"
              className="ml-auto"
              disabled={isSaving || users.savingPasswordOf === user.id}
              onClick={({ currentTarget }) => remove(currentTarget)}
            >
              删除
            </Button>
          )}
        </PasswordForm>
      </Cell>
    </Row>
  )
}
