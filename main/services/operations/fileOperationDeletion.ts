import { lstatSync } from 'node:fs'
import { isAbsolute, join, parse, relative, resolve, sep } from 'node:path'
import { resolveContainedPath } from '../../files/containedPath.ts'
import { isSameFile, moveFileToFreePlace, pathExists } from '../../files/fileIdentity.ts'
import { treeDigest, walkTree } from '../../files/fileTree.ts'
import { assertPossiblePath } from '../../files/possiblePath.ts'
import { renameEntry } from '../../files/renameEntry.ts'
import {
  artifactDirectoryName,
  artifactRoot,
  isBareContainer,
  readArtifactPlan,
  requireOwnedArtifact,
} from './artifactPlan.ts'
import { fileOperationArtifactRecovery, prepareFileOperationArtifact } from './fileOperationArtifact.ts'
import type { FileOperationJournal } from './fileOperationJournal.ts'
import type { FileOperationLease } from './fileOperationLease.ts'
import type { FileOperationHandler } from './fileOperationReconciliation.ts'
import { type FileOperationRecord, hasRecoveryPlan } from './fileOperationRecord.ts'

interface DeletionEntry {
  /** Where the target stood. */
  original: string
  /** The target's name in the operation's container. */
  name: string
  digest: string
}

/**
 * Moves the targets into a container below the parent. They disappear for good once the books have changed,
 * and come back when they have not. Targets and parent must lie on the same volume. Reading large targets takes a
 * while: `confirm` runs after it, and can still call the deletion off.
 */
export function prepareFileOperationDeletion(
  journal: FileOperationJournal,
  lease: FileOperationLease,
  operationId: string,
  targets: readonly string[],
  parent: string,
  confirm = () => {},
): void {
  const deletionEntries = targets.map((original, index): DeletionEntry => {
    if (!isAbsolute(original) || resolve(original) === parse(original).root) {
      throw new Error('删除目标必须是明确的非根绝对路径')
    }
    if (isWithin(original, parent)) throw new Error('删除暂存目录不得位于删除目标内')
    return { original, name: `item-${index}`, digest: treeDigest(original) }
  })
  confirm()
  for (const { original, name } of deletionEntries) {
    // In the container everything lies deeper. What is too deep to be read there could not be put back.
    assertPossiblePath(
      join(parent, artifactDirectoryName(operationId), 'staging', name, findLongestPath(original)),
    )
  }
  const moveTargets = (staging: string) => {
    for (const { original, name } of deletionEntries) renameEntry(original, join(staging, name))
  }
  prepareFileOperationArtifact(journal, lease, operationId, parent, moveTargets, { deletionEntries })
}

/** Removes the moved targets after the commit, or puts them back. */
export const fileOperationDeletionRecovery: FileOperationHandler = {
  verify(record) {
    const { entries, container } = readDeletion(record)
    if (entries.some(({ original }) => pathExists(original))) return false
    return !pathExists(container) || fileOperationArtifactRecovery.verify(record)
  },

  complete(record, savePlan) {
    if (readDeletion(record).entries.some(({ original }) => pathExists(original))) {
      throw new Error('删除目标重新出现，禁止收尾')
    }
    fileOperationArtifactRecovery.compensate(record, savePlan)
  },

  compensate(record, savePlan) {
    if (!hasRecoveryPlan(record)) return
    // An earlier attempt has put everything back. What became of the targets since then is the user's affair.
    if (record.state === 'failed' && record.compensation === 'completed') return
    const { entries, container } = readDeletion(record)
    if (pathExists(container) && !isBareContainer(container)) requireOwnedArtifact(readArtifactPlan(record))
    for (const entry of entries) putBack(container, entry)
    fileOperationArtifactRecovery.compensate(record, savePlan)
  },
}

function readDeletion(record: FileOperationRecord): { entries: DeletionEntry[]; container: string } {
  const { deletionEntries, parent } = record.recoveryPlan
  if (!Array.isArray(deletionEntries) || !deletionEntries.every(isDeletionEntry)) {
    throw new Error('删除恢复清单无效')
  }
  if (typeof parent !== 'string' || !isAbsolute(parent)) throw new Error('删除暂存目录无效')
  const directory = artifactDirectoryName(record.operationId)
  return { entries: deletionEntries, container: artifactRoot({ parent, directory }) }
}

function isDeletionEntry(value: unknown): value is DeletionEntry {
  const { original, name, digest } = (value ?? {}) as Record<string, unknown>
  return (
    typeof original === 'string' &&
    isAbsolute(original) &&
    typeof name === 'string' &&
    /^item-\d+$/.test(name) &&
    typeof digest === 'string'
  )
}

function putBack(container: string, { original, name, digest }: DeletionEntry): void {
  const places = ['staging', 'result'].map((folder) => resolveContainedPath(container, `${folder}/${name}`))
  const [moved, duplicate] = places.filter(pathExists)
  if (duplicate) throw new Error('删除恢复文件重复，禁止覆盖')
  if (!moved) {
    const isUntouched = pathExists(original) && treeDigest(original) === digest
    if (!isUntouched) throw new Error('删除恢复文件缺失或被修改')
    return
  }
  if (treeDigest(moved) !== digest) throw new Error('原位置或暂存内容发生变化，禁止覆盖恢复')
  if (lstatSync(moved).isFile()) {
    if (pathExists(original) && !isSameFile(moved, original)) {
      throw new Error('原位置已被其他文件占用，禁止覆盖恢复')
    }
    moveFileToFreePlace(moved, original)
  } else {
    if (pathExists(original)) throw new Error('原位置已被占用，禁止覆盖恢复')
    renameEntry(moved, original)
  }
}

function findLongestPath(root: string): string {
  return [...walkTree(root)]
    .map(({ path }) => path)
    .reduce((longest, path) => (Buffer.byteLength(path) > Buffer.byteLength(longest) ? path : longest))
}

/** Whether the path is the folder or lies anywhere in it. */
function isWithin(folder: string, path: string): boolean {
  const way = relative(resolve(folder), resolve(path))
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way)
}
