/*
 * Changes three settings and looks for each where it takes effect: the voucher word on a new
 * voucher, the start page after a sign-in, and the cropped photo as wallpaper. The last two are
 * checked after a restart on the same data folder, so they must have been stored. The crop is
 * judged by the colours at two points, first in the dialog and then in the saved picture.
 */
import { renameSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { choosePassword, createAppData, signIn, startDesktop } from '../support/desktop.ts'
import { paintUprightPhoto, readColours } from '../support/features/pictures.ts'

test('the voucher word, a start page and a cropped photo are there when they are needed', async () => {
  const appData = createAppData()
  const photo = join(appData, '竖拍.jpg')
  await paintUprightPhoto().toFile(photo)
  const desktop = await startDesktop(appData)
  await choosePassword(desktop)
  await signIn(desktop)
  const page = await desktop.mainPage()
  await desktop.press('新建账套')
  await desktop.type('账套名称', '晨光商贸')
  await desktop.press('确认创建')
  await desktop.see('晨光商贸（企业）')

  await desktop.press('系统设置')
  await desktop.press('系统参数设置')
  await desktop.see('当前使用默认日志目录')
  await page.locator('[role="combobox"][aria-label="默认凭证字"]').click()
  await desktop.press('付')
  await desktop.press('保存')
  await desktop.see('系统参数已更新')
  await desktop.press('账务处理')
  await desktop.press('凭证录入')
  await desktop.see('付-0001')

  await desktop.press('我的偏好')
  await page.locator('[role="combobox"][aria-label="默认首页"]').click()
  await desktop.press('凭证查询')
  await desktop.press('保存')
  await desktop.see('个人偏好已更新')

  await desktop.press('选择图片')
  await desktop.type('文件名', photo)
  await desktop.press('打开')
  await desktop.see('当前缩放：1.78x')
  const frame = await page.waitForSelector('div:has(> img[alt="壁纸裁切预览"])')
  const box = (await frame!.boundingBox())!
  expect(box).toMatchObject({ width: 640, height: 360 })
  await page.focus('input[type="range"]')
  await page.keyboard.press('End')
  // The slider ends at three times its smallest zoom: 1.777 times 3 is 5.33.
  await desktop.see('当前缩放：5.33x')
  await desktop.press('重置裁切')
  await desktop.see('当前缩放：1.78x')
  // The drag ends beside the dialog, which stays; so it does after Escape.
  await page.mouse.move(box.x + 300, box.y + 10)
  await page.mouse.down()
  await page.mouse.move(5, box.y + 110, { steps: 4 })
  await page.mouse.up()
  await page.keyboard.press('Escape')
  // Read after the drag has ended and Escape was pressed, so it also shows that the dialog and the
  // moved crop are still there.
  expect(await readColours(await frame!.screenshot(), [620, 270], [20, 290])).toEqual(['red', 'blue'])

  // With the photo gone, applying must fail with a message inside the dialog. The dialog stays
  // open, so the same crop can be applied once the file is back.
  renameSync(photo, `${photo}.away`)
  await desktop.press('应用裁切')
  await page.waitForSelector('[role="dialog"] ::-p-text(选中的图片文件不存在)')
  renameSync(`${photo}.away`, photo)
  await desktop.press('应用裁切')
  await desktop.see('当前使用：自定义壁纸')
  await desktop.closeWindow()
  await desktop.press('确认关闭')
  expect(await desktop.ended).toBe(0)

  const nextDay = await startDesktop(appData)
  const wallpaper = await readWallpaper(await nextDay.mainPage())
  // The same two points as in the frame, times three: 620 and 270 become 1860 and 810. The
  // wallpaper is already there before the sign-in.
  expect(await readColours(wallpaper, [1860, 810], [60, 870])).toEqual(['red', 'blue'])
  await signIn(nextDay)
  await (await nextDay.mainPage()).waitForSelector('[role="tab"][aria-selected="true"] ::-p-text(凭证查询)')
})

async function readWallpaper(page: Page): Promise<Buffer> {
  const desk = await page.waitForSelector('[style*="data:image/jpeg"]')
  const style = await desk!.evaluate((element) => element.getAttribute('style')!)
  // The picture is embedded in the style, and its data runs up to the closing quotation mark.
  return Buffer.from(/base64,([^"]+)/.exec(style)![1]!, 'base64')
}
