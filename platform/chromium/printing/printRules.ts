import type { PrintOptions } from '../../windows.ts'
import type { Session } from '../browser/browserPipe.ts'

/**
 * Lays style rules over the page while it is printed. The browser lets a page's own rules win over its own arguments:
 * what must hold has to be said as a stronger rule.
 */
export async function withPrintRules<Value>(
  session: Session,
  rules: string,
  work: () => Promise<Value>,
): Promise<Value> {
  const expression = `(${addRules})(${JSON.stringify(rules)})`
  const { result } = await session.send('Runtime.evaluate', { expression })
  try {
    return await work()
  } finally {
    const remove = { functionDeclaration: String(removeRules), objectId: result.objectId }
    await session.send('Runtime.callFunctionOn', remove).catch(() => {
      // The page has gone, and its rules with it.
    })
  }
}

export function paperRule(landscape: boolean): string {
  return `@page { size: A4 ${landscape ? 'landscape' : 'portrait'} !important }`
}

/** Printed pages keep their colours only when their style asks for it. */
export function printRules({ landscape, printBackground }: PrintOptions): string {
  return `${paperRule(landscape)} ${printBackground ? '* { print-color-adjust: exact !important }' : ''}`
}

/** Runs in the page. A sheet made by script is allowed whatever the page's own policy says. */
function addRules(rules: string): CSSStyleSheet {
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(rules)
  document.adoptedStyleSheets.push(sheet)
  return sheet
}

/** Runs in the page. */
function removeRules(this: CSSStyleSheet): void {
  document.adoptedStyleSheets = document.adoptedStyleSheets.filter((sheet) => sheet !== this)
}
