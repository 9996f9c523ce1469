import { randomUUID } from 'node:crypto'
import { chmodSync, existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { logSessionFailure } from '../../main/commands/framework/sessionFailure.ts'
import { renameEntry } from '../../main/files/renameEntry.ts'
import { blameFile } from '../../main/runtime/explainError.ts'
import type { RuntimeContext } from '../../main/runtime/runtimeContext.ts'
import { sessionDenied } from '../../main/security/sessionAuthority.ts'
import type { CommandActor } from '../../main/security/sessionIdentity.ts'
import { isSessionIdentity, type SessionIdentity } from '../../main/security/sessionIdentity.ts'
import { parseJson } from '../../shared/parseJson.ts'

const FORMAT_VERSION = 2

/** The signed-in user of the command line, kept from one command to the next. */
export interface CliSessionRecord extends SessionIdentity {
  formatVersion: typeof FORMAT_VERSION
}

export function getCliSessionPath({ userDataPath }: RuntimeContext): string {
  return join(userDataPath, 'cli', 'session.json')
}

/** Null without a file that can be used. Such a file stays as it is; the error log tells what is wrong with it. */
export function loadCliSession(runtime: RuntimeContext): CliSessionRecord | null {
  const path = getCliSessionPath(runtime)
  if (!existsSync(path)) return null
  try {
    return parseSession(readFileSync(path, 'utf8'))
  } catch (error) {
    logSessionFailure(runtime, sessionDenied(error))
    return null
  }
}

/** Replaces the file in one step, so that a command that starts meanwhile reads the old session or the new one. */
export function saveCliSession(runtime: RuntimeContext, { session }: CommandActor): CliSessionRecord {
  if (!isSessionIdentity(session)) throw sessionDenied()
  const record = toRecord(session)
  const path = getCliSessionPath(runtime)
  const folder = dirname(path)
  const temporary = join(folder, `session-${randomUUID()}.tmp`)
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  try {
    writeFileSync(temporary, JSON.stringify(record), { flag: 'wx', mode: 0o600 })
    renameEntry(temporary, path)
    chmodSync(path, 0o600)
  } catch (error) {
    throw blameFile(error, path, temporary)
  } finally {
    rmSync(temporary, { force: true })
  }
  return record
}

export function clearCliSession(runtime: RuntimeContext): void {
  rmSync(getCliSessionPath(runtime), { force: true })
}

/** A token that comes with a command says under which session it may run, and never replaces the saved one. */
export function requireCliSession(runtime: RuntimeContext, token?: string): CliSessionRecord {
  const session = loadCliSession(runtime)
  if (!session || (token && token !== session.token)) throw sessionDenied()
  return session
}

/** The reader's own message would quote the text, and with it the secret. */
function parseSession(text: string): CliSessionRecord {
  const value = parseJson(text)
  if (isSessionIdentity(value) && 'formatVersion' in value && value.formatVersion === FORMAT_VERSION) {
    if (!Object.hasOwn(value, 'actor')) return toRecord(value)
  }
  throw new Error('命令行会话文件的内容无效')
}

function toRecord({ userId, authRevision, token, createdAt }: SessionIdentity): CliSessionRecord {
  return { formatVersion: FORMAT_VERSION, userId, authRevision, token, createdAt }
}
