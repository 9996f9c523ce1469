import { useState } from 'react'
import type { LegacyIpcResult } from '../../../shared/contracts/reply.ts'
import type { CreateUserPayload, UserOutput } from '../../../shared/contracts/requests/auth.ts'
import { failureText } from '../../state/failures/failureText.ts'
import { type LedgerRow, useLedgerStore } from '../../state/ledgers/ledgerStore.ts'
import { bridge } from '../../state/requests/bridge.ts'
import { useLatestRequest } from '../../state/requests/latestRequest.ts'
import { useLoadWhenShown } from '../../state/requests/useLoadWhenShown.ts'
import { useSingleAction } from '../../state/requests/useSingleAction.ts'
import { useAuthStore } from '../../state/user/authStore.ts'
import type { Message } from '../../ui/index.ts'
import type { Grants } from './grants.ts'

export interface Users {
  users: UserOutput[]
  /** All that can be granted. */
  ledgers: LedgerRow[]
  /** Nothing has been read yet. */
  isLoading: boolean
  /** How the last action ended. */
  message: Message | null
  isCreating: boolean
  /** Whose permissions and whose password are on their way: one at a time each. */
  savingPermissionsOf: number | null
  savingPasswordOf: number | null
  /** These tell whether it has worked. */
  create: (user: CreateUserPayload) => Promise<boolean>
  savePermissions: (user: UserOutput, grants: Grants) => Promise<boolean>
  savePassword: (user: UserOutput, password: string) => Promise<boolean>
  deleteUser: (user: UserOutput) => Promise<boolean>
}

interface Lists {
  users: UserOutput[]
  ledgers: LedgerRow[]
}

/** The accounts, and all that an administrator does with them. */
export function useUsers(): Users {
  const [lists, setLists] = useState(startLists)
  const [message, setMessage] = useState<Message | null>(null)
  const creation = useSingleAction<'create'>()
  // These are named by the id of their user.
  const permissionChange = useSingleAction<number>()
  const passwordChange = useSingleAction<number>()
  const deletion = useSingleAction<number>()
  const [isLoading, setLoading] = useState(bridge.isDesktop)
  const begin = useLatestRequest()

  function fail(failure: unknown, fallback: string): false {
    setMessage({ tone: 'bad', text: failureText(failure, fallback) })
    return false
  }

  async function load() {
    if (!bridge.isDesktop) return
    const counts = begin()
    try {
      const [users, ledgers] = await Promise.all([bridge.api.auth.listUsers(), bridge.api.ledger.list()])
      if (counts()) setLists({ users, ledgers })
    } catch (error) {
      if (counts()) fail(error, '获取用户失败')
    } finally {
      if (counts()) setLoading(false)
    }
  }

  // A ledger made or deleted in the header can be granted, or no longer, at once.
  const ledgerIds = useLedgerStore((state) => state.ledgers.map(({ id }) => id).join())
  useLoadWhenShown(ledgerIds, load)

  async function attempt(request: () => Promise<LegacyIpcResult>, success: string, fallback: string) {
    setMessage(null)
    try {
      const reply = await request()
      if (!reply.success) return fail(reply, fallback)
      setMessage({ tone: 'good', text: success })
      return true
    } catch (error) {
      return fail(error, fallback)
    }
  }

  return {
    ...lists,
    isLoading,
    message,
    isCreating: creation.running !== null,
    savingPermissionsOf: permissionChange.running,
    savingPasswordOf: passwordChange.running,

    async create(user) {
      if (!bridge.isDesktop) return fail(null, '浏览器预览模式不支持账号管理')
      if (!user.username) return fail(null, '登录名不能为空')
      const done = await creation.run('create', () =>
        attempt(() => bridge.api.auth.createUser(user), '用户创建成功', '创建用户失败'),
      )
      if (done) load()
      return done === true
    },

    async savePermissions(user, grants) {
      if (!bridge.isDesktop) return false
      const changes = { id: user.id, ...grants }
      const done = await permissionChange.run(user.id, () =>
        attempt(() => bridge.api.auth.updateUser(changes), '权限已更新', '保存权限失败'),
      )
      if (done) {
        setLists((last) => ({
          ...last,
          users: last.users.map((one) => (one.id === user.id ? { ...one, ...grants } : one)),
        }))
        load()
      }
      return done === true
    },

    async savePassword(user, password) {
      if (!bridge.isDesktop) return false
      const success = password ? '密码修改成功' : '密码已设为空'
      const done = await passwordChange.run(user.id, () =>
        attempt(() => bridge.api.auth.updateUser({ id: user.id, password }), success, '密码修改失败'),
      )
      return done === true
    },

    async deleteUser(user) {
      if (!bridge.isDesktop) return false
      const done = await deletion.run(user.id, () =>
        attempt(() => bridge.api.auth.deleteUser(user.id), '用户删除成功', '删除失败'),
      )
      if (done) load()
      return done === true
    },
  }
}

/** An administrator's ledgers are known already: the form stands in its full height from the first moment. */
function startLists(): Lists {
  const isAdmin = useAuthStore.getState().user?.isAdmin
  return { users: [], ledgers: isAdmin ? useLedgerStore.getState().ledgers : [] }
}
