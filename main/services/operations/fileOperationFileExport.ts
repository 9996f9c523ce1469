import { linkSync, renameSync, unlinkSync, writeFileSync } from 'node:fs'
import { dirname, isAbsolute, join, resolve } from 'node:path'
import { resolveContainedPath } from '../../files/containedPath.ts'
import { isSameFile, moveFileToFreePlace, pathExists } from '../../files/fileIdentity.ts'
import { flushFolder } from '../../files/fileTree.ts'
import { assertPossiblePath } from '../../files/possiblePath.ts'
import { artifactDirectoryName } from './artifactPlan.ts'
import {
  assertFileOperationArtifactOwner,
  fileOperationArtifactRecovery,
  isFinishedByOriginal,
  prepareFileOperationArtifact,
} from './fileOperationArtifact.ts'
import type { FileOperationJournal } from './fileOperationJournal.ts'
import type { FileOperationLease } from './fileOperationLease.ts'
import type { FileOperationHandler } from './fileOperationReconciliation.ts'
import { type FileOperationRecord, hasRecoveryPlan } from './fileOperationRecord.ts'

/** Writes one file beside its target and publishes it there. An existing target is never replaced. */
export function prepareFileOperationFileExport(
  journal: FileOperationJournal,
  lease: FileOperationLease,
  operationId: string,
  target: string,
  contents: string,
): void {
  if (!isAbsolute(target)) throw new Error('导出文件必须使用显式绝对路径')
  assertPossiblePath(target)
  assertPossiblePath(planExportPaths(operationId, dirname(target), target).withdrawn)
  const write = (staging: string) => writeFileSync(join(staging, 'export'), contents, { flag: 'wx' })
  const result = prepareFileOperationArtifact(journal, lease, operationId, dirname(target), write, {
    exportTarget: target,
  })
  linkSync(join(result, 'export'), target)
  flushFolder(dirname(target))
  journal.checkpoint(lease, operationId, 'export_published')
}

/** Withdraws the file when the books know nothing of its export. */
export const fileOperationFileExportRecovery: FileOperationHandler = {
  verify(record) {
    const { target, exported } = readExport(record)
    return fileOperationArtifactRecovery.verify(record) && isSameFile(exported, target)
  },

  complete: fileOperationArtifactRecovery.complete,

  compensate(record, savePlan) {
    if (!hasRecoveryPlan(record) || isFinishedByOriginal(record)) return
    const paths = readExport(record)
    if (pathExists(paths.withdrawn) || isSameFile(paths.target, paths.exported)) withdraw(record, paths)
    fileOperationArtifactRecovery.compensate(record, savePlan)
  },
}

interface ExportPaths {
  target: string
  exported: string
  /** Where the target's file is put aside before it is judged. */
  withdrawn: string
}

function readExport({ recoveryPlan, operationId }: FileOperationRecord): ExportPaths {
  const { parent, exportTarget } = recoveryPlan
  if (typeof parent !== 'string' || typeof exportTarget !== 'string' || !isAbsolute(exportTarget)) {
    throw new Error('导出恢复计划无效')
  }
  return planExportPaths(operationId, parent, exportTarget)
}

function planExportPaths(operationId: string, parent: string, exportTarget: string): ExportPaths {
  const result = `${artifactDirectoryName(operationId)}/result`
  return {
    // With a slash at its end, the name of a file could not even be looked at.
    target: resolve(exportTarget),
    exported: resolveContainedPath(parent, `${result}/export`),
    withdrawn: resolveContainedPath(parent, `${result}/withdrawn`),
  }
}

/**
 * Takes the file off its public place first and looks at it then: until that moment another program may have
 * put a file of its own there.
 */
function withdraw(record: FileOperationRecord, { target, exported, withdrawn }: ExportPaths): void {
  assertFileOperationArtifactOwner(record)
  if (!pathExists(withdrawn)) {
    if (!fileOperationArtifactRecovery.verify(record)) throw new Error('导出内容已改变，禁止自动撤回')
    renameSync(target, withdrawn)
  }
  if (!isSameFile(withdrawn, exported)) {
    moveFileToFreePlace(withdrawn, target)
    throw new Error('导出目标已被其他文件替换，已保留原内容')
  }
  unlinkSync(withdrawn)
}
