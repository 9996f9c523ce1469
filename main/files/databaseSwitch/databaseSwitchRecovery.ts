import { existsSync, lstatSync, readFileSync, rmSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { resolveContainedPath } from '../containedPath.ts'
import { copyDurable } from '../durableFile.ts'
import { computeFileSha256 } from '../fileIntegrity.ts'
import { flushFolder } from '../fileTree.ts'
import { isOwnedFolder, removeOwnedFolder } from '../ownedFolder.ts'
import { renameEntry } from '../renameEntry.ts'

/** What the recovery folder says about the files from before the switch. */
export interface DatabaseSwitchJournal {
  version: 1
  original: Record<Member, boolean>
  assetGeneration?: string
}

type Member = (typeof MEMBERS)[number]

/** The files of which a database consists on the disk. */
export const MEMBERS = ['main', 'wal', 'shm'] as const
export const MEMBER_SUFFIXES: Record<Member, string> = { main: '', wal: '-wal', shm: '-shm' }

export const RECOVERY_OWNER = 'zelk-database-switch-v1'
const RECOVERY_NAMES = [
  ...MEMBERS.map((member) => `${member}.original`),
  ...MEMBERS.map((member) => `${member}.rollback`),
  'prepared.db',
  'assets',
  'journal.pending',
  'commit.pending',
  'committed',
]

/** Finishes a switch that got as far as its commit mark, and takes back every other. */
export function settleSwitch(databasePath: string): void {
  const recovery = recoveryPath(databasePath)
  if (!existsSync(recovery)) return
  const journalPath = join(recovery, 'journal.json')
  if (existsSync(journalPath)) {
    const journal = readJournal(recovery, journalPath)
    if (!existsSync(join(recovery, 'committed'))) restoreFiles(recovery, databasePath, journal)
    // Without the journal the rest is only litter, so that a kill from here on restores nothing any more.
    rmSync(journalPath)
  } else if (!isOwnedFolder(recovery, RECOVERY_OWNER)) {
    throw new Error(`恢复目录所有权未知，已保留：${recovery}`)
  }
  if (!removeOwnedFolder(recovery, RECOVERY_NAMES)) {
    throw new Error(`恢复目录包含未知文件，已保留：${recovery}`)
  }
}

/** The copies stay until all is restored: an interrupted restoring is simply done again. */
function restoreFiles(recovery: string, databasePath: string, journal: DatabaseSwitchJournal): void {
  for (const member of MEMBERS) {
    const copy = lstatSync(join(recovery, `${member}.original`), { throwIfNoEntry: false })
    if (journal.original[member] && !copy?.isFile()) throw new Error(`恢复点文件缺失：${member}`)
  }
  // On a full disk its room is needed for the files from before.
  rmSync(join(recovery, 'prepared.db'), { force: true })
  for (const member of MEMBERS) {
    const path = databasePath + MEMBER_SUFFIXES[member]
    const copy = join(recovery, `${member}.original`)
    if (!journal.original[member]) rmSync(path, { force: true })
    else if (!isUnchanged(path, copy)) {
      copyDurable(copy, join(recovery, `${member}.rollback`))
      renameEntry(join(recovery, `${member}.rollback`), path)
    }
  }
  flushFolder(dirname(databasePath))
  if (journal.assetGeneration !== undefined) {
    rmSync(assetLocation(databasePath, journal.assetGeneration), { recursive: true, force: true })
  }
}

/** On Windows a file that another program holds open bars the switch, and would bar its own restoring too. */
function isUnchanged(path: string, copy: string): boolean {
  const file = lstatSync(path, { throwIfNoEntry: false })
  return file?.isFile() === true && computeFileSha256(path) === computeFileSha256(copy)
}

function readJournal(recovery: string, journalPath: string): DatabaseSwitchJournal {
  const journal = JSON.parse(readFileSync(journalPath, 'utf8'))
  const isValid =
    journal?.version === 1 && MEMBERS.every((member) => typeof journal.original?.[member] === 'boolean')
  if (!isValid) throw new Error(`恢复点清单无效，禁止打开数据库：${recovery}`)
  if (journal.assetGeneration !== undefined) requireGeneration(journal.assetGeneration)
  return journal
}

export function recoveryPath(databasePath: string): string {
  return resolveContainedPath(dirname(databasePath), `${basename(databasePath)}.recovery`)
}

export function assetLocation(databasePath: string, generation: string): string {
  requireGeneration(generation)
  return resolveContainedPath(dirname(databasePath), `import-assets/${generation}`)
}

function requireGeneration(generation: unknown): void {
  if (typeof generation !== 'string' || !/^[0-9a-f-]{36}$/.test(generation)) {
    throw new Error('无效的导入资产批次')
  }
}
