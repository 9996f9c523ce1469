// The texts that name an exported file or its sheet come from the books, and may hold anything.

/** What a file dialog offers for each kind of export. */
export const FILE_FILTERS = {
  xlsx: [{ name: 'Excel 工作簿', extensions: ['xlsx'] }],
  pdf: [{ name: 'PDF 文档', extensions: ['pdf'] }],
}

export function toOneLine(text = ''): string {
  return text.replace(/\s+/g, ' ').trim()
}

/** The cut never goes through the middle of a character. */
export function cutText(text: string, length: number): string {
  return text.slice(0, length).replace(/[\ud800-\udbff]$/, '')
}

export function sanitizeWorksheetName(title: string, fallback: string): string {
  const cleaned = toOneLine(title.replace(/[[\]:*?/\\]/g, ' ')).replace(/^'+|'+$/g, '')
  const name = cutText(cleaned, 31).trim()
  // Excel calls a workbook with such a sheet damaged.
  return !name || /^history$|^'|'$/i.test(name) ? fallback : name
}
