/*
 * Works the dialogs as a user does, with keys and clicks in a headless browser, and checks both
 * what they show and what their promises give. All tests share one platform, one window and one
 * folder on disk, so what a test creates there remains for the next. A test starts a dialog
 * without awaiting it, waits for a text that proves it is ready, presses keys and only then awaits
 * the answer. No dialog may be left open, since the next test looks for its own in the same page.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { basename, join, resolve } from 'node:path'
import type { Frame, KeyInput, Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { drivePage } from '../../../test/support/pageDriver.ts'
import { createSuiteFolder } from '../../../test/support/temporaryFolder.ts'
import type { AppWindow } from '../../windows.ts'
import { type ChromiumPlatform, createChromiumPlatform } from '../chromiumPlatform.ts'

const folder = createSuiteFolder()
const documents = join(folder, '文档')
const filters = [{ name: 'Excel 工作簿', extensions: ['xlsx'] }]
let platform: ChromiumPlatform
let window: AppWindow
let page: Page

beforeAll(async () => {
  mkdirSync(join(documents, '2026', '一月'), { recursive: true })
  // One name serves for the question about replacing; the other shows the tests that the list has
  // been filled.
  for (const name of ['余额表.xlsx', '明细账.xlsx']) writeFileSync(join(documents, name), '')
  const uiFolder = join(folder, 'ui')
  mkdirSync(join(uiFolder, 'renderer'), { recursive: true })
  writeFileSync(join(uiFolder, 'renderer', 'index.html'), '<title>凭证</title><input id="summary" autofocus>')
  platform = createChromiumPlatform({
    appData: folder,
    documents,
    executable: join(folder, 'zelk-accounting'),
    isDevelopment: false,
    isPackaged: true,
    title: '凭证',
    uiFolder,
    iconFile: resolve(import.meta.dirname, '../../../resources/icon.svg'),
    bridges: { main: '', printPreview: '' },
    headless: true,
  })
  // Shown and with the main bridge, so the window counts as one for the screen, though headless
  // mode displays nothing.
  window = platform.windows.create({ width: 1024, height: 700, show: true, bridge: 'main' })
  await window.load({ ui: 'main' })
  page = await drivePage(platform.engine, window)
})

afterAll(async () => {
  await platform.close()
})

/** The dialog over the page, once it shows the text. */
async function seeDialog(text: string): Promise<Frame> {
  const frame = await page.waitForFrame((one) => one.url().startsWith('https://dialog.invalid/'))
  await frame.waitForSelector(`body ::-p-text(${text})`)
  return frame
}

/** What the dialog answered, once it has left the page. */
async function whenAnswered<Answer>(dialog: Promise<Answer>): Promise<Answer> {
  const answer = await dialog
  // A dialog over the page is a frame of it; a single frame means that only the page itself is
  // left.
  await vi.waitFor(() => expect(page.frames()).toHaveLength(1))
  return answer
}

/**
 * The last key may close the dialog, and the browser then never says that it has arrived. It is let go all the same: the
 * next dialog takes a key that is still held down for no answer.
 */
async function press(...keys: KeyInput[]): Promise<void> {
  const last = keys.pop()!
  for (const key of keys) await page.keyboard.press(key)
  page.keyboard.down(last).catch(() => {})
  page.keyboard.up(last).catch(() => {})
}

test('saving over an existing file asks first, and the focus returns to where it was', async () => {
  await page.focus('#summary')
  const saved = platform.dialogs.saveFile(window, { defaultPath: '余额表.xlsx', filters })
  await seeDialog('明细账.xlsx')
  await press('Enter')
  await seeDialog('替换现有文件')
  // Enter takes the default button, which replaces nothing and leads back to the file dialog.
  await press('Enter')
  await seeDialog('保存')
  await press('Enter')
  await seeDialog('替换现有文件')
  // The arrow moves to the other button, the one that replaces the file.
  await press('ArrowRight', 'Enter')
  expect(await whenAnswered(saved)).toBe(join(documents, '余额表.xlsx'))
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('summary')
})

