// The texts that name an exported file or its sheet come from the books, and may hold anything.

export function toOneLine(text = ''): string {
  return text.replace(/\s+/g, ' ').trim()
}

/** Never through the middle of a character. */
export function cutText(text: string, length: number): string {
  return text.slice(0, length).replace(/[\ud800-\udbff]$/, '')
}

export function sanitizeWorksheetName(title: string, fallback: string): string {
  const cleaned = toOneLine(title.replace(/[[\]:*?/\\]/g, ' ')).replace(/^'+|'+$/g, '')
  const name = cutText(cleaned, 31).trim()
  // Excel calls a workbook with such a sheet damaged.
  return !name || /^history$|^'|'$/i.test(name) ? fallback : name
}
