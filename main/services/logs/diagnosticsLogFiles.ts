/*
 * Finds the diagnostic log files in the folder that is active at the time of the call, reports on
 * those of one day and copies all of them out for the user. Status and listing only read. The
 * export builds on the listing, so files with other names in the log folder are left behind.
 */
import { createReadStream, existsSync } from 'node:fs'
import { basename, join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import type { DiagnosticsLogStatus, ExportedLogs } from '../../../shared/contracts/requests/settings.ts'
import { buildTimestampToken } from '../../files/fileIntegrity.ts'
import { writeUserFile } from '../../files/userFile.ts'
import { getDiagnosticsLogPathState, resolveDiagnosticsLogDirectory } from './diagnosticsLogPath.ts'
import { getErrorLogFilePath } from './errorLog.ts'
import { listLogFileNames } from './logFiles.ts'
import { getRuntimeLogFilePath } from './runtimeLogger.ts'

/**
 * Both paths are worked out even if no record has been written that day; the two exists flags tell
 * whether the files are there.
 */
export function getErrorLogStatus(baseDir: string, now = new Date()): DiagnosticsLogStatus {
  const { mode, defaultDirectory, customDirectory, activeDirectory } = getDiagnosticsLogPathState(baseDir)
  const runtimeLogPath = getRuntimeLogFilePath(baseDir, now)
  const errorLogPath = getErrorLogFilePath(baseDir, now)
  return {
    mode,
    defaultLogDirectory: defaultDirectory,
    customLogDirectory: customDirectory,
    logDirectory: activeDirectory,
    runtimeLogPath,
    errorLogPath,
    runtimeLogExists: existsSync(runtimeLogPath),
    errorLogExists: existsSync(errorLogPath),
  }
}

export function listDiagnosticLogFiles(baseDir: string): string[] {
  const directory = resolveDiagnosticsLogDirectory(baseDir)
  return listLogFileNames(directory).map((name) => join(directory, name))
}

/** Copies all log files into a new folder in the given one. */
export async function exportDiagnosticLogs(
  baseDir: string,
  targetDirectory: string,
  now = new Date(),
): Promise<ExportedLogs> {
  const files = listDiagnosticLogFiles(baseDir)
  // Thrown before anything is written, so an export without logs leaves no empty folder.
  if (files.length === 0) throw new Error('暂无可导出的日志文件')
  const exportDirectory = join(targetDirectory, `ZelkAccounting-logs-${buildTimestampToken(now)}`)
  const filePaths: string[] = []
  for (const file of files) {
    // The files all come from one folder, so their base names can't collide.
    const copy = join(exportDirectory, basename(file))
    // Copies run one after another, and the first failure rejects the export. The data folder is
    // passed along so that a target leading into it is refused.
    await writeUserFile({ userDataPath: baseDir }, copy, (stream) => pipeline(createReadStream(file), stream))
    filePaths.push(copy)
  }
  return { exportDirectory, filePaths }
}
