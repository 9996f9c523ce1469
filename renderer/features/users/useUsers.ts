import { useMemo, useState } from 'react'
import type { LegacyIpcResult } from '../../../shared/contracts/reply.ts'
import type { CreateUserPayload, UserOutput } from '../../../shared/contracts/requests/auth.ts'
import { type LedgerRow, useLedgerStore } from '../../state/ledgers/ledgerStore.ts'
import { bridge } from '../../state/requests/bridge.ts'
import { succeeded } from '../../state/requests/replies.ts'
import { useLatestAnswer } from '../../state/requests/useLatestAnswer.ts'
import { useIsTabShown } from '../../state/requests/useLoadWhenShown.ts'
import { useSingleAction } from '../../state/requests/useSingleAction.ts'
import { useAuthStore } from '../../state/user/authStore.ts'
import { bad, failureMessage, good, type Message, tellOutcome } from '../../ui/index.ts'
import { applyEdits, type GrantEdits, keepEdits, listChanges } from './grants.ts'

export interface Users {
  users: UserOutput[]
  /** These are all the ledgers that can be granted. */
  ledgers: LedgerRow[]
  /** Nothing has been read yet. */
  isLoading: boolean
  /** How the last action ended. */
  message: Message | null
  isCreating: boolean
  /** Whose permissions and whose password are on their way: one at a time each. */
  savingPermissionsOf: number | null
  savingPasswordOf: number | null
  /** Each of these answers whether the action has worked. */
  create: (user: CreateUserPayload) => Promise<boolean>
  savePermissions: (user: UserOutput, edits: GrantEdits) => Promise<boolean>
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
  // A ledger made or deleted in the header can be granted, or no longer, at once.
  const ledgerIds = useLedgerStore((state) => state.ledgers.map(({ id }) => id).join())
  // Others may have changed rights while another tab was in front.
  const isShown = useIsTabShown()
  const { answered, reload } = useLatestAnswer({
    question: useMemo(() => ({ ledgerIds, isShown }), [ledgerIds, isShown]),
    ask: readLists,
    onAnswer: setLists,
    onFailure: (error) => setMessage(failureMessage(error, '获取用户失败')),
  })

  function refuse(text: string): false {
    setMessage(bad(text))
    return false
  }

  async function attempt(request: () => Promise<LegacyIpcResult>, success: string, failed: string) {
    let isDone = false
    await tellOutcome(setMessage, { failed }, async () => {
      await succeeded(request())
      isDone = true
      return good(success)
    })
    return isDone
  }

  return {
    ...lists,
    isLoading: bridge.isDesktop && answered === null,
    message,
    isCreating: creation.running !== null,
    savingPermissionsOf: permissionChange.running,
    savingPasswordOf: passwordChange.running,

    async create(user) {
      if (!bridge.isDesktop) return refuse('浏览器预览模式不支持账号管理')
      if (!user.username) return refuse('登录名不能为空')
      const done = await creation.run('create', () =>
        attempt(() => bridge.api.auth.createUser(user), '用户创建成功', '创建用户失败'),
      )
      if (done) reload()
      return done === true
    },

    async savePermissions(user, edits) {
      if (!bridge.isDesktop) return false
      const done = await permissionChange.run(user.id, () =>
        attempt(() => sendEdits(user, edits), '权限已更新', '保存权限失败'),
      )
      if (done) {
        setLists((last) => ({
          ...last,
          users: last.users.map((one) => (one.id === user.id ? { ...one, ...applyEdits(one, edits) } : one)),
        }))
        reload()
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
      if (done) reload()
      return done === true
    },
  }
}

/** A list of rights is stored whole: the edits go into the one that the books hold now, not into that on the screen. */
async function sendEdits(user: UserOutput, edits: GrantEdits): Promise<LegacyIpcResult> {
  const { users, ledgers } = await readLists()
  const stored = users.find(({ id }) => id === user.id) ?? user
  const changes = listChanges(stored, keepEdits(edits, stored, ledgers))
  return bridge.api.auth.updateUser({ id: user.id, ...changes })
}

async function readLists(): Promise<Lists> {
  const [users, ledgers] = await Promise.all([bridge.api.auth.listUsers(), bridge.api.ledger.list()])
  return { users, ledgers }
}

/** An administrator's ledgers are known already: the form stands in its full height from the first moment. */
function startLists(): Lists {
  const isAdmin = useAuthStore.getState().user?.isAdmin
  return { users: [], ledgers: isAdmin ? useLedgerStore.getState().ledgers : [] }
}
