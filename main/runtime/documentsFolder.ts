import { readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join, resolve } from 'node:path'

/** Where the user keeps documents. On a Linux desktop the folder's name is in the user's language. */
export function findDocumentsFolder(): string {
  const home = (process.platform === 'win32' && process.env.USERPROFILE) || homedir()
  const isLinuxDesktop = process.platform !== 'win32' && process.platform !== 'darwin'
  return (isLinuxDesktop && findNamedFolder(home)) || join(home, 'Documents')
}

/** The desktop names its folders in lines such as XDG_DOCUMENTS_DIR="$HOME/文档"; other forms don't count. */
function findNamedFolder(home: string): string | undefined {
  const named = /^\s*XDG_DOCUMENTS_DIR="(\$HOME)?(\/(?:[^"\\]|\\.)*)"/gm
  const last = [...readFolderNames(home).matchAll(named)].at(-1)
  if (!last) return undefined
  const [, isBelowHome, path = ''] = last
  return resolve(isBelowHome ? home : '/', `.${path.replace(/\\(.)/g, '$1')}`)
}

function readFolderNames(home: string): string {
  try {
    return readFileSync(join(process.env.XDG_CONFIG_HOME || join(home, '.config'), 'user-dirs.dirs'), 'utf8')
  } catch {
    return ''
  }
}
