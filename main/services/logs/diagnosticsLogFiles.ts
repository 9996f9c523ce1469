import { copyFileSync, existsSync } from 'node:fs'
import { basename, join } from 'node:path'
import type { DiagnosticsLogStatus, ExportedLogs } from '../../../shared/contracts/requests/settings.ts'
import { buildTimestampToken, ensureDirectory } from '../../files/fileIntegrity.ts'
import { getDiagnosticsLogPathState, resolveDiagnosticsLogDirectory } from './diagnosticsLogPath.ts'
import { getErrorLogFilePath } from './errorLog.ts'
import { listLogFileNames } from './logFiles.ts'
import { getRuntimeLogFilePath } from './runtimeLogger.ts'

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
export function exportDiagnosticLogs(
  baseDir: string,
  targetDirectory: string,
  now = new Date(),
): ExportedLogs {
  const files = listDiagnosticLogFiles(baseDir)
  if (files.length === 0) throw new Error('暂无可导出的日志文件')
  const exportDirectory = join(targetDirectory, `ZelkAccounting-logs-${buildTimestampToken(now)}`)
  ensureDirectory(exportDirectory)
  const filePaths = files.map((file) => {
    const copy = join(exportDirectory, basename(file))
    copyFileSync(file, copy)
    return copy
  })
  return { exportDirectory, filePaths }
}
