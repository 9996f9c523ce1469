import type { PdfOptions } from '../windows.ts'
import type { Session } from './browserPipe.ts'

const A4_INCHES = { paperWidth: 210 / 25.4, paperHeight: 297 / 25.4 }

/** Renders the page on A4, or on the paper that its own page rule names. */
export async function renderPdf(session: Session, options: PdfOptions): Promise<Uint8Array> {
  return withPageRule(session, buildPageRule(options), async () => {
    const { stream } = await session.send('Page.printToPDF', {
      ...A4_INCHES,
      printBackground: options.printBackground,
      preferCSSPageSize: true,
      transferMode: 'ReturnAsStream',
    })
    return readStream(session, stream!)
  })
}

/** The browser lets a page's own rule win over its own arguments: what must hold is said as a stronger rule. */
function buildPageRule({ landscape, marginsMm }: PdfOptions): string {
  const size = landscape === undefined ? '' : `size: A4 ${landscape ? 'landscape' : 'portrait'} !important;`
  if (!marginsMm) return size
  const { top, right, bottom, left } = marginsMm
  return `${size} margin: ${top}mm ${right}mm ${bottom}mm ${left}mm !important;`
}

/** The rule lies in the page only while it is rendered. */
async function withPageRule<Value>(
  session: Session,
  rule: string,
  work: () => Promise<Value>,
): Promise<Value> {
  if (rule === '') return work()
  const { result } = await session.send('Runtime.evaluate', { expression: `(${addPageRule})('${rule}')` })
  try {
    return await work()
  } finally {
    const remove = { functionDeclaration: String(removePageRule), objectId: result.objectId }
    await session.send('Runtime.callFunctionOn', remove).catch(() => {
      // The page has gone, and its rules with it.
    })
  }
}

/** Runs in the page. A sheet made by script is allowed whatever the page's own policy says. */
function addPageRule(rule: string): CSSStyleSheet {
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(`@page { ${rule} }`)
  document.adoptedStyleSheets.push(sheet)
  return sheet
}

/** Runs in the page. */
function removePageRule(this: CSSStyleSheet): void {
  document.adoptedStyleSheets = document.adoptedStyleSheets.filter((sheet) => sheet !== this)
}

async function readStream(session: Session, handle: string): Promise<Uint8Array> {
  const pieces: Buffer[] = []
  for (let isAtEnd = false; !isAtEnd; ) {
    const { data, base64Encoded, eof } = await session.send('IO.read', { handle })
    pieces.push(Buffer.from(data, base64Encoded ? 'base64' : 'utf8'))
    isAtEnd = eof
  }
  await session.send('IO.close', { handle })
  return Buffer.concat(pieces)
}
