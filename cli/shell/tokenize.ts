/** The words of a typed line. Quotes hold blanks together, a backslash takes the next character as it is. */
export function tokenizeInteractiveLine(line: string): string[] {
  const tokens = ['']
  let quote: string | undefined
  let isEscaped = false
  for (const char of line.trim()) {
    const isPlain: boolean = isEscaped
    isEscaped = !isPlain && char === '\\'
    if (isEscaped) continue
    if (!isPlain && char === quote) quote = undefined
    else if (!isPlain && !quote && (char === '"' || char === "'")) quote = char
    else if (!isPlain && !quote && /\s/.test(char)) tokens.push('')
    else tokens[tokens.length - 1] += char
  }
  return tokens.filter((token) => token !== '')
}
