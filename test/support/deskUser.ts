import type { KeyInput, Page } from 'puppeteer-core'
import { expect } from 'vitest'

/** Somebody who works with the pages of `openDesk`. */
export function createDeskUser(page: Page) {
  async function press(role: string, name: string) {
    await page.locator(`::-p-aria([role="${role}"][name="${name}"])`).click()
  }

  function readPage(): Promise<string> {
    // biome-ignore lint/performance/useDomNodeTextContent: the pages behind the visible one don't count
    return page.evaluate(() => document.body.innerText)
  }

  return {
    press,
    readPage,
    see: (text: string): Promise<void> => expect.poll(readPage, { timeout: 20_000 }).toContain(text),
    async pressKeys(...keys: KeyInput[]) {
      for (const key of keys) await page.keyboard.press(key)
    },
    async openFeature(module: string, title: string) {
      await press('button', module)
      await press('button', title)
    },
    async chooseLedger(name: string) {
      await press('combobox', '选择账套')
      await press('option', name)
    },
    /** Lets a late answer reach the page, and the page draw. */
    async settle(answer: () => void) {
      answer()
      await new Promise((resolve) => setTimeout(resolve, 200))
    },
  }
}
