import type { Page } from 'puppeteer-core'
import { openApplicationPage } from '../../test/support/applicationPage.ts'
import { createTestLedger } from '../../test/support/books.ts'
import { createTestContext } from '../../test/support/commandContext.ts'
import type { Measurement } from './all.ts'
import { openLargeBooks } from './support/largeBooks.ts'
import { median } from './support/median.ts'
import { compareTimes } from './support/sideBySide.ts'

const ROUNDS = 7
/** Without a request for so long, the screens have all they want. */
const QUIET_MS = 500

/** With the home page they make ten tabs. */
const HIDDEN_TABS = {
  账务处理: ['凭证录入', '凭证管理', '凭证查询', '结账'],
  账簿查询: ['科目余额表'],
  账套设置: ['会计科目设置', '辅助账设置', '期初数录入', '现金流量匹配设置'],
}

/** A change to a ledger of 200,000 vouchers with the home page in front: tabs behind it ask for nothing. */
export async function run(): Promise<Measurement[]> {
  const admin = createTestContext({ db: openLargeBooks(), isAdmin: true })
  await createTestLedger(admin, { name: '小型账套' })
  const { page } = await openApplicationPage(admin.db, admin.actor!)
  try {
    await page.waitForSelector('::-p-text(月度概览)')
    const alone = await measureSwitches(page)
    for (const [module, titles] of Object.entries(HIDDEN_TABS)) {
      for (const title of titles) {
        await press(page, 'button', module)
        await press(page, 'button', title)
      }
    }
    await press(page, 'button', '首页')
    const ten = await measureSwitches(page)
    return [
      {
        name: 'the requests of a change of ledger with ten tabs open, beside one tab',
        ratio: ten.requests / alone.requests,
        limit: 1,
        detail: `${ten.requests} / ${alone.requests}`,
      },
      // The hidden tabs are emptied of the other client's figures, which takes each of them a few milliseconds.
      compareTimes('the time of that change', [ten.ms, alone.ms], 2.5),
    ]
  } finally {
    await page.browser().close()
  }
}

async function measureSwitches(page: Page) {
  const rounds = []
  for (let round = 0; round < ROUNDS; round++) {
    await chooseLedger(page, '小型账套')
    rounds.push(await chooseLedger(page, '大型账套'))
  }
  return { ms: median(rounds.map(({ ms }) => ms)), requests: median(rounds.map(({ requests }) => requests)) }
}

/** From the click to the last answer. */
async function chooseLedger(page: Page, name: string) {
  await press(page, 'combobox', '选择账套')
  const option = await page.waitForSelector(`::-p-aria([role="option"][name="${name}（企业）"])`)
  return option!.evaluate(async (element, quietMs) => {
    const { askMain } = window
    const startedAt = performance.now()
    const seen = { requests: 0, waiting: 0, answeredAt: startedAt }
    window.askMain = (request, args) => {
      seen.requests++
      seen.waiting++
      return askMain(request, args).finally(() => {
        seen.waiting--
        seen.answeredAt = performance.now()
      })
    }
    ;(element as HTMLElement).click()
    while (seen.waiting > 0 || performance.now() - seen.answeredAt < quietMs) {
      await new Promise((resolve) => setTimeout(resolve, 20))
    }
    window.askMain = askMain
    return { ms: seen.answeredAt - startedAt, requests: seen.requests }
  }, QUIET_MS)
}

function press(page: Page, role: string, name: string): Promise<void> {
  return page.locator(`::-p-aria([role="${role}"][name="${name}"])`).click()
}
