/*
 * Checks how replies of the main process become the words and the tone that the user sees. A
 * scripted desktop answers the request, and the action's send is called directly, without a
 * button.
 */
import { expect, test } from 'vitest'
import { scriptDesktop } from '../../state/requests/bridge.fake.ts'
import { ARCHIVES, BACKUPS, deleteRecord, validateRecord } from './packageActions.ts'

// The last two replies both fail, but just the one that carries `valid` comes from a validation
// that ran, so it alone of the two has the lists read anew.
test.each([
  [{ success: true, valid: true }, 'good', '账套备份校验通过。', true],
  [{ success: false, valid: false, error: '校验值不一致' }, 'bad', '校验值不一致', true],
  [{ success: false }, 'bad', '账套备份校验失败', false],
])('a validation that answers %j is told as %s', async (reply, tone, text, hasChanged) => {
  scriptDesktop({ 'backup:validate': reply })
  expect(await validateRecord(BACKUPS, 1).send()).toEqual({ message: { tone, text }, hasChanged })
})

/**
 * A deletion that removed everything; the cases change single fields of it.
 */
const WHOLE = { deletedPhysicalPackage: true, keptPaths: [], isListMissing: false }

// Kept paths outweigh a missing package: with both, the text tells of the remaining content and
// not of an empty record.
test.each([
  [{}, '旧版本电子档案及其实体包已删除。'],
  [{ isListMissing: true }, '旧版本电子档案及其实体包已删除。'],
  [{ keptPaths: ['a', 'b'] }, '旧版本电子档案及其实体包已删除。文件夹中不属于它的内容已保留：a、b'],
  [{ keptPaths: ['a'], isListMissing: true }, '归档记录已删除。文件夹中其余内容已保留：a'],
  [{ keptPaths: ['a'], deletedPhysicalPackage: false }, '归档记录已删除。文件夹中其余内容已保留：a'],
  [{ deletedPhysicalPackage: false }, '路径下档案包已不存在，空壳记录已删除。'],
])('a deletion that answers %j is told as %s', async (reply, text) => {
  scriptDesktop({ 'archive:delete': { success: true, ...WHOLE, ...reply } })
  expect(await deleteRecord(ARCHIVES, 1, '').send()).toMatchObject({ message: { tone: 'good', text } })
})
