/** How a subject or an item reads: "1002 银行存款". Of a deleted one only the code is left. */
export function describeCoded({ code, name }: { code: string; name: string | null }): string {
  return `${code} ${name ?? ''}`.trim()
}
