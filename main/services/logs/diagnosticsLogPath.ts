/*
 * Decides which folder the logs go to: the one saved in a small JSON file under the base folder,
 * or else its logs subfolder. Nothing is cached, so setting and resetting work by replacing or
 * deleting that file, and each returned state is read back from disk.
 */
import { randomUUID } from 'node:crypto'
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { findFileErrorReason } from '../../../platform/fileErrorText.ts'
import { ensureDirectory } from '../../files/fileIntegrity.ts'
import { replaceFile } from '../../files/replaceFile.ts'

/**
 * Mode is 'custom' exactly when customDirectory is not null, and activeDirectory is then the same
 * path.
 */
export interface DiagnosticsLogPathState {
  mode: 'default' | 'custom'
  defaultDirectory: string
  customDirectory: string | null
  activeDirectory: string
}

/** Read anew for every record, so that a changed folder counts at once. */
export function getDiagnosticsLogPathState(baseDir: string): DiagnosticsLogPathState {
  const defaultDirectory = join(baseDir, 'logs')
  const customDirectory = readCustomDirectory(baseDir)
  return {
    mode: customDirectory ? 'custom' : 'default',
    defaultDirectory,
    customDirectory,
    activeDirectory: customDirectory ?? defaultDirectory,
  }
}

export function resolveDiagnosticsLogDirectory(baseDir: string): string {
  return getDiagnosticsLogPathState(baseDir).activeDirectory
}

/**
 * The folder is created and tried out before the setting is saved, so a refused folder leaves the
 * previous choice in force.
 */
export function setDiagnosticsLogDirectory(baseDir: string, directoryPath: string): DiagnosticsLogPathState {
  const trimmed = directoryPath.trim()
  if (!trimmed) throw new Error('日志保存路径不能为空')
  // Saved as an absolute path, so the setting does not depend on the working directory of a later
  // run.
  const directory = resolve(trimmed)
  ensureDirectory(directory)
  assertWritable(directory)
  replaceFile(configPath(baseDir), JSON.stringify({ directoryPath: directory }, null, 2))
  return getDiagnosticsLogPathState(baseDir)
}

export function resetDiagnosticsLogDirectory(baseDir: string): DiagnosticsLogPathState {
  // With force, a missing file is no error, so a reset may be repeated. Logs in the custom folder
  // stay there.
  rmSync(configPath(baseDir), { force: true })
  return getDiagnosticsLogPathState(baseDir)
}

/** A record that can't be written is dropped without a word. Only trying tells what a share or a stick allows. */
function assertWritable(directory: string): void {
  // The random name, together with the 'wx' flag, keeps the trial from overwriting a file that is
  // already there.
  const trial = join(directory, `.${randomUUID()}.tmp`)
  try {
    writeFileSync(trial, '\n', { flag: 'wx' })
  } catch (cause) {
    const failure = cause as NodeJS.ErrnoException
    const reason = findFileErrorReason(failure) ?? failure.code
    throw new Error(`无法在 ${directory} 中写入日志（${reason}），请选择其他目录`, { cause })
  } finally {
    // Runs after a failed write too, since the file may have been created before the write broke
    // off.
    if (existsSync(trial)) rmSync(trial)
  }
}

function configPath(baseDir: string): string {
  return join(baseDir, 'config', 'diagnostics-log-path.json')
}

/** A damaged setting must not cost any log record: it counts as none. */
function readCustomDirectory(baseDir: string): string | null {
  if (!existsSync(configPath(baseDir))) return null
  try {
    // The text 'null' is valid JSON, hence the optional access; it yields undefined and so no
    // custom folder.
    const directoryPath = JSON.parse(readFileSync(configPath(baseDir), 'utf8'))?.directoryPath
    return typeof directoryPath === 'string' && directoryPath.trim() ? resolve(directoryPath.trim()) : null
  } catch {
    return null
  }
}
