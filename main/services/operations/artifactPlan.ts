import { lstatSync, readdirSync, readFileSync } from 'node:fs'
import { isAbsolute, join } from 'node:path'
import { resolveContainedPath } from '../../files/containedPath.ts'
import { pathExists } from '../../files/fileIdentity.ts'
import type { TreeInventory } from '../../files/fileTree.ts'
import { assertPossiblePath } from '../../files/possiblePath.ts'
import { type FileOperationRecord, requireOperationId } from './fileOperationRecord.ts'

export const OWNER_FILE_NAME = '.owner'

/** What the journal knows of an operation's container, the folder in which the operation works. */
export interface ArtifactRecoveryPlan {
  artifactVersion: 1
  parent: string
  directory: string
  /** Stands in the container's owner marker, so that recovery touches no folder of somebody else. */
  owner: string
  digest?: string
  inventory?: TreeInventory
  cleanupFinalizing?: true
}

export function readArtifactPlan({ recoveryPlan, operationId }: FileOperationRecord): ArtifactRecoveryPlan {
  const { artifactVersion, parent, directory, owner } = recoveryPlan
  const isValid =
    artifactVersion === 1 &&
    typeof parent === 'string' &&
    isAbsolute(parent) &&
    directory === artifactDirectoryName(operationId) &&
    typeof owner === 'string'
  if (!isValid) throw new Error('文件操作恢复计划无效')
  requireOperationId(owner)
  return recoveryPlan as unknown as ArtifactRecoveryPlan
}

export function artifactDirectoryName(operationId: string): string {
  return `operation-${requireOperationId(operationId)}`
}

/** The container of the operation, looked up anew each time: its way must not lead through a link. */
export function artifactRoot({
  parent,
  directory,
}: Pick<ArtifactRecoveryPlan, 'parent' | 'directory'>): string {
  return resolveContainedPath(parent, directory)
}

/** The path of the container, once its marker has proved whose it is. */
export function requireOwnedArtifact(plan: ArtifactRecoveryPlan): string {
  const container = artifactRoot(plan)
  if (readFileSync(join(container, OWNER_FILE_NAME), 'utf8') !== plan.owner) {
    throw new Error('产物目录归属不匹配')
  }
  return container
}

/**
 * Whether somebody has removed the container since a recovery failed on it. Without its folder the container
 * may only be out of reach, on a memory stick for one.
 */
export function isContainerGivenUp({ compensation, recoveryPlan }: FileOperationRecord): boolean {
  const { parent, directory } = recoveryPlan as Partial<ArtifactRecoveryPlan>
  if (compensation !== 'failed' || !parent || !directory) return false
  return pathExists(parent) && !pathExists(artifactRoot({ parent, directory }))
}

/**
 * Whether the disk with the operation's files may be gone: a memory stick that was pulled. The folder was there when the
 * operation began. At a path that can't exist an older release has left nothing.
 */
export function isOutOfReach({ recoveryPlan }: FileOperationRecord): boolean {
  const { parent } = recoveryPlan as Partial<ArtifactRecoveryPlan>
  if (!parent) return false
  try {
    if (pathExists(parent)) return false
  } catch {
    // A stick that was pulled while it was in use, or a card reader without its card.
    return true
  }
  try {
    assertPossiblePath(parent)
    return true
  } catch {
    return false
  }
}

/**
 * Whether the process ended while it made or removed this container: there is nothing in it but, at most, an
 * owner marker that never got its text.
 */
export function isBareContainer(container: string): boolean {
  const entries = readdirSync(container)
  if (entries.length === 0) return true
  if (entries.length > 1 || entries[0] !== OWNER_FILE_NAME) return false
  const marker = lstatSync(join(container, OWNER_FILE_NAME))
  return marker.isFile() && marker.size === 0
}
