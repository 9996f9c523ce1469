import { readFile } from 'node:fs/promises'

/** A page's icon becomes its window's. It travels inside the page, since a page that is a local file loads nothing. */
export async function addIcon(html: string, svgFile: string | undefined): Promise<string> {
  // Printing doesn't fail for want of an icon.
  const svg = svgFile && (await readFile(svgFile, 'base64').catch(() => undefined))
  if (!svg) return html
  return html.replace('</title>', `</title><link rel="icon" href="data:image/svg+xml;base64,${svg}">`)
}
