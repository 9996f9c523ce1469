import { existsSync, mkdirSync, rmSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { blameFile } from '../../runtime/explainError.ts'
import { copyDurable, writeDurable } from '../durableFile.ts'
import { flushFolder, flushTree } from '../fileTree.ts'
import { renameEntry } from '../renameEntry.ts'
import {
  assetLocation,
  type DatabaseSwitchJournal,
  MEMBER_SUFFIXES,
  MEMBERS,
  RECOVERY_OWNER,
  recoveryPath,
  settleSwitch,
} from './databaseSwitchRecovery.ts'
import { listImportStaging, removeImportStaging } from './importStaging.ts'
import { withDatabaseReplacementLock } from './switchLock.ts'

/** The attachments of an imported ledger, which move in together with the new file of the books. */
export interface AssetBatch {
  preparedPath: string
  generation: string
}

/**
 * Puts a copy of the prepared file in the place of the books. Whatever happens, a power cut included, either the
 * new file and its attachments are there afterwards, or all files from before. Nobody may have the books or
 * the prepared file open.
 */
export function switchDatabaseFile(preparedPath: string, databasePath: string, assets?: AssetBatch): void {
  withDatabaseReplacementLock(databasePath, () => {
    settleSwitch(databasePath)
    const recovery = recoveryPath(databasePath)
    mkdirSync(recovery)
    try {
      publishSwitch(recovery, { preparedPath, databasePath, assets })
      replaceFiles(recovery, { databasePath, assets })
    } catch (error) {
      settleFailedSwitch(databasePath, error)
      throw error
    }
    try {
      settleSwitch(databasePath)
    } catch {
      // The new books are in place; the next opening clears the rest away.
    }
  })
}

/** Settles what an interrupted switch or import left behind. Comes before every opening of the books. */
export function recoverDatabaseFileSwitch(databasePath: string): void {
  if (!existsSync(recoveryPath(databasePath)) && listImportStaging(databasePath).length === 0) return
  withDatabaseReplacementLock(databasePath, () => {
    settleSwitch(databasePath)
    removeImportStaging(databasePath)
  })
}

interface Switch {
  databasePath: string
  assets: AssetBatch | undefined
}

/** Up to the last line nothing outside the recovery folder changes; after it every file can be restored. */
function publishSwitch(
  recovery: string,
  { preparedPath, databasePath, assets }: Switch & { preparedPath: string },
): void {
  writeDurable(join(recovery, 'owner'), RECOVERY_OWNER)
  flushFolder(dirname(recovery))
  const original = { main: false, wal: false, shm: false }
  for (const member of MEMBERS) {
    const path = databasePath + MEMBER_SUFFIXES[member]
    original[member] = existsSync(path)
    if (original[member]) copyDurable(path, join(recovery, `${member}.original`))
  }
  copyDurable(preparedPath, join(recovery, 'prepared.db'))
  if (assets) {
    if (existsSync(assetLocation(databasePath, assets.generation))) throw new Error('导入资产批次已存在')
    flushTree(assets.preparedPath)
    renameEntry(assets.preparedPath, join(recovery, 'assets'))
  }
  const journal: DatabaseSwitchJournal = { version: 1, original, assetGeneration: assets?.generation }
  publishFile(recovery, { text: JSON.stringify(journal), from: 'journal.pending', to: 'journal.json' })
}

function replaceFiles(recovery: string, { databasePath, assets }: Switch): void {
  if (assets) {
    const location = assetLocation(databasePath, assets.generation)
    mkdirSync(dirname(location), { recursive: true })
    renameEntry(join(recovery, 'assets'), location)
  }
  // A write-ahead log from before would be played into the new file.
  for (const member of ['wal', 'shm'] as const) {
    rmSync(databasePath + MEMBER_SUFFIXES[member], { force: true })
  }
  try {
    renameEntry(join(recovery, 'prepared.db'), databasePath)
  } catch (error) {
    throw blameFile(error, databasePath, join(recovery, 'prepared.db'))
  }
  publishFile(recovery, { text: '1', from: 'commit.pending', to: 'committed' })
}

function publishFile(recovery: string, { text, from, to }: { text: string; from: string; to: string }): void {
  writeDurable(join(recovery, from), text)
  renameEntry(join(recovery, from), join(recovery, to))
}

function settleFailedSwitch(databasePath: string, switchError: unknown): void {
  try {
    settleSwitch(databasePath)
  } catch (recoveryError) {
    throw new AggregateError(
      [switchError, recoveryError],
      `数据库切换失败，恢复点已保留，禁止继续使用：${recoveryPath(databasePath)}`,
    )
  }
}
