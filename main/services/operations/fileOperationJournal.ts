/*
 * Keeps a lasting record of file operations in a SQLite database beside the books, and gives out
 * the lease without which no operation may be changed. An operation is planned once under its id,
 * then moves through its states and gathers steps, a recovery plan and a result. Methods that
 * change it check the lease first and write in an audited transaction. The row in operations holds
 * the present state, while events gains a line for the plan and for each state change that is
 * written. Failures in reading or writing operations pass through withSideFile, which ties them to
 * the journal's file.
 */
import { createHash } from 'node:crypto'
import { mkdirSync } from 'node:fs'
import { basename, dirname, isAbsolute } from 'node:path'
import type { DatabaseSync } from 'node:sqlite'
import { auditedTransaction } from '../../database/auditedTransaction.ts'
import { refuseWriteProtected } from '../../database/databaseLocation.ts'
import { resolveContainedPath } from '../../files/containedPath.ts'
import { withSideFile } from '../../runtime/sqliteErrors.ts'
import { IS_UNSETTLED_SQL, openJournalFile } from './fileOperationJournalFile.ts'
import { acquireLock, FileOperationLease } from './fileOperationLease.ts'
import {
  type FileOperationIdentity,
  type FileOperationRecord,
  type FileOperationState,
  type FileOperationSummary,
  requireOperationId,
  SHA256_HEX,
} from './fileOperationRecord.ts'
import { isOperationName, planTransition, type TransitionOptions } from './fileOperationTransition.ts'

/**
 * The names are turned into those of FileOperationSummary, so a row needs no further mapping
 * except for the steps. Plan and result are left out, so lists do not carry them.
 */
const SUMMARY_COLUMNS = `operation_id AS operationId, kind, actor_id AS actorId, username, ledger_id AS ledgerId,
  request_hash AS requestHash, state, attempt, created_at AS createdAt, updated_at AS updatedAt,
  started_at AS startedAt, finished_at AS finishedAt, error_code AS errorCode, compensation,
  steps_json AS stepsJson`

/**
 * A row as SQLite gives it, with the steps still as JSON text. toSummary parses them.
 */
interface SummaryRow extends Omit<FileOperationSummary, 'completedSteps'> {
  stepsJson: string
}

/** The memory of all operations on files: what was asked, how far it came and how to undo it. */
export class FileOperationJournal {
  /** Names this journal in the commit markers of the books. */
  readonly journalId: string
  /**
   * The folder of the journal and its lock file: /data/books.db has /data/books.db.operations.
   */
  readonly root: string
  readonly databasePath: string
  readonly #db: DatabaseSync

  /** Opens the journal that lies beside the books, and begins one where there is none. */
  constructor(targetDatabasePath: string) {
    // A relative path would depend on the working directory, and another start could begin a
    // second, empty journal elsewhere.
    if (!isAbsolute(targetDatabasePath)) throw new Error('操作记录必须使用显式绝对数据库路径')
    this.root = resolveContainedPath(
      dirname(targetDatabasePath),
      `${basename(targetDatabasePath)}.operations`,
    )
    // An existing folder is no error, but it keeps the rights it has: the mode counts only for a
    // new one.
    mkdirSync(this.root, { recursive: true, mode: 0o700 })
    this.databasePath = resolveContainedPath(this.root, 'journal.sqlite')
    refuseWriteProtected(this.databasePath)
    this.#db = withSideFile(this.databasePath, () => openJournalFile(this.databasePath))
    try {
      const row = this.#db.prepare(`SELECT value FROM metadata WHERE key = 'journal_id'`).get()
      // A missing row becomes null, which is refused like any other invalid id.
      this.journalId = requireOperationId(row?.value ?? null)
    } catch (error) {
      // A constructor that throws hands out no object, so nobody else could close this connection.
      this.#db.close()
      throw error
    }
  }

  /**
   * Does not end a lease: its lock is a connection of its own and stays until the lease is
   * released.
   */
  close(): void {
    this.#db.close()
  }

  /** Undefined when a file operation runs elsewhere, in this process or another. */
  tryAcquire(): FileOperationLease | undefined {
    const lockPath = resolveContainedPath(this.root, 'execution-lock.sqlite')
    // SQLite locks such a file for reading only, which keeps nobody out.
    refuseWriteProtected(lockPath)
    const lock = withSideFile(lockPath, () => acquireLock(lockPath))
    // A lock held elsewhere comes as undefined and is passed on. Other failures have already been
    // thrown.
    return lock && new FileOperationLease(this, lock)
  }

