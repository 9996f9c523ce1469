import type { DatabaseSync } from 'node:sqlite'
import {
  assertSynchronousOperation,
  auditedTransaction,
  isDeferred,
} from '../../database/auditedTransaction.ts'
import { isContainerGivenUp, isOutOfReach } from './artifactPlan.ts'
import { findFileOperationCommit, recordFileOperationCommit } from './fileOperationCommit.ts'
import { isOfOtherBooks } from './fileOperationDatabaseRecovery.ts'
import type { FileOperationJournal } from './fileOperationJournal.ts'
import type { FileOperationLease } from './fileOperationLease.ts'
import {
  type FileOperationHandler,
  isCommitted,
  type OperationStores,
  reconcile,
  requireRecovery,
  verifyFiles,
} from './fileOperationReconciliation.ts'
import {
  classifyFileOperationError,
  type FileOperationIdentity,
  type FileOperationKind,
  type FileOperationRecord,
  findOperationFolder,
  requireOperationId,
} from './fileOperationRecord.ts'

/** Stores the result and the commit marker in the candidate's own transaction. */
export type CommitCandidate = (candidate: DatabaseSync, result: unknown) => void

export interface RecoveryCounts {
  /** True when a file operation runs elsewhere; nothing was looked at then. */
  busy: boolean
  recovered: number
  /** Operations that a person has to look at. */
  manual: number
}

/**
 * Settles an operation whose files a person has taken away. It would otherwise stay open for good, and with it
 * the ban on replacing the books.
 */
const NOTHING_LEFT: FileOperationHandler = { verify: () => true, compensate: () => undefined }

/** Runs operations that change files and books together, so that a crash leaves both changes or neither. */
export class FileOperationLifecycle {
  readonly #stores: OperationStores

  constructor(journal: FileOperationJournal, db: DatabaseSync) {
    this.#stores = { journal, db }
  }

  /**
   * Prepares files, then commits the bookings that belong to them. Asked again with the same operation id,
   * it gives the first result back, or tries again what had failed.
   */
  execute<Result>(
    identity: FileOperationIdentity,
    handler: FileOperationHandler,
    prepare: (lease: FileOperationLease) => void,
    commit: () => Result,
  ): Result {
    const { journal, db } = this.#stores
    assertSynchronous(prepare, commit, handler)
    if (db.isTransaction) throw new Error('文件操作生命周期不得嵌套在数据库事务中')
    return this.#withLease((lease) => {
      const planned = journal.plan(lease, identity)
      const earlier = this.#settleEarlierRun(
        lease,
        planned,
        handler,
        '历史操作结果与当前数据不一致，禁止重复执行',
      )
      if (earlier) return earlier.result as Result

