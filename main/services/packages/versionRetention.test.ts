/*
 * Tries the guard on a family of three ids, newest first.
 */
import { expect, test } from 'vitest'
import { assertHistoricalVersionDeletable } from './versionRetention.ts'

test('only older versions may be deleted', () => {
  expect(() => assertHistoricalVersionDeletable(7, [9, 7, 3], '备份')).not.toThrow()
  expect(() => assertHistoricalVersionDeletable(3, [9, 7, 3], '备份')).not.toThrow()
  expect(() => assertHistoricalVersionDeletable(9, [9, 7, 3], '备份')).toThrow(
    '请保留最新备份，仅允许删除旧版本',
  )
  // 5 is not in the family, so it fails before the comparison with the newest, 9.
  expect(() => assertHistoricalVersionDeletable(5, [9, 7, 3], '归档')).toThrow('归档记录不存在')
})
