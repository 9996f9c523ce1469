import type { PdfOptions } from '../../windows.ts'
import type { Session } from '../browser/browserPipe.ts'
import { paperRule, withPrintRules } from './printRules.ts'

const A4_INCHES = { paperWidth: 210 / 25.4, paperHeight: 297 / 25.4 }

/** Renders the page on A4, or on the paper that its own page rule names. */
export async function renderPdf(session: Session, options: PdfOptions): Promise<Uint8Array> {
  const { printBackground, landscape, marginsMm } = options
  const paper = landscape === undefined ? '' : paperRule(landscape)
  return withPrintRules(session, paper + marginRule(marginsMm), async () => {
    const { stream } = await session.send('Page.printToPDF', {
      ...A4_INCHES,
      printBackground,
      preferCSSPageSize: true,
      // The tags of a long table double the time, and make the file eight times as large.
      generateTaggedPDF: false,
      transferMode: 'ReturnAsStream',
    })
    return readStream(session, stream!)
  })
}

function marginRule(marginsMm: PdfOptions['marginsMm']): string {
  if (!marginsMm) return ''
  const { top, right, bottom, left } = marginsMm
  return `@page { margin: ${top}mm ${right}mm ${bottom}mm ${left}mm !important }`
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
