/*
 * Runs `prepareAndOpenPrintPreview` against a scripted desktop that gives a fixed reply to each
 * print request. The tests check the result the caller gets and whether the job was disposed of,
 * for each step that can fail, for a job that stays in preparation and for a browser without the
 * desktop.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { scriptDesktop } from '../state/requests/bridge.fake.ts'
import { setDesktopObjects } from '../state/requests/bridge.ts'
import { prepareAndOpenPrintPreview } from './printPreview.ts'

// Only one test fakes the timers; they are put back here even if it fails halfway.
afterEach(() => vi.useRealTimers())

const REQUEST = { type: 'report', snapshotId: 1 } as const
const PREPARED = { success: true, jobId: 'job-1' }
const READY = { success: true, status: 'ready', error: null }
const OPENED = { success: true }

// Each row holds a name, the replies to prepare, status and openPreview, and the expected error,
// with null for success.
test.each([
  ['a ready job', PREPARED, READY, OPENED, null],
  ['a refused request', { success: false, error: '无权访问' }, READY, OPENED, '无权访问'],
  ['a request without a job', { success: true }, READY, OPENED, '创建打印任务失败'],
  ['a lost job', PREPARED, { success: false }, OPENED, '获取打印任务状态失败'],
  [
    'a failed layout',
    PREPARED,
    { success: true, status: 'failed', error: '凭证不存在' },
    OPENED,
    '凭证不存在',
  ],
  ['a failed window', PREPARED, READY, { success: false }, '打开打印预览失败'],
])('%s', async (_, prepared, status, opened, error) => {
  const desktop = scriptDesktop({
    'print:prepare': prepared,
    'print:status': status,
    'print:openPreview': opened,
    'print:dispose': { success: true },
  })
  const result = await prepareAndOpenPrintPreview(REQUEST)
  expect(result).toEqual(error === null ? { success: true } : { success: false, error })
  const isDisposed = desktop.sent.some(([request]) => request === 'print:dispose')
  // Only a job that exists and was not shown is cleared away: a refused request has no `jobId`, so
  // nothing is sent for it.
  expect(isDisposed).toBe(error !== null && 'jobId' in prepared)
})

test('a job that never gets ready is given up after a minute', async () => {
  vi.useFakeTimers()
  const desktop = scriptDesktop({
    'print:prepare': PREPARED,
    'print:status': { success: true, status: 'preparing' },
    'print:dispose': { success: true },
  })
  const result = prepareAndOpenPrintPreview(REQUEST)
  // 600 polls with 100 ms after each make 60 000 ms, just enough to use up the last one.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await result).toEqual({ success: false, error: '打印任务生成超时，请缩小打印范围后重试' })
  expect(desktop.sent.at(-1)).toEqual(['print:dispose', 'job-1'])
})

test('an ordinary browser has no preview', async () => {
  setDesktopObjects({})
  expect(await prepareAndOpenPrintPreview(REQUEST)).toEqual({
    success: false,
    error: '浏览器预览模式不支持打印预览',
  })
})
