/*
 * Checks what tellOutcome writes to the message line for each way an action can end. A scripted
 * desktop answers the backup request, and listTold runs the action and gathers what was told.
 */
import { expect, test, vi } from 'vitest'
import { scriptDesktop } from '../../state/requests/bridge.fake.ts'
import { bridge, setDesktopObjects } from '../../state/requests/bridge.ts'
import { succeeded } from '../../state/requests/replies.ts'
import { good, type Tell, tellOutcome } from './tellOutcome.ts'

/**
 * Answers each call of tell in order as "tone text"; a call that clears the line stays null.
 */
async function listTold() {
  const tell = vi.fn<Tell>()
  await tellOutcome(tell, { failed: '备份失败', withoutDesktop: '请使用桌面客户端' }, async () => {
    const { directoryPath } = await succeeded(bridge.api.backup.create({ ledgerId: 1 }))
    return good(`已备份到 ${directoryPath}`)
  })
  return tell.mock.calls.map(([message]) => message && `${message.tone} ${message.text}`)
}

test.each([
  ['a success', { success: true, directoryPath: 'D:' }, ['good 已备份到 D:']],
  ['a refusal', { success: false, error: '无权访问' }, ['bad 无权访问']],
  ['a refusal without words', { success: false }, ['bad 备份失败']],
  ['a broken request', () => Promise.reject(new Error('数据库忙')), ['bad 数据库忙']],
  ['a closed dialog', { success: false, cancelled: true }, []],
])('the line is cleared, and tells of %s', async (_, reply, told) => {
  scriptDesktop({ 'backup:create': reply })
  expect(await listTold()).toEqual([null, ...told])
})

// No null comes first here, since tellOutcome returns before it clears the line.
test('in an ordinary browser the action is not begun', async () => {
  setDesktopObjects({})
  expect(await listTold()).toEqual(['bad 请使用桌面客户端'])
})
