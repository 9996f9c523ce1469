/**
 * A leaf takes postings: no other subject of its ledger names it as parent, and none has a code that begins
 * with its code and goes on. Latin letters count the same in either case, all other characters as they are.
 */

/** For a whole chart: the codes of its subjects that are no leaves. */
export function findNonLeafCodes(
  subjects: readonly { code: string; parent_code: string | null }[],
): Set<string> {
  const parentCodes = new Set(
    subjects.flatMap(({ code, parent_code }) => (parent_code === code ? [] : [parent_code])),
  )
  const continuedCodes = findContinuedCodes(subjects.map(({ code }) => foldCase(code)))
  const nonLeaves = subjects.filter(({ code }) => parentCodes.has(code) || continuedCodes.has(foldCase(code)))
  return new Set(nonLeaves.map(({ code }) => code))
}

/** Whether a code begins with the shorter one and goes on. */
export function continuesCode(code: string, shorter: string): boolean {
  return code.length > shorter.length && foldCase(code).startsWith(foldCase(shorter))
}

/** In order, a code stands right before the ones that continue it. */
function findContinuedCodes(codes: string[]): Set<string> {
  const ordered = [...new Set(codes)].sort()
  return new Set(ordered.filter((code, index) => ordered[index + 1]?.startsWith(code)))
}

/** As SQLite's LIKE does it: the letters A to Z alone. */
function foldCase(code: string): string {
  return code.replace(/[A-Z]+/g, (letters) => letters.toLowerCase())
}
