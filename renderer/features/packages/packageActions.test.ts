import { expect, test } from 'vitest'
import { scriptDesktop } from '../../state/requests/bridge.fake.ts'
import { BACKUPS, validateRecord } from './packageActions.ts'

test.each([
  [{ success: true, valid: true }, 'good', '账套备份校验通过。', true],
  [{ success: false, valid: false, error: '校验值不一致' }, 'bad', '校验值不一致', true],
  [{ success: false }, 'bad', '账套备份校验失败', false],
])('a validation that answers %j is told as %s', async (reply, tone, text, hasChanged) => {
  scriptDesktop({ 'backup:validate': reply })
  expect(await validateRecord(BACKUPS, 1).send()).toEqual({ message: { tone, text }, hasChanged })
})
