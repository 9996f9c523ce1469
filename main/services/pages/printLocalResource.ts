import { existsSync, mkdtempSync, rmdirSync, rmSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { ensureDirectory } from '../../files/fileIntegrity.ts'
import type { UserData } from '../../runtime/runtimeContext.ts'

/** A generated page in a file of its own, for a window to load. Whoever made it disposes of it. */
export interface PrintLocalResource {
  filePath: string
  /** Removes the file and its folder, and nothing else: a folder that holds more stays, with an error. */
  dispose(): void
}

export function getPrintPagesRoot({ userDataPath }: UserData): string {
  return join(userDataPath, 'print-pages')
}

/** The page holds a client's figures, so only the user may read it. */
export function createPrintLocalResource(root: string, html: string): PrintLocalResource {
  ensureDirectory(root)
  const folder = mkdtempSync(join(resolve(root), 'page-'))
  const filePath = join(folder, 'index.html')
  function dispose() {
    rmSync(filePath, { force: true })
    if (existsSync(folder)) rmdirSync(folder)
  }
  try {
    writeFileSync(filePath, html, { flag: 'wx', mode: 0o600 })
  } catch (error) {
    dispose()
    throw error
  }
  return { filePath, dispose }
}
