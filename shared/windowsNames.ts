const FORBIDDEN_SIGN = /[<>:"|?*\u0000-\u001f]/
const DEVICE_NAME = /^(con|prn|aux|nul|com[1-9]|lpt[1-9])(\.|$)/i

/** Whether Windows takes this as the name of a plain file or folder. "." and ".." are none. */
export function isWindowsName(name: string): boolean {
  return name !== '' && !FORBIDDEN_SIGN.test(name) && !/[. ]$/.test(name) && !DEVICE_NAME.test(name)
}

/**
 * The first name in a path that Windows does not take. A drive counts as such only with its separator: "C:导出a.xlsx"
 * is what remains of a path that has lost its backslashes.
 */
export function findUnfitWindowsName(path: string): string | undefined {
  return path
    .replace(/^(\\\\\?\\)?([a-z]:[\\/])?/i, '')
    .split(/[\\/]/)
    .find((name) => !['', '.', '..'].includes(name) && !isWindowsName(name))
}
