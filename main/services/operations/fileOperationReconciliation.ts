import type { DatabaseSync } from 'node:sqlite'
import { assertSynchronousOperation } from '../../database/auditedTransaction.ts'
import { findFileOperationCommit } from './fileOperationCommit.ts'
import { digestResult, type FileOperationJournal } from './fileOperationJournal.ts'
import type { FileOperationLease } from './fileOperationLease.ts'
import { classifyFileOperationError, type FileOperationRecord } from './fileOperationRecord.ts'

/** The file side of one kind of operation. Every member may find its own work half done by an earlier call. */
export interface FileOperationHandler {
  /** Whether everything that the operation published is there and unchanged. Only reads. */
  verify(record: FileOperationRecord): boolean
  /** Takes back what the recovery plan describes. An empty plan means that nothing was done yet. */
  compensate(record: FileOperationRecord, savePlan: SavePlan): void
  /** Work that cannot be taken back and therefore waits for the commit. */
  complete?(record: FileOperationRecord, savePlan: SavePlan): void
}

/** Replaces the operation's recovery plan; called before a step that cannot be taken back. */
export type SavePlan = (plan: object) => void

/** The journal of an operation and the books that hold its commit marker. */
export interface OperationStores {
  journal: FileOperationJournal
  db: DatabaseSync
}

/**
 * Brings an operation to its end, whatever interrupted it: with its commit marker in the books its files are
 * finished and checked, without one they are taken back.
 */
export function reconcile(
  stores: OperationStores,
  lease: FileOperationLease,
  record: FileOperationRecord,
  handler: FileOperationHandler,
): void {
  const { journal } = stores
  const { operationId } = record
  lease.assertOwner(journal)
  assertSynchronousOperation(handler.verify)
  assertSynchronousOperation(handler.compensate)
  if (record.state === 'succeeded') return

  const savePlan: SavePlan = (plan) => journal.saveRecoveryPlan(lease, operationId, plan)
  try {
    if (isCommitted(stores, record)) {
      finishFiles(record, handler, savePlan)
      journal.transition(lease, operationId, 'succeeded', { compensation: 'not_needed' })
    } else {
      const returned: unknown = handler.compensate(record, savePlan)
      if (returned !== undefined) throw new TypeError('文件补偿必须同步完成，不得返回 Promise')
      journal.transition(lease, operationId, 'failed', {
        compensation: 'completed',
        errorCode: record.errorCode ?? 'INTERRUPTED',
      })
    }
  } catch (error) {
    requireRecovery(journal, lease, operationId, { compensation: 'failed', error })
    throw error
  }
}

/**
 * Notes that an operation needs a recovery. A full disk may refuse the note, which must not stop what follows:
 * undoing the files makes room again, and an operation that still counts as running is recovered as well.
 */
export function requireRecovery(
  journal: FileOperationJournal,
  lease: FileOperationLease,
  operationId: string,
  { compensation, error }: { compensation: 'pending' | 'failed'; error: unknown },
): void {
  try {
    const errorCode = classifyFileOperationError(error)
    journal.transition(lease, operationId, 'recovery_required', { compensation, errorCode })
  } catch {
    // The caller goes on with the error that led here.
  }
}

/** Whether the books hold the operation's marker. One that belongs to another run needs a person. */
export function isCommitted({ journal, db }: OperationStores, record: FileOperationRecord): boolean {
  const commit = findFileOperationCommit(db, record.operationId)
  if (!commit) return false
  const matches =
    commit.journalId === journal.journalId &&
    commit.requestHash === record.requestHash &&
    commit.resultDigest === digestResult(record.result)
  if (!matches) throw new Error('文件操作提交标记不匹配')
  return true
}

export function verifyFiles(record: FileOperationRecord, handler: FileOperationHandler): boolean {
  const isIntact: unknown = handler.verify(record)
  if (typeof isIntact !== 'boolean') throw new TypeError('文件校验必须同步返回布尔值')
  return isIntact
}

function finishFiles(record: FileOperationRecord, handler: FileOperationHandler, savePlan: SavePlan): void {
  if (handler.complete) {
    assertSynchronousOperation(handler.complete)
    const returned: unknown = handler.complete(record, savePlan)
    if (returned !== undefined) throw new TypeError('文件收尾必须同步完成')
  }
  if (!verifyFiles(record, handler)) throw new Error('已提交文件不完整，需人工处理')
}
