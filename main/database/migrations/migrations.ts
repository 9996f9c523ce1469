import type { DatabaseSync } from 'node:sqlite'
import { auditedTransaction } from '../auditedTransaction.ts'
import { checkDatabaseIntegrity } from '../databaseIntegrity.ts'
import { CURRENT_SCHEMA_VERSION, createCurrentSchema } from '../schema.ts'
import { readVersion } from '../schemaVersion.ts'
import { withExclusiveConnection } from './exclusiveConnection.ts'
import { migrateLegacyDataAndIndexes } from './legacyData.ts'
import { migrateLegacyStructure, validateLegacyObjects } from './legacyStructure.ts'
import { getSchemaObjects, validateSchema } from './migrationSchema.ts'
import {
  migrateAuditLogIndex,
  migrateAuthRevision,
  migrateElectronicVoucherWorkflow,
  migrateFileOperationCommits,
} from './migrationSteps.ts'
import { createRecoveryCopy } from './recoveryCopy.ts'
import { SchemaMigrationError } from './schemaMigrationError.ts'

export interface MigrationRunResult {
  fromVersion: number
  toVersion: number
  /** An empty database received the current schema. */
  created: boolean
  /** The steps that this run committed. */
  applied: number[]
  /** The copy of the books from before the run. */
  backupPath: string | null
}

interface Migration {
  version: number
  name: string
  run(db: DatabaseSync): void
}

const MIGRATIONS: readonly Migration[] = [
  { version: 1, name: 'legacy 结构归一与原记录归档', run: migrateLegacyStructure },
  { version: 2, name: '历史元数据归一与唯一索引', run: migrateLegacyDataAndIndexes },
  { version: 3, name: '授权版本与最小会话身份', run: migrateAuthRevision },
  { version: 4, name: '文件操作原子提交标记', run: migrateFileOperationCommits },
  { version: 5, name: '审计日志统一时间索引', run: migrateAuditLogIndex },
  { version: 6, name: '电子凭证处理错误与来源唯一约束', run: migrateElectronicVoucherWorkflow },
]

/**
 * Brings the open books to the current schema, or checks them when they have it. Each step commits by itself,
 * so that an interrupted run goes on from where it stood.
 */
export function runDatabaseMigrations(
  db: DatabaseSync,
  { backupDirectory }: { backupDirectory?: string } = {},
): MigrationRunResult {
  if (db.isTransaction) throw new Error('迁移 runner 不允许嵌套在外部事务中')
  if (isReadOnly(db)) throw new Error(`账簿文件不能写入：${db.location()}`)
  requireGaplessSteps()

  const result: MigrationRunResult = {
    fromVersion: readVersion(db),
    toVersion: CURRENT_SCHEMA_VERSION,
    created: false,
    applied: [],
    backupPath: null,
  }
  if (result.fromVersion === CURRENT_SCHEMA_VERSION) {
    checkCurrentDatabase(db)
    return result
  }
  const run: MigrationRun = { result, step: result.fromVersion + 1, backupDirectory }
  try {
    withExclusiveConnection(db, () => migrate(db, run))
  } catch (cause) {
    throw new SchemaMigrationError(result.fromVersion, run.step, result.backupPath, cause)
  }
  return result
}

/** How far a run has come, for the message of a failure. */
interface MigrationRun {
  result: MigrationRunResult
  step: number
  backupDirectory: string | undefined
}

function migrate(db: DatabaseSync, run: MigrationRun): void {
  const { result } = run
  // Another process may have migrated the file while this one waited for the lock.
  result.fromVersion = readVersion(db)
  if (result.fromVersion === CURRENT_SCHEMA_VERSION) {
    checkCurrentDatabase(db)
    return
  }
  const isEmpty = getSchemaObjects(db).length === 0
  if (result.fromVersion === 0) validateLegacyObjects(db)
  if (!isEmpty && db.location() !== null) result.backupPath = createRecoveryCopy(db, run.backupDirectory)
  if (isEmpty && result.fromVersion === 0) {
    run.step = CURRENT_SCHEMA_VERSION
    createSchema(db)
    result.created = true
    return
  }
  for (const migration of MIGRATIONS.slice(result.fromVersion)) {
    run.step = migration.version
    runStep(db, migration)
    result.applied.push(migration.version)
  }
}

function createSchema(db: DatabaseSync): void {
  auditedTransaction(db, () => {
    createCurrentSchema(db)
    checkCurrentDatabase(db)
    writeVersion(db, CURRENT_SCHEMA_VERSION)
  })
}

function runStep(db: DatabaseSync, { version, run }: Migration): void {
  auditedTransaction(db, () => {
    if (readVersion(db) !== version - 1) throw new Error('迁移源版本发生变化')
    run(db)
    checkDatabaseIntegrity(db)
    // Step 1 leaves the indexes to step 2.
    validateSchema(db, version >= 2, version)
    writeVersion(db, version)
  })
}

function checkCurrentDatabase(db: DatabaseSync): void {
  checkDatabaseIntegrity(db)
  validateSchema(db)
}

function writeVersion(db: DatabaseSync, version: number): void {
  db.exec(`PRAGMA user_version = ${version}`)
}

/**
 * Nothing says outright whether a connection may write, and a try would take the write lock on every start.
 * But SQLite plans only a read transaction for a connection that may not.
 */
function isReadOnly(db: DatabaseSync): boolean {
  const begin = db.prepare('EXPLAIN BEGIN IMMEDIATE').all()
  return begin.some(({ opcode, p1, p2 }) => opcode === 'Transaction' && p1 === 0 && p2 === 0)
}

function requireGaplessSteps(): void {
  if (MIGRATIONS.some(({ version }, index) => version !== index + 1)) {
    throw new Error('迁移编号必须严格连续递增')
  }
  if (MIGRATIONS.length !== CURRENT_SCHEMA_VERSION) throw new Error('迁移注册表与当前版本不一致')
}
