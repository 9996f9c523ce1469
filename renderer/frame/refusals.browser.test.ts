/*
 * Makes one request at a time fail in a running application and checks that the page shows the
 * refusal's text as a failure. Each row names the request, the page that sends it and the steps
 * that lead to it. All rows share one page and one set of books, opened once, so drafts left by a
 * row are still there for later ones and the order of the rows matters.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createAuxiliaryItemCommand } from '../../main/commands/accounts/accountCommands.ts'
import type { RequestName } from '../../shared/contracts/ipc.ts'
import { type ApplicationPage, openApplicationPage } from '../../test/support/applicationPage.ts'
import { openClosingBooks } from '../../test/support/features/closingBooks.ts'
import { createPageUser } from '../../test/support/pageUser.ts'

/** A text is the name of a button to press. */
type Step = string | (() => Promise<void>)

let application: ApplicationPage
let user: ReturnType<typeof createPageUser>

beforeAll(async () => {
  const books = await openClosingBooks({ standard: 'npo' })
  // The two amounts cancel out, and 410101 is the account whose target chooseOtherTarget changes.
  await books.book({ 1121: 500, 410101: -500 })
  await books.run(createAuxiliaryItemCommand, { category: 'customer', code: 'KH1', name: '青禾' })
  application = await openApplicationPage(books.db, books.admin.actor!)
  user = createPageUser(application.page)
  await application.page.waitForSelector('::-p-text(月度概览)')
})

// The application is still undefined if the setup failed before opening it.
afterAll(() => application?.page.browser().close())

test.each<[RequestName, module: string, page: string, Step[]]>([
  ['subject:update', '账套设置', '会计科目设置', ['编辑科目', '保存']],
  ['auxiliary:update', '账套设置', '辅助账设置', ['编辑', '保存']],
  ['auxiliary:delete', '账套设置', '辅助账设置', ['删除', '确定']],
  ['initialBalance:save', '账套设置', '期初数录入', ['保存']],
  ['cashFlow:deleteMapping', '账套设置', '现金流量匹配设置', ['删除', '确定']],
  ['carryForward:saveRules', '账套设置', '期末损益结转设置', [chooseOtherTarget, '保存规则']],
  ['backup:create', '账套设置', '账套备份', ['创建备份']],
  ['carryForward:execute', '账务处理', '期末损益结转', ['执行结转', '确定']],
  ['report:export', '报表输出', '资产负债表', [generate, '导出 Excel']],
  ['ledger:update', '报表输出', '税务模板', [fill('纳税人识别号/统一社会信用代码'), '保存纳税人识别号']],
  ['auth:createUser', '系统设置', '账号管理', [fill('登录名'), '新增用户']],
  [
    'ledger:applyStandardTemplate',
    '系统设置',
    '会计准则设置',
    // The rules and the number that were refused above are still unsaved.
    ['应用此模板', '放弃修改并切换', '切换'],
  ],
])('a refused %s is told as a failure, in its own words', async (request, module, page, steps) => {
  await user.openFeature(module, page)
  // Busy parts that are not visible don't count, and a page without any passes at once.
  await application.page.waitForFunction(() =>
    [...document.querySelectorAll('[aria-busy="true"]')].every((busy) => !busy.checkVisibility()),
  )
  // Set after the page has loaded and before the first step. The request's name in the text keeps
  // one row's message from passing for another's.
  application.refuse(request, `不允许 ${request}`)
  for (const step of steps) await (typeof step === 'string' ? user.press('button', step) : step())
  await user.see(`不允许 ${request}`)
  // Seeing the text is not enough, as it could stand anywhere. Here an element in the failure
  // style must hold exactly this text, so an added prefix would fail.
  const failures = await application.page.$$eval('.text-bad', (lines) => lines.map((one) => one.textContent))
  expect(failures).toContain(`不允许 ${request}`)
  // Closes what the row may have left open over the page, before the next row opens its own.
  await user.pressKeys('Escape')
})

/**
 * Returns a step instead of acting, because the table is built before beforeAll has assigned the
 * user.
 */
function fill(label: string): Step {
  return async () => {
    await user.press('textbox', label)
    await user.type('91')
  }
}

/**
 * Changes only the draft on the page; the save that gets refused is the row's next step.
 */
async function chooseOtherTarget(): Promise<void> {
  await user.press('button', '自定义编辑')
  await user.press('combobox', '410101 捐赠收入-非限定性 期末结转目标')
  await user.press('option', '3102 限定性净资产')
  await user.press('button', '应用到页面草稿')
}

/**
 * The report must exist before it can be exported, and Escape leaves its details so that the
 * export button can be pressed.
 */
async function generate(): Promise<void> {
  await user.press('button', '生成并保存')
  await user.see('报表详情')
  await user.pressKeys('Escape')
}
