/*
 * Drives the PDF export against fake windows and real temporary folders. Every test starts with a
 * target that already holds text, which shows whether an export replaced it or left it alone.
 * Besides the result, the tests check that no window and no page file outlives a rendering, be it
 * successful or failed.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { WindowsUnavailableError } from '../../../platform/windowsUnavailableError.ts'
import { createTestRuntime } from '../../../test/support/commandContext.ts'
import { provideFakeWindows } from '../../../test/support/fakeWindows.ts'
import { createTemporaryFolder } from '../../../test/support/temporaryFolder.ts'
import type { RuntimeContext } from '../../runtime/runtimeContext.ts'
import { writeHtmlSnapshotPdf } from './pagePdf.ts'
import { getPrintPagesRoot } from './printLocalResource.ts'

const UNAVAILABLE = '无法生成 PDF：Chromium PDF 引擎不可用，请在桌面主进程中执行报表 PDF 导出'
/**
 * Shaped like a system error of Node, so that the message is explained by its code and not by its
 * English text.
 */
const FULL_DISK = Object.assign(new Error('no space left'), { code: 'ENOSPC', syscall: 'write' })

let runtime: RuntimeContext
let target: string

beforeEach(() => {
  runtime = createTestRuntime(createTemporaryFolder())
  target = join(createTemporaryFolder(), '报表.pdf')
  writeFileSync(target, 'earlier')
})

test('the page is rendered unseen, and neither its window nor its file stays', async () => {
  let loaded = ''
  const windows = provideFakeWindows({
    load(page) {
      // The page has to be read while it loads, because its file is gone once the export returns.
      if ('file' in page) loaded = readFileSync(page.file, 'utf8')
    },
  })
  expect(await writeHtmlSnapshotPdf(runtime, target, '<p>报表</p>')).toBe(target)

  expect([loaded, readFileSync(target, 'utf8')]).toEqual(['<p>报表</p>', '%PDF-1.7'])
  expect(windows.created).toMatchObject([
    { options: { show: false, bridge: 'none' }, pdfs: [{ printBackground: true }] },
  ])
  expect([windows.list(), readdirSync(getPrintPagesRoot(runtime))]).toEqual([[], []])
})

// The class of the error decides: a WindowsUnavailableError from loading counts as a missing
// engine, anything else as failed output.
test.each([
  [
    { load: () => Promise.reject(new WindowsUnavailableError('没有浏览器')) },
    `${UNAVAILABLE}（没有浏览器）。`,
  ],
  [{ pdf: () => Promise.reject(new Error('gone')) }, '无法生成 PDF：Chromium PDF 输出失败：gone'],
  [{ pdf: () => Promise.reject(FULL_DISK) }, '无法生成 PDF：Chromium PDF 输出失败：磁盘空间不足'],
])('a failed rendering leaves the earlier file and nothing else: %#', async (answers, message) => {
  const windows = provideFakeWindows(answers)
  await expect(writeHtmlSnapshotPdf(runtime, target, '')).rejects.toHaveProperty('message', message)
  expect(readFileSync(target, 'utf8')).toBe('earlier')
  expect([windows.list(), readdirSync(getPrintPagesRoot(runtime))]).toEqual([[], []])
})

test('a folder in the place of the file is a failed output', async () => {
  provideFakeWindows()
  // The target itself is already a file, so the folder takes another name. Rendering succeeds here
  // and only the write fails.
  mkdirSync(`${target}2`)
  await expect(writeHtmlSnapshotPdf(runtime, `${target}2`, '')).rejects.toThrow(/PDF 输出失败：无法写入/)
})

// No fake windows are provided here, so there is no cause to add in brackets.
test('a process without a platform says so', async () => {
  await expect(writeHtmlSnapshotPdf(runtime, target, '')).rejects.toHaveProperty(
    'message',
    `${UNAVAILABLE}。`,
  )
})
