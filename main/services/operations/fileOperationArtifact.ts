import { randomUUID } from 'node:crypto'
import { mkdirSync, rmdirSync, unlinkSync } from 'node:fs'
import { isAbsolute, join } from 'node:path'
import { assertSynchronousOperation, isDeferred } from '../../database/auditedTransaction.ts'
import { assertReachedWithoutLinks } from '../../files/containedPath.ts'
import { writeDurable } from '../../files/durableFile.ts'
import { pathExists } from '../../files/fileIdentity.ts'
import { ensureDirectory } from '../../files/fileIntegrity.ts'
import {
  fingerprintTree,
  flushFolder,
  flushTree,
  type TreeInventory,
  treeDigest,
  walkTree,
} from '../../files/fileTree.ts'
import { assertPossiblePath } from '../../files/possiblePath.ts'
import { renameEntry } from '../../files/renameEntry.ts'
import {
  type ArtifactRecoveryPlan,
  artifactDirectoryName,
  artifactRoot,
  isBareContainer,
  isOutOfReach,
  OWNER_FILE_NAME,
  readArtifactPlan,
  requireOwnedArtifact,
} from './artifactPlan.ts'
import type { FileOperationJournal } from './fileOperationJournal.ts'
import type { FileOperationLease } from './fileOperationLease.ts'
import type { FileOperationHandler, SavePlan } from './fileOperationReconciliation.ts'
import { type FileOperationRecord, hasRecoveryPlan } from './fileOperationRecord.ts'

const CONTENT_FOLDERS = ['staging', 'result']

/** Lies in the container once the books have recorded its files, for copies of the books that know nothing of it. */
const RECORDED_FILE_NAME = '.recorded'

/**
 * Lets the operation write its files into a folder of its own below the parent and publishes them there by
 * one rename. Gives the path of the published folder. Whatever fails is left to the recovery.
 */
export function prepareFileOperationArtifact(
  journal: FileOperationJournal,
  lease: FileOperationLease,
  operationId: string,
  parent: string,
  write: (stagingPath: string, resultPath: string) => void,
  metadata: Record<string, unknown> = {},
): string {
  assertSynchronousOperation(write)
  if (!isAbsolute(parent)) throw new Error('产物目录必须是显式绝对路径')
  const plan: ArtifactRecoveryPlan = {
    ...metadata,
    artifactVersion: 1,
    parent,
    directory: artifactDirectoryName(operationId),
    owner: randomUUID(),
  }
  // Before the plan is stored: the recovery reaches no folder behind a link, nor one that cannot exist.
  assertPossiblePath(parent)
  assertPossiblePath(join(artifactRoot(plan), 'staging'))
  // So a folder that the recovery misses has gone, and was not merely never made.
  ensureDirectory(parent, 0o700)
  flushFolder(parent)
  journal.saveRecoveryPlan(lease, operationId, plan)

  const container = createContainer(plan)
  const staging = join(container, 'staging')
  const result = join(container, 'result')
  mkdirSync(staging)
  if (isDeferred(write(staging, result))) throw new TypeError('产物写入回调不得返回 Promise')
  flushTree(staging)
  journal.saveRecoveryPlan(lease, operationId, { ...plan, ...fingerprintTree(staging) })
  journal.checkpoint(lease, operationId, 'files_staged')

  if (pathExists(result)) throw new Error('发布目标已存在，禁止覆盖')
  renameEntry(staging, result)
  journal.checkpoint(lease, operationId, 'files_published')
  return result
}

export function assertFileOperationArtifactOwner(record: FileOperationRecord): void {
  requireOwnedArtifact(readArtifactPlan(record))
}

/**
 * Whether these books are a copy, made while the original ones were still at work on the files, which they have finished
 * since.
 */
export function isFinishedByOriginal(record: FileOperationRecord): boolean {
  const plan = readArtifactPlan(record)
  const container = artifactRoot(plan)
  // Nothing is published before its digest is stored.
  const isPublishedSince = !plan.digest && pathExists(join(container, 'result'))
  return isPublishedSince || pathExists(join(container, RECORDED_FILE_NAME))
}

/** Keeps or removes the container as a whole. */
export const fileOperationArtifactRecovery: FileOperationHandler = {
  verify(record) {
    const plan = readArtifactPlan(record)
    const container = requireOwnedArtifact(plan)
    return plan.digest !== undefined && treeDigest(join(container, 'result')) === plan.digest
  },

  complete(record) {
    try {
      writeDurable(join(requireOwnedArtifact(readArtifactPlan(record)), RECORDED_FILE_NAME), '', 0o600)
    } catch {
      // The books themselves don't need it.
    }
  },

  compensate(record, savePlan) {
    if (!hasRecoveryPlan(record)) return
    const plan = readArtifactPlan(record)
    const container = artifactRoot(plan)
    if (!pathExists(container)) {
      if (record.compensation === 'completed' || !isOutOfReach(record)) return
      throw new Error(
        `找不到文件夹：${plan.parent}。其中可能留有未完成的文件，请接上它所在的磁盘后重新启动应用`,
      )
    }
    if (isFinishedByOriginal(record)) return
    if (!isBareContainer(container)) removeContents(plan, savePlan)
    const marker = join(container, OWNER_FILE_NAME)
    if (pathExists(marker)) unlinkSync(marker)
    rmdirSync(container)
  },
}

function createContainer(plan: ArtifactRecoveryPlan): string {
  const container = artifactRoot(plan)
  mkdirSync(container, { mode: 0o700 })
  writeDurable(join(container, OWNER_FILE_NAME), plan.owner, 0o600)
  return container
}

/** Removes what the operation wrote. Nothing goes before everything has proved to be the operation's own. */
function removeContents(plan: ArtifactRecoveryPlan, savePlan: SavePlan): void {
  const container = requireOwnedArtifact(plan)
  // A link or a special file anywhere ends this walk, and with it the clean-up.
  const entries = [...walkTree(container)].filter(({ path }) => path !== '' && path !== OWNER_FILE_NAME)
  if (!entries.every(({ path }) => CONTENT_FOLDERS.includes(path.split('/')[0]!))) {
    throw new Error('产物目录出现非本操作文件，禁止清理')
  }
  for (const name of CONTENT_FOLDERS) assertUnchanged(join(container, name), plan)

  // Folders after their contents, each path looked up anew. Only empty folders go: what came in after the
  // comparison stays and stops the removal.
  for (const { absolutePath, isDirectory } of entries.reverse()) {
    assertReachedWithoutLinks(absolutePath)
    if (isDirectory) rmdirSync(absolutePath)
    else unlinkSync(absolutePath)
  }
  savePlan({ ...plan, cleanupFinalizing: true })
}

/** Files that are missing are no change: an earlier clean-up may have removed them. */
function assertUnchanged(folder: string, { digest, inventory }: ArtifactRecoveryPlan): void {
  // Without a fingerprint the operation ended while it was writing into its own container.
  if (!pathExists(folder) || (!digest && !inventory)) return
  const current = fingerprintTree(folder)
  const isUnchanged = inventory ? isPartOf(inventory, current.inventory) : current.digest === digest
  if (!isUnchanged) throw new Error('产物内容已改变，禁止自动清理')
}

function isPartOf(whole: TreeInventory, part: TreeInventory): boolean {
  return Object.entries(part).every(([path, value]) => whole[path] === value)
}
