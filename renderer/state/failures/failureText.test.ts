/*
 * Checks the text that failureText makes of thrown errors and refusing replies, with "保存失败" as the
 * fallback for an empty error.
 */
import { expect, test } from 'vitest'
import { failureText } from './failureText.ts'

// Words around a database fault are kept. The reason "unposted" stays out, since errorDetails are
// read for FILE_OPERATION_FAILED only.
test.each([
  [new Error('账套已有业务数据'), '账套已有业务数据'],
  [{ success: false, error: '' }, '保存失败'],
  [{ error: 'UNIQUE constraint failed: subjects.ledger_id, subjects.code' }, '科目编码已存在，请换一个编码'],
  [
    { error: '保存失败：UNIQUE constraint failed: periods.period' },
    '保存失败：相同的记录已存在，请刷新后核对',
  ],
  [
    new Error('FOREIGN KEY constraint failed'),
    '该记录仍被其他数据使用，或关联的数据已被删除，请刷新后检查再操作',
  ],
  [{ error: '文件操作未完成', reason: '磁盘空间不足' }, '文件操作未完成。原因：磁盘空间不足'],
  [
    { error: '文件操作未完成', errorCode: 'FILE_OPERATION_FAILED', errorDetails: { reason: '磁盘空间不足' } },
    '文件操作未完成。原因：磁盘空间不足',
  ],
  [{ error: '不能结账', errorCode: 'CONFLICT', errorDetails: { reason: 'unposted' } }, '不能结账'],
])('%o is told as %s', (failure, text) => {
  expect(failureText(failure, '保存失败')).toBe(text)
})
