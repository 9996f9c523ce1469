import { homedir } from 'node:os'
import { join } from 'node:path'
import { findDocumentsFolder } from './documentsFolder.ts'
import { withoutLinks } from './withoutLinks.ts'

/** Where this process finds its data. There is one per process. */
export interface RuntimeContext {
  productName: string
  appDataPath: string
  documentsPath: string
  userDataPath: string
  executablePath: string
  isDevelopment: boolean
  isPackaged: boolean
}

/** For whoever only needs to know where the application keeps its data. */
export type UserData = Pick<RuntimeContext, 'userDataPath'>

export const PRODUCT_NAME = 'zelk-app'
const DEV_USER_DATA_DIR_NAME = 'zelk-app-dev'

let current: RuntimeContext | undefined

/** A process that never set a context works as a development run. */
export function getRuntimeContext(): RuntimeContext {
  current ??= createNodeRuntimeContext()
  return current
}

export function setRuntimeContext(context: RuntimeContext): void {
  current = { ...context }
}

export function clearRuntimeContext(): void {
  current = undefined
}

/** The context of a command line that runs outside the desktop; an empty text counts as absent. */
export function createNodeRuntimeContext(overrides: Partial<RuntimeContext> = {}): RuntimeContext {
  const productName = overrides.productName || PRODUCT_NAME
  const appDataPath = overrides.appDataPath || getDefaultAppDataPath()
  const isDevelopment = overrides.isDevelopment ?? true
  return {
    productName,
    appDataPath,
    documentsPath: overrides.documentsPath || findDocumentsFolder(),
    userDataPath: overrides.userDataPath || getRuntimeUserDataPath(appDataPath, isDevelopment, productName),
    executablePath: overrides.executablePath || process.execPath,
    isDevelopment,
    isPackaged: overrides.isPackaged ?? !isDevelopment,
  }
}

export function getRuntimeUserDataPath(
  appDataPath: string,
  isDevelopment: boolean,
  productName = PRODUCT_NAME,
): string {
  // Many users have moved their data to a larger disk and left a link, and the books are opened through none.
  return withoutLinks(join(appDataPath, isDevelopment ? DEV_USER_DATA_DIR_NAME : productName))
}

function getDefaultAppDataPath(): string {
  if (process.platform === 'win32') return process.env.APPDATA || join(homedir(), 'AppData', 'Roaming')
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support')
  return process.env.XDG_CONFIG_HOME || join(homedir(), '.config')
}
