import type { KeyInput, Page } from 'puppeteer-core'
import { expect } from 'vitest'

/** Somebody who works with the page of `openApplicationPage`, or with that of a running application. */
export function createPageUser(page: Page) {
  async function press(role: string, name: string) {
    await page.locator(`::-p-aria([role="${role}"][name="${name}"])`).click()
  }

  function readPage(): Promise<string> {
    // biome-ignore lint/performance/useDomNodeTextContent: the pages behind the visible one don't count
    return page.evaluate(() => document.body.innerText)
  }

  /** Waits until a list that was just opened has the keyboard: earlier keys would still go to the closed one. */
  async function seeList() {
    await page.waitForSelector('input[role="combobox"]:focus, [role="listbox"]:focus-within')
  }

  /** ⏎ is Enter, ⇥ is Tab. */
  async function type(keys: string) {
    for (const text of keys.split(/([⏎⇥])/)) {
      if (text === '⏎') await page.keyboard.press('Enter')
      else if (text === '⇥') await page.keyboard.press('Tab')
      else await page.keyboard.type(text)
    }
  }

  return {
    press,
    readPage,
    type,
    see: (text: string): Promise<void> => expect.poll(readPage, { timeout: 20_000 }).toContain(text),
    async pressKeys(...keys: KeyInput[]) {
      for (const key of keys) await page.keyboard.press(key)
    },
    async pressCommand(key: KeyInput) {
      await page.keyboard.down('Control')
      await page.keyboard.press(key)
      await page.keyboard.up('Control')
    },
    /** Presses Tab until the focus stands on the control of this name; `back` goes against the order of the page. */
    async goTo(name: string, direction: 'on' | 'back' = 'on') {
      const hasFocus = (wanted: string) => {
        const focused = document.activeElement as HTMLButtonElement | null
        const label = focused?.ariaLabel ?? focused?.labels?.[0]?.firstChild?.textContent
        return (label ?? focused?.textContent?.trim()) === wanted
      }
      if (direction === 'back') await page.keyboard.down('Shift')
      for (let step = 0; !(await page.evaluate(hasFocus, name)); step++) {
        if (step === 100) throw new Error(`The Tab key does not lead to “${name}”`)
        await page.keyboard.press('Tab')
      }
      await page.keyboard.up('Shift')
    },
    async openFeature(module: string, title: string) {
      await press('button', module)
      await press('button', title)
    },
    async openList(name: string) {
      await press('combobox', name)
      await seeList()
    },
    /** Chooses from the select at the focus by keys, and waits until it has them back from its list. */
    async chooseByKeys(text: string) {
      await type('⏎')
      await seeList()
      await type(`${text}⏎`)
      await page.waitForSelector('button[role="combobox"]:focus')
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
