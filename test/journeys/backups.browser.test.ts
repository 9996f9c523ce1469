/*
 * Takes backup packages through the desktop application, from import over creating, checking and
 * archiving to deletion, and into an installation that has no ledger yet. The packages to import
 * are made beforehand in a separate installation, so that the application under test meets them as
 * foreign folders. The long test builds on its own steps: the unsaved voucher row provokes the
 * question on import, the imported closed period makes an archive possible, and the three backups
 * leave something older to delete.
 */
import { readdirSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { createTestLedger } from '../support/books.ts'
import { choosePassword, type Desktop, signIn, startDesktop } from '../support/desktop.ts'
import { backUp, openInstallation } from '../support/features/installation.ts'
import { createTemporaryFolder } from '../support/temporaryFolder.ts'

test('a ledger is brought in from a stick, backed up, archived, and its older packages are deleted', async () => {
  const packagePath = await packLargeLedger()
  const target = createTemporaryFolder()
  const desktop = await startDesktop()
  await choosePassword(desktop)
  await signIn(desktop)
  const page = await desktop.mainPage()
  await desktop.press('新建账套')
  await desktop.type('账套名称', '临时账套')
  await desktop.press('确认创建')
  await desktop.see('临时账套（企业）')
  await desktop.press('账务处理')
  await desktop.press('凭证录入')
  await page.locator('input[aria-label="voucher-row-summary"]').fill('未写完')
  await desktop.press('账套设置')
  await desktop.press('账套备份')
  await desktop.press('创建归档')
  await desktop.see('当前没有可归档的已结账年度。')

  writeFileSync(join(packagePath, 'note.txt'), '')
  await importFrom(desktop, packagePath)
  await desktop.see('文件操作未完成，请按操作 ID 查询处理状态。原因：备份包包含未声明文件：note.txt')
  rmSync(join(packagePath, 'note.txt'))
  // The watch starts after the refused import, so that its folder dialog does not count, and
  // before the import that is measured.
  const work = await watchWork(page)
  await importFrom(desktop, packagePath)
  await desktop.see('还有未保存的内容，切换账套将丢失')
  await desktop.press('放弃修改并切换')
  await desktop.see('华东贸易（企业）')
  await desktop.see('已从路径导入账套备份：华东贸易')
  expect(await work.evaluate(({ shownMs }) => shownMs)).toBeGreaterThan(200)

  for (const count of [1, 2, 3]) {
    await desktop.press('创建备份')
    await chooseFolder(desktop, target)
    await desktop.see(`${count} 条记录`)
  }
  await desktop.see(`账套备份已创建到：${target}`)
  await desktop.press('校验')
  await desktop.see('账套备份校验通过。')
  await desktop.press('创建归档')
  await chooseFolder(desktop, target)
  await desktop.see(`电子档案已导出到：${target}`)
  await desktop.see('2025年')

  await desktop.press('查看更多')
  await page.locator('[role="dialog"] li:last-child ::-p-text(详细信息)').click()
  await desktop.see('账套当前状态（含全局设置）')
  await page.keyboard.press('Escape')
  await deleteOldest(page, '[role="dialog"]')
  await desktop.press('确定')
  await desktop.see('旧版本备份及其实体包已删除。')
  await desktop.see('2 条记录')
  const files = readdirSync(target, { recursive: true }) as string[]
  // Three backups less one leave two database files on the disk, so the package itself went with
  // its record, and the archive in the same folder adds no such file.
  expect(files.filter((path) => path.endsWith('.db'))).toHaveLength(2)

  await desktop.press('关闭')
  // With the packages gone from the disk, deleting takes a second question, and what is removed is
  // the record alone.
  rmSync(target, { recursive: true })
  await deleteOldest(page, 'section')
  await desktop.press('确定')
  await desktop.see('是否删除本条记录？')
  await desktop.press('确定')
  await desktop.see('路径下备份包已不存在，空壳记录已删除。')
  await expect
    .poll(() => page.evaluate(() => document.activeElement?.textContent), { timeout: 15_000 })
    .toBe('详细信息')
})

test('a new machine takes in a backup as its first ledger, and says which folder it wants', async () => {
  const { admin } = openInstallation()
  const { packagePath } = await backUp(admin, await createTestLedger(admin, { name: '华东贸易' }))
  const desktop = await startDesktop()
  await choosePassword(desktop)
  await signIn(desktop)
  await desktop.press('账套设置')
  await desktop.press('账套备份')

  // Two levels up from the package is the folder that holds the result folder. Choosing it must be
  // refused with a message that says where the package lies, and a second try must then succeed.
  await importFrom(desktop, dirname(dirname(packagePath)))
  await desktop.see('所选目录中未找到备份包。请选择 operation-…/result 下名为“<账套>_备份_<时间>”的文件夹。')
  await importFrom(desktop, packagePath)
  await desktop.see('华东贸易（企业）')
  await desktop.see('已从路径导入账套备份：华东贸易')
})

/** So large that its import can be watched. */
async function packLargeLedger(): Promise<string> {
  const { admin } = openInstallation()
  const ledgerId = await createTestLedger(admin, { name: '华东贸易', startPeriod: '2025-12' })
  // Closing the periods gives the archive a finished year. The recursion counts from 1 to 60000,
  // one voucher for each number, and the fixed ledger id 1 relies on this being the first ledger
  // of a new installation.
  admin.db.exec(`UPDATE periods SET is_closed = 1;
    WITH RECURSIVE numbers (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM numbers WHERE n < 60000)
    INSERT INTO vouchers (ledger_id, period, voucher_date, voucher_number) SELECT 1, '2025-12', '2025-12-01', n FROM numbers`)
  return (await backUp(admin, ledgerId)).packagePath
}

async function importFrom(desktop: Desktop, folder: string): Promise<void> {
  await desktop.press('从路径导入备份')
  await desktop.press('确定')
  await chooseFolder(desktop, folder)
}

async function chooseFolder(desktop: Desktop, folder: string): Promise<void> {
  await desktop.type('文件夹', folder)
  await desktop.press(`选择“${folder}”`)
}

/** A double click must ask once. */
function deleteOldest(page: Page, area: string): Promise<void> {
  // The oldest record is the last in the list. A list with a single record does not match, so the
  // newest backup cannot be hit by the second click.
  return page.locator(`${area} li:last-child:not(:first-child) ::-p-text(删除旧版)`).click({ count: 2 })
}

/**
 * How long, once a folder dialog has been there, a button shows its work with no dialog over it. The page must count
 * for itself: the main process, through which the test looks, is held by the command.
 */
function watchWork(page: Page) {
  return page.evaluateHandle(() => {
    const work = { shownMs: 0, goneAt: 0, hasAsked: false }
    setInterval(() => {
      const isAsking = document.querySelector('iframe, [role="alertdialog"]') !== null
      work.hasAsked ||= document.querySelector('iframe') !== null
      if (!work.hasAsked || isAsking || !document.querySelector('[aria-busy] .animate-spin')) return
      // The time runs from the first sighting of the busy button to the latest: seen first at 1000
      // and last at 1260, it gives 260. Later ticks return early and leave the result standing,
      // and the handle lets the test read it afterwards.
      work.goneAt ||= performance.now()
      work.shownMs = performance.now() - work.goneAt
    }, 20)
    return work
  })
}