      const { operationId } = planned
      this.#startRun(lease, planned)
      try {
        if (isDeferred(prepare(lease))) throw new TypeError('文件操作准备回调不得返回 Promise')
        const result = auditedTransaction(db, () => {
          const value = commit()
          if (isDeferred(value)) throw new TypeError('文件操作提交回调不得返回 Promise')
          this.#markCommitted(lease, planned, db, value)
          if (!verifyFiles(journal.requireRecord(operationId), handler)) throw new Error('文件发布校验失败')
          return value
        })
        reconcile(this.#stores, lease, journal.requireRecord(operationId), handler)
        return result
      } catch (error) {
        requireRecovery(journal, lease, operationId, { compensation: 'pending', error })
        const errorCode = classifyFileOperationError(error)
        reconcile(this.#stores, lease, { ...journal.requireRecord(operationId), errorCode }, handler)
        const settled = journal.requireRecord(operationId)
        if (settled.state === 'succeeded') return settled.result as Result
        throw error
      }
    })
  }

  /**
   * Replaces the whole database file. The bookings and the marker are committed in the candidate, so only the
   * reopened books can tell whether the replacement happened.
   */
  executeReplacement<Result>(
    identity: FileOperationIdentity,
    handler: FileOperationHandler,
    replace: (commitCandidate: CommitCandidate, lease: FileOperationLease) => void,
    reopen: () => DatabaseSync,
  ): Result {
    const { journal, db } = this.#stores
    assertSynchronous(replace, reopen, handler)
    if (db.isTransaction) throw new Error('数据库替换不得嵌套在事务中')
    return this.#withLease((lease) => {
      const operationId = requireOperationId(identity.operationId)
      assertOthersSettled(this.#stores, identity)
      const planned = journal.plan(lease, identity)
      const earlier = this.#settleEarlierRun(
        lease,
        planned,
        handler,
        '历史数据库替换结果不一致，禁止重复执行',
      )
      if (earlier) return earlier.result as Result

      const settleReopened = (): FileOperationRecord => {
        reconcile({ journal, db: reopen() }, lease, journal.requireRecord(operationId), handler)
        return journal.requireRecord(operationId)
      }
      this.#startRun(lease, planned)
      try {
        const returned: unknown = replace((candidate, result) => {
          if (!candidate.isTransaction) throw new Error('候选库标记必须与业务在同一事务提交')
          this.#markCommitted(lease, planned, candidate, result)
        }, lease)
        if (returned !== undefined) throw new TypeError('数据库替换必须同步完成')
        const settled = settleReopened()
        if (settled.state !== 'succeeded') throw new Error('数据库替换未提交')
        return settled.result as Result
      } catch (error) {
        requireRecovery(journal, lease, operationId, { compensation: 'pending', error })
        try {
          const settled = settleReopened()
          if (settled.state === 'succeeded') return settled.result as Result
        } catch {
          // The operation stays open for the next start; the user is told what went wrong first.
        }
        throw error
      }
    })
  }

  /** Settles everything that earlier processes have left unfinished. */
  recoverPending(handlers: Record<FileOperationKind, FileOperationHandler>): RecoveryCounts {
    const { journal, db } = this.#stores
    if (db.isTransaction) throw new Error('文件操作恢复不得嵌套在数据库事务中')
    const counts: RecoveryCounts = { busy: false, recovered: 0, manual: 0 }
    const lease = journal.tryAcquire()
    if (!lease) return { ...counts, busy: true }
    try {
      for (const { operationId, kind } of journal.listUnsettled()) {
        if (!Object.hasOwn(handlers, kind)) {
          const errorCode = 'UNKNOWN_OPERATION_KIND'
          journal.transition(lease, operationId, 'recovery_required', { compensation: 'failed', errorCode })
          counts.manual += 1
          continue
        }
        try {
          const record = journal.requireRecord(operationId)
          // The audit log tells it once, and not at every start until the stick is back.
          if (record.compensation === 'failed' && isOutOfReach(record)) {
            counts.manual += 1
            continue
          }
          const handler = isContainerGivenUp(record) ? NOTHING_LEFT : handlers[kind as FileOperationKind]
          if (isOfOtherBooks(record, db.location() ?? '')) this.#settleByMarker(lease, record)
          else reconcile(this.#stores, lease, record, handler)
          counts.recovered += 1
        } catch {
          counts.manual += 1
        }
      }
      return counts
    } finally {
      lease.release()
    }
  }

  /**
   * For books that were copied meanwhile. Their marker needn't fit: copying takes a while, so they may be from after the
   * replacement, and the journal beside them from before its result was known.
   */
  #settleByMarker(lease: FileOperationLease, { operationId, errorCode }: FileOperationRecord): void {
    const { journal, db } = this.#stores
    if (findFileOperationCommit(db, operationId)) {
      journal.transition(lease, operationId, 'succeeded', { compensation: 'not_needed' })
    } else {
      const options = { compensation: 'completed', errorCode: errorCode ?? 'INTERRUPTED' } as const
      journal.transition(lease, operationId, 'failed', options)
    }
  }

  #withLease<Result>(action: (lease: FileOperationLease) => Result): Result {
    const lease = this.#stores.journal.tryAcquire()
    if (!lease) throw new Error('其他文件操作正在执行，请稍后重试')
    try {
      return action(lease)
    } finally {
      lease.release()
    }
  }

  /** The record of an earlier run that reached the books; undefined when the operation is to run now. */
  #settleEarlierRun(
    lease: FileOperationLease,
    record: FileOperationRecord,
    handler: FileOperationHandler,
    inconsistentMessage: string,
  ): FileOperationRecord | undefined {
    if (record.state === 'planned') return undefined
    if (record.state === 'succeeded') {
      if (isCommitted(this.#stores, record) && verifyFiles(record, handler)) return record
      throw new Error(inconsistentMessage)
    }
    reconcile(this.#stores, lease, record, handler)
    const settled = this.#stores.journal.requireRecord(record.operationId)
    return settled.state === 'succeeded' ? settled : undefined
  }

  #startRun(lease: FileOperationLease, { operationId, state }: FileOperationRecord): void {
    const { journal } = this.#stores
    // What an earlier run had done is undone by now. A crash in this one must not undo it a second time.
    if (state !== 'planned') journal.saveRecoveryPlan(lease, operationId, {})
    journal.transition(lease, operationId, 'running', { compensation: 'pending', completedSteps: [] })
  }

  #markCommitted(
    lease: FileOperationLease,
    { operationId, requestHash }: FileOperationRecord,
    db: DatabaseSync,
    result: unknown,
  ): void {
    const { journal } = this.#stores
    const resultDigest = journal.savePreparedResult(lease, operationId, result)
    recordFileOperationCommit(db, { operationId, journalId: journal.journalId, requestHash, resultDigest })
  }
}

/** Only a person can settle what is left, and has to know where to look. */
function assertOthersSettled(
  { journal, db }: OperationStores,
  { operationId, kind }: FileOperationIdentity,
): void {
  // A lost memory stick must not bar this for good. If it does come back, its files are settled by the commit marker in
  // the books, which an import keeps.
  const isHarmless = (record: FileOperationRecord) =>
    isOutOfReach(record) && (kind === 'backup_import' || !findFileOperationCommit(db, record.operationId))
  const records = journal
    .listUnsettled()
    .filter((other) => other.operationId !== operationId)
    .map((other) => journal.requireRecord(other.operationId))
    .filter((record) => !isHarmless(record))
  if (records.length === 0) return
  const folders = records.flatMap((record) => findOperationFolder(record) ?? [])
  const message = '存在尚未恢复完成的文件操作，禁止替换数据库'
  const places = folders.length > 0 ? `：${folders.join('、')}` : ''
  const advice = records.some(isOutOfReach)
    ? '。请接上所在的磁盘；磁盘已丢失时，请重新建立上级文件夹。然后重新启动应用'
    : ''
  throw new Error(`${message}${places}${advice}`)
}

function assertSynchronous(
  first: (...args: never[]) => unknown,
  second: (...args: never[]) => unknown,
  { verify, compensate, complete }: FileOperationHandler,
): void {
  for (const callback of [first, second, verify, compensate, complete]) {
    if (callback) assertSynchronousOperation(callback)
  }
}
