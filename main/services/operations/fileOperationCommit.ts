import type { DatabaseSync } from 'node:sqlite'
import { requireOperationId, SHA256_HEX } from './fileOperationRecord.ts'

/** Stands in the books from the moment in which an operation's bookings do. */
export interface FileOperationCommit {
  operationId: string
  journalId: string
  requestHash: string
  resultDigest: string
}

/** Writes the marker in the transaction of the business change, so that a crash leaves both or neither. */
export function recordFileOperationCommit(db: DatabaseSync, marker: FileOperationCommit): void {
  if (!db.isTransaction) throw new Error('文件操作提交标记必须位于业务事务中')
  if (!SHA256_HEX.test(marker.requestHash) || !SHA256_HEX.test(marker.resultDigest)) {
    throw new Error('文件操作提交摘要无效')
  }
  db.prepare(
    `INSERT INTO file_operation_commits (operation_id, journal_id, request_hash, result_digest)
     VALUES (?, ?, ?, ?)`,
  ).run(
    requireOperationId(marker.operationId),
    requireOperationId(marker.journalId),
    marker.requestHash,
    marker.resultDigest,
  )
}

export function findFileOperationCommit(
  db: DatabaseSync,
  operationId: string,
): FileOperationCommit | undefined {
  return db
    .prepare(
      `SELECT operation_id AS operationId, journal_id AS journalId, request_hash AS requestHash,
         result_digest AS resultDigest
       FROM file_operation_commits WHERE operation_id = ?`,
    )
    .get(operationId) as FileOperationCommit | undefined
}
