/*
 * Lays out the account page: the form for a new user, the table of users and the message of the
 * last action. It calls `useUsers` once and passes the result down, so the form and the rows share
 * the same lists, saving states and message.
 */
import { BusyState, Cell, EmptyState, HeadCell, MessageLine, Page, PageHead, Table } from '../../ui/index.ts'
import { NewUserForm } from './NewUserForm.tsx'
import { UserRow } from './UserRow.tsx'
import { useUsers } from './useUsers.ts'

/** Where an administrator makes accounts and says what each of them may do. */
export function UserManagement() {
  // A second call further down would hold lists of its own, which a reload here would not refresh.
  const users = useUsers()
  return (
    <Page>
      <PageHead title="账号管理" />
      <NewUserForm ledgers={users.ledgers} isCreating={users.isCreating} create={users.create} />
      <Table>
        <thead>
          <tr>
            <HeadCell className="min-w-24">登录名</HeadCell>
            <HeadCell className="min-w-24">真实姓名</HeadCell>
            <HeadCell>角色</HeadCell>
            <HeadCell>功能权限</HeadCell>
            <HeadCell className="w-full">账套权限</HeadCell>
            <HeadCell>操作</HeadCell>
          </tr>
        </thead>
        <tbody>
          {users.users.map((user) => (
            <UserRow key={user.id} user={user} users={users} />
          ))}
          {users.users.length === 0 && (
            <tr>
              <Cell colSpan={6}>{users.isLoading ? <BusyState /> : <EmptyState>暂无用户</EmptyState>}</Cell>
            </tr>
          )}
        </tbody>
      </Table>
      <MessageLine message={users.message} />
    </Page>
  )
}
