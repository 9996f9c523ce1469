import {
  NO_BACKUP_IN_FOLDER_MESSAGE,
  type PackageDeletionReply,
  type PackageDeletionRequest,
  type PackageValidationReply,
} from '../../../shared/contracts/packages.ts'
import type { LegacyIpcResult } from '../../../shared/contracts/reply.ts'
import type { BackupImportReply } from '../../../shared/contracts/requests/backup.ts'
import { bridge } from '../../state/requests/bridge.ts'
import { succeeded } from '../../state/requests/replies.ts'
import { askQuestion, failureMessage, good, type Message } from '../../ui/index.ts'

/** How an action ended. One that the user has called off ends with nothing. */
export interface Outcome {
  message: Message
  /** The lists are no longer what the screen shows. */
  hasChanged?: boolean
  importedLedgerId?: number
}

/** Something that a button does. */
export interface PackageAction {
  /** The question that the user answers before anything is sent. */
  question?: { text: string; danger?: boolean }
  send(): Promise<Outcome | undefined>
  /** Told of a failure that has no words of its own. */
  failure: string
}

/** The requests and words in which the records of backups differ from those of archives. */
export interface RecordKind {
  validate(id: number): Promise<PackageValidationReply>
  delete(id: number, request?: PackageDeletionRequest): Promise<PackageDeletionReply>
  texts: Record<'record' | 'gone' | 'valid' | 'invalid' | 'deleted' | 'notDeleted', string>
}

export const BACKUPS: RecordKind = {
  validate: (backupId) => bridge.api.backup.validate(backupId),
  delete: (backupId, request) => bridge.api.backup.delete({ backupId, ...request }),
  texts: {
    record: '备份',
    gone: '路径下备份包已不存在',
    valid: '账套备份校验通过。',
    invalid: '账套备份校验失败',
    deleted: '旧版本备份及其实体包已删除。',
    notDeleted: '删除备份失败',
  },
}

export const ARCHIVES: RecordKind = {
  validate: (exportId) => bridge.api.archive.validate(exportId),
  delete: (exportId, request) => bridge.api.archive.delete({ exportId, ...request }),
  texts: {
    record: '归档',
    gone: '路径下档案包已不存在',
    valid: '电子档案导出包校验通过。',
    invalid: '电子档案校验失败',
    deleted: '旧版本电子档案及其实体包已删除。',
    notDeleted: '删除电子档案失败',
  },
}

const SHOWN_PATHS = 3

export function createBackup(ledgerId: number): PackageAction {
  return {
    send: () => describeFolder(bridge.api.backup.create({ ledgerId }), '账套备份已创建到'),
    failure: '创建账套备份失败',
  }
}

export function createArchive(ledgerId: number, fiscalYear: string): PackageAction {
  return {
    async send() {
      if (!fiscalYear) throw new Error('当前没有可归档的已结账年度。')
      return describeFolder(bridge.api.archive.export({ ledgerId, fiscalYear }), '电子档案已导出到')
    },
    failure: '创建电子档案导出失败',
  }
}

export function importBackupFromPath(): PackageAction {
  return {
    question: {
      text: '从路径导入会读取你选择的账套备份，并在当前数据库中创建一个新的账套，不会覆盖现有账套，同时会覆盖当前应用的全局设置与用户偏好。是否继续？',
    },
    send: () => describeImport(bridge.api.backup.import().then(addFolderHint), '已从路径导入账套备份'),
    failure: '从路径导入账套备份失败',
  }
}

export function importBackup(backupId: number): PackageAction {
  return {
    question: {
      text: '导入后会把所选账套备份写入当前数据库，并创建一个新的账套，不会覆盖现有账套。该备份还会覆盖当前应用的全局设置与用户偏好；若账套名称已存在，系统会自动追加“（导入）”后缀。是否继续？',
    },
    send: () => describeImport(bridge.api.backup.import({ backupId }), '账套备份已导入'),
    failure: '导入账套备份失败',
  }
}

export function validateRecord({ validate, texts }: RecordKind, id: number): PackageAction {
  return {
    send: async () => buildValidationFeedback(await validate(id), texts),
    failure: texts.invalid,
  }
}

export function deleteRecord(kind: RecordKind, id: number, name: string): PackageAction {
  const { texts } = kind
  return {
    question: { text: `确认删除${texts.record}“${name}”吗？仅旧版本允许删除。`, danger: true },
    async send() {
      let request = kind.delete(id)
      const first = await request
      if (!first.success && first.requiresRecordDeletionConfirmation) {
        const question = `${texts.gone}：${first.packagePath || name}\n是否删除本条记录？`
        if (!(await askQuestion(question, { danger: true }))) return undefined
        request = kind.delete(id, { deleteRecordOnly: true })
      }
      return toChange(describeDeletion(await succeeded(request), texts))
    },
    failure: texts.notDeleted,
  }
}

/** What others have put into a package's folder stays there, and is now the only reason for the folder. */
function describeDeletion(
  { deletedPhysicalPackage, keptPaths, isListMissing }: Extract<PackageDeletionReply, { success: true }>,
  texts: RecordKind['texts'],
): string {
  const text = deletedPhysicalPackage ? texts.deleted : `${texts.gone}，空壳记录已删除。`
  if (keptPaths.length === 0) return text
  const shown = keptPaths.slice(0, SHOWN_PATHS).join('、')
  const rest = keptPaths.length > SHOWN_PATHS ? ` 等 ${keptPaths.length} 项` : ''
  return deletedPhysicalPackage && !isListMissing
    ? `${text}文件夹中不属于它的内容已保留：${shown}${rest}`
    : `${texts.record}记录已删除。文件夹中其余内容已保留：${shown}${rest}`
}

function buildValidationFeedback(reply: PackageValidationReply, texts: RecordKind['texts']): Outcome {
  if (reply.success) return toChange(texts.valid)
  // A validation that ran has marked the record.
  return { message: failureMessage(reply, texts.invalid), hasChanged: 'valid' in reply }
}

async function describeFolder(
  request: Promise<LegacyIpcResult<{ directoryPath: string }>>,
  text: string,
): Promise<Outcome> {
  const { directoryPath } = await succeeded(request)
  return toChange(`${text}：${directoryPath}`)
}

/** A backup lies three levels below the folder that was chosen for it, and that is the one a user remembers. */
function addFolderHint(reply: BackupImportReply): BackupImportReply {
  if (reply.success || reply.error !== NO_BACKUP_IN_FOLDER_MESSAGE) return reply
  return { ...reply, error: `${reply.error}。请选择 operation-…/result 下名为“<账套>_备份_<时间>”的文件夹。` }
}

async function describeImport(request: Promise<BackupImportReply>, text: string): Promise<Outcome> {
  const { importedLedgerId, importedLedgerName } = await succeeded(request)
  return { message: good(`${text}：${importedLedgerName || '新账套'}`), importedLedgerId }
}

/** The outcome of a success after which the lists are read anew. */
function toChange(text: string): Outcome {
  return { message: good(text), hasChanged: true }
}