  /** The operation of this id, new or as an earlier request has left it. */
  plan(lease: FileOperationLease, identity: FileOperationIdentity): FileOperationRecord {
    lease.assertOwner(this)
    const operationId = requireOperationId(identity.operationId)
    const { kind, actorId, username, ledgerId, requestHash } = identity
    if (!isOperationName(kind) || !SHA256_HEX.test(requestHash)) throw new Error('操作种类或请求摘要无效')
    // Lookup and insert share one transaction, so the answer to whether the id is known still
    // holds when the row is written.
    return this.#write(() => {
      const known = this.getRecoveryRecord(operationId)
      if (known) {
        // The user name is not compared, so somebody renamed in between can still repeat the
        // request.
        const isSameRequest =
          known.kind === kind &&
          known.actorId === actorId &&
          known.ledgerId === ledgerId &&
          known.requestHash === requestHash
        if (!isSameRequest) throw new Error('operationId 已绑定其他请求')
        // Nothing is written for a repeat. The caller has to look at the state, which may be
        // anything from planned to succeeded.
        return known
      }
      const now = new Date().toISOString()
      this.#db
        .prepare(
          `INSERT INTO operations (operation_id, kind, actor_id, username, ledger_id, request_hash, state,
             created_at, updated_at)
           VALUES (?, ?, ?, ?, ?, ?, 'planned', ?, ?)`,
        )
        .run(operationId, kind, actorId, username, ledgerId, requestHash, now, now)
      // Read back, because the schema fills in some values: attempt 0, compensation not_needed, an
      // empty list of steps and an empty plan.
      const record = this.requireRecord(operationId)
      this.#recordEvent(record)
      return record
    })
  }

  /** Replaces what a later recovery needs to know to finish or undo the operation. */
  saveRecoveryPlan(lease: FileOperationLease, operationId: string, plan: object): void {
    lease.assertOwner(this)
    const record = this.requireRecord(operationId)
    // A failed operation still takes a new plan, since it may be tried again. Only success closes
    // it.
    if (record.state === 'succeeded') throw new Error('当前操作状态不允许更改恢复计划')
    this.#write(() =>
      this.#db
        .prepare('UPDATE operations SET plan_json = ?, updated_at = ? WHERE operation_id = ?')
        .run(JSON.stringify(plan), new Date().toISOString(), record.operationId),
    )
  }

  /**
   * Adds a step to the completed ones, in the order in which they were first reached. Noting
   * files_staged twice leaves one entry, though updated_at moves on. No event is written.
   */
  checkpoint(lease: FileOperationLease, operationId: string, step: string): void {
    lease.assertOwner(this)
    const id = requireOperationId(operationId)
    if (!isOperationName(step)) throw new Error('步骤名称无效')
    this.#write(() => {
      // The list is written back whole, so it has to be read in the same transaction.
      const { state, completedSteps } = this.requireRecord(id)
      if (state !== 'running') throw new Error('只有运行中操作可以记录步骤')
      this.#db
        .prepare('UPDATE operations SET steps_json = ?, updated_at = ? WHERE operation_id = ?')
        .run(JSON.stringify([...new Set([...completedSteps, step])]), new Date().toISOString(), id)
    })
  }

  /** Stores what the operation will answer, and gives the digest that its commit marker carries. */
  savePreparedResult(lease: FileOperationLease, operationId: string, result: unknown): string {
    lease.assertOwner(this)
    const record = this.requireRecord(operationId)
    if (record.state !== 'running') throw new Error('只有运行中操作可以准备返回结果')
    // Done before the write, so a result that cannot be serialized leaves the stored one
    // untouched.
    const text = serializeResult(result)
    this.#write(() =>
      this.#db
        .prepare('UPDATE operations SET result_json = ?, updated_at = ? WHERE operation_id = ?')
        .run(text, new Date().toISOString(), record.operationId),
    )
    // Taken from the very text that was stored, because one different character would give another
    // digest.
    return digestResultText(text)
  }

  /**
   * Moves an operation to another state, with the row and its event written together.
   * planTransition decides: it throws for a forbidden change, before anything is written, and
   * gives nothing for a repeat without effect, which then leaves even updated_at alone.
   */
  transition(
    lease: FileOperationLease,
    operationId: string,
    state: FileOperationState,
    options: TransitionOptions = {},
  ): void {
    lease.assertOwner(this)
    const id = requireOperationId(operationId)
    this.#write(() => {
      const record = this.requireRecord(id)
      const next = planTransition(record, state, options, new Date().toISOString())
      if (!next) return
      this.#db
        .prepare(
          `UPDATE operations SET state = ?, attempt = ?, updated_at = ?, started_at = ?, finished_at = ?,
             error_code = ?, compensation = ?, steps_json = ? WHERE operation_id = ?`,
        )
        .run(
          next.state,
          next.attempt,
          next.updatedAt,
          next.startedAt,
          next.finishedAt,
          next.errorCode,
          next.compensation,
          JSON.stringify(next.completedSteps),
          id,
        )
      // The new values lie over the old record, so the event gets the id from the one and state,
      // time, error and compensation from the other.
      this.#recordEvent({ ...record, ...next })
    })
  }

  /**
   * Gives undefined for an unknown id but throws for a malformed one.
   */
  getRecoveryRecord(operationId: string): FileOperationRecord | undefined {
    const id = requireOperationId(operationId)
    const sql = `SELECT ${SUMMARY_COLUMNS}, plan_json AS planJson, result_json AS resultJson
      FROM operations WHERE operation_id = ?`
    const row = withSideFile(this.databasePath, () => this.#db.prepare(sql).get(id))
    if (!row) return undefined
    const { planJson, resultJson, ...summary } = row as unknown as SummaryRow & {
      planJson: string
      resultJson: string | null
    }
    // A null result is ambiguous: either none was stored, or the stored one is null itself.
    return {
      ...toSummary(summary),
      recoveryPlan: JSON.parse(planJson),
      result: resultJson === null ? null : JSON.parse(resultJson),
    }
  }

  requireRecord(operationId: string): FileOperationRecord {
    const record = this.getRecoveryRecord(operationId)
    if (!record) throw new Error('文件操作记录不存在')
    return record
  }

  list(): FileOperationSummary[] {
    return this.#listWhere('TRUE')
  }

  /** The operations that still need a recovery or a person. */
  listUnsettled(): FileOperationSummary[] {
    return this.#listWhere(IS_UNSETTLED_SQL)
  }

  /** A damaged page may turn up in any change. */
  #write<Result>(change: () => Result): Result {
    // The transaction lies inside withSideFile, so a failure while it begins or commits is covered
    // too.
    return withSideFile(this.databasePath, () => auditedTransaction(this.#db, change))
  }

  /**
   * The condition becomes part of the SQL as it stands, so it must be fixed text and not a value
   * from a request. Operations of the same millisecond are ordered by id, which keeps the order
   * stable.
   */
  #listWhere(condition: string): FileOperationSummary[] {
    const sql = `SELECT ${SUMMARY_COLUMNS} FROM operations WHERE ${condition} ORDER BY created_at, operation_id`
    const rows = withSideFile(this.databasePath, () => this.#db.prepare(sql).all())
    return (rows as unknown as SummaryRow[]).map(toSummary)
  }

  /**
   * To be called within #write, so that state and event are saved together or not at all. The
   * event takes updatedAt as its time and so matches the row.
   */
  #recordEvent({ operationId, state, updatedAt, errorCode, compensation }: FileOperationSummary): void {
    this.#db
      .prepare(
        `INSERT INTO events (operation_id, state, created_at, error_code, compensation) VALUES (?, ?, ?, ?, ?)`,
      )
      .run(operationId, state, updatedAt, errorCode, compensation)
  }
}

/** The digest of a result as a commit marker carries it. */
export function digestResult(result: unknown): string {
  // Uses the same text as savePreparedResult, so equal results give equal digests. The order of
  // keys counts: {"a":1,"b":2} and {"b":2,"a":1} differ.
  return digestResultText(serializeResult(result))
}

function digestResultText(text: string): string {
  return createHash('sha256').update(text).digest('hex')
}

function serializeResult(result: unknown): string {
  let text: string | undefined
  try {
    text = JSON.stringify(result)
  } catch (cause) {
    throw new Error('文件操作结果必须可以序列化', { cause })
  }
  // JSON.stringify does not throw for undefined or a function but gives undefined, which could be
  // neither stored nor digested.
  if (text === undefined) throw new Error('文件操作结果必须可以序列化')
  return text
}

function toSummary({ stepsJson, ...row }: SummaryRow): FileOperationSummary {
  return { ...row, completedSteps: JSON.parse(stepsJson) }
}
