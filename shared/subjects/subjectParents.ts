/** The top-level subject above a code: these have four digits, and every sub-account's code goes on from its parent's. */
export function getRootCode(code: string): string {
  return code.slice(0, 4)
}

/**
 * By code, the subject into whose figures each one is rolled up: the one it names, else the one with the longest
 * code that its own begins with. Subjects at the top have no entry.
 */
export function resolveParentSubjectCodes(
  subjects: readonly { code: string; parent_code: string | null }[],
): Map<string, string> {
  const codes = new Set(subjects.map(({ code }) => code))
  const parents = new Map<string, string>()
  for (const { code, parent_code } of subjects) {
    const namesParent = parent_code !== null && parent_code !== code && codes.has(parent_code)
    const parent = namesParent ? parent_code : findLongestPrefix(code, codes)
    if (parent !== undefined) parents.set(code, parent)
  }
  return parents
}

function findLongestPrefix(code: string, codes: ReadonlySet<string>): string | undefined {
  for (let length = code.length - 1; length > 0; length--) {
    if (codes.has(code.slice(0, length))) return code.slice(0, length)
  }
  return undefined
}