test('a file is found by typing, also with an input method, and Escape cancels', async () => {
  const opened = platform.dialogs.openFile(window, { filters })
  const dialog = await seeDialog('明细账.xlsx')
  const session = await page.createCDPSession()
  // Leaves a composition of four letters open with the caret at its end. Enter and Escape then
  // belong to the input method and must neither choose a file nor close the dialog.
  await session.send('Input.imeSetComposition', { text: 'ming', selectionStart: 4, selectionEnd: 4 })
  await page.keyboard.press('Enter')
  await page.keyboard.press('Escape')
  await session.send('Input.insertText', { text: '明' })
  // Enter has to wait until the typed character has picked a row.
  await dialog.waitForSelector('[aria-selected=true]')
  await press('Enter')
  expect(await whenAnswered(opened)).toBe(join(documents, '明细账.xlsx'))

  const cancelled = platform.dialogs.openFile(window, { filters })
  await seeDialog('明细账.xlsx')
  await press('Escape')
  expect(await whenAnswered(cancelled)).toBeNull()
})

test('a folder that cannot be opened says so and leaves the list; a new one can be made and chosen', async () => {
  const chosen = platform.dialogs.chooseFolder(window, { canCreateFolder: true })
  await seeDialog('2026')
  await page.keyboard.type('/没有')
  await press('Enter')
  await seeDialog('找不到')
  // The list of the old folder must still be there after the failed attempt.
  const dialog = await seeDialog('2026')
  await dialog.click('::-p-text(新建文件夹)')
  await page.keyboard.type('二月')
  await press('Enter')
  // The first Enter made the folder and went into it, as the button's text shows; the second
  // chooses it.
  await seeDialog('选择“二月”')
  await press('Enter')
  expect(await whenAnswered(chosen)).toBe(join(documents, '二月'))
})

test('Backspace in the empty field goes up a folder, but never takes a file that is to be saved along', async () => {
  const chosen = platform.dialogs.chooseFolder(window, {})
  await seeDialog('2026')
  await press('Backspace')
  // One step up from the documents lies the suite's folder, so the button now bears that name.
  await seeDialog(`选择“${basename(folder)}”`)
  await press('Enter')
  expect(await whenAnswered(chosen)).toBe(folder)

  const saved = platform.dialogs.saveFile(window, { defaultPath: '总账', filters })
  await seeDialog('明细账.xlsx')
  await press('Backspace', 'Backspace')
  await page.keyboard.type('科目余额表')
  await press('Enter')
  // Still in the documents in spite of the Backspaces, and with the extension of the filter, which
  // was not typed.
  expect(await whenAnswered(saved)).toBe(join(documents, '科目余额表.xlsx'))
})

test('a message answers the default button to Enter and the cancelling one to Escape; Tab stays inside', async () => {
  const options = {
    type: 'question',
    title: '关闭凭证',
    message: '有未保存的修改',
    buttons: ['保存', '放弃', '取消'],
    defaultId: 1,
    cancelId: 2,
  } as const
  // Tab starts at the default button 1 and goes on to 2, then round to 0 rather than out of the
  // dialog.
  for (const [keys, answer] of [
    [['Enter'], 1],
    [['Escape'], 2],
    [['Tab', 'Tab', 'Enter'], 0],
  ] as const) {
    // The constant's list is read-only, so each call gets a copy of its own.
    const shown = platform.dialogs.showMessage(window, { ...options, buttons: [...options.buttons] })
    await seeDialog('有未保存的修改')
    await press(...keys)
    expect(await whenAnswered(shown)).toBe(answer)
  }
})

test('a new password is asked twice, without a window', async () => {
  const asked = platform.dialogs.askNewPassword({ title: '设置密码', message: '请为管理员设置密码' })
  // Without a window there is no page to lie over: the dialog is a page itself and is sought among
  // the browser's targets, not among the frames.
  const target = await page
    .browser()
    .waitForTarget((one) => one.type() === 'page' && one.url().startsWith('https://dialog.invalid/'))
  const dialog = (await target.page())!
  await dialog.waitForSelector('#second')
  // Decoding rejects if the icon can't be loaded as a picture.
  await dialog.$eval('link[rel=icon]', ({ href }) => Object.assign(new Image(), { src: href }).decode())
  await dialog.keyboard.press('Enter')
  await dialog.waitForSelector('::-p-text(请输入密码)')
  await dialog.type('#first', '甲1')
  await dialog.type('#second', '甲2')
  await dialog.keyboard.press('Enter')
  await dialog.waitForSelector('::-p-text(两次输入的密码不一致)')
  // Typed without choosing a field: this matches the first password only if the second field has
  // the focus and its old text gives way.
  await dialog.keyboard.type('甲1')
  // Not awaited, because the page closes with its answer and the key press may never be confirmed.
  dialog.keyboard.press('Enter').catch(() => {})
  expect(await asked).toBe('甲1')
  // The dialog's own page must not appear among the application's windows.
  expect(platform.windows.list()).toEqual([window])
})
