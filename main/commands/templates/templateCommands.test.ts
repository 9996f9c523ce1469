/*
 * Tests the template commands against a test database and a temporary folder, calling them as an
 * administrator unless a test makes another context. Two tests follow a template through its whole
 * life, one for a standard's template and one for an independent template, and compare the
 * complete operation log at the end. The others cover refused payloads, the rights of a user who
 * is no administrator, and a stored template that can't be read. Workbooks are real files:
 * `fillWorkbook` downloads one through the command and adds a subject.
 */
import { existsSync, readFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import type { DatabaseSync } from 'node:sqlite'
import { Workbook } from '@cj-tech-master/excelts'
import { beforeEach, expect, test } from 'vitest'
import { createTestContext, createTestRuntime } from '../../../test/support/commandContext.ts'
import { createTemporaryFolder } from '../../../test/support/temporaryFolder.ts'
import { openTestDatabase } from '../../../test/support/testDatabase.ts'
import { getRuntimeLogFilePath } from '../../services/logs/runtimeLogger.ts'
import { findSystemSetting, writeSystemSetting } from '../../services/settings/systemSettings.ts'
import type { Command, CommandContext } from '../framework/types.ts'
import * as commands from './templateCommands.ts'

/**
 * Its code 1991 differs from the 2991 of the workbook, so the two can be merged without a clash.
 */
const equipment = { code: '1991', name: '医疗设备', category: 'asset', balanceDirection: 1, enabled: true }

let db: DatabaseSync
let folder: string
let admin: CommandContext

// Each test gets its own database and folder, so `readLog` shows only what that test has done.
beforeEach(() => {
  db = openTestDatabase()
  folder = createTemporaryFolder()
  admin = createTestContext({ db, isAdmin: true, runtime: createTestRuntime(folder) })
})

/** The data of a command that must succeed. */
async function run<Data>(command: Command<Data>, payload?: unknown): Promise<Data> {
  const result = await command(admin, payload)
  // Commands report failure as a result instead of throwing; this turns it into an exception,
  // which `rejects.toThrow` can catch.
  if (result.status === 'error') throw new Error(result.error.message)
  return result.data
}

/** Actions, targets and details of the operation log, without those of signing in. */
function readLog() {
  // The order by id makes the expected lists a check of the sequence as well.
  return db
    .prepare('SELECT action, target_id, details_json FROM operation_logs ORDER BY id')
    .all()
    .map((row) => [row.action, row.target_id, JSON.parse(row.details_json as string)])
}

/** A workbook with the subject 2991, made from the downloaded one. */
async function fillWorkbook(): Promise<string> {
  const filePath = join(folder, '下载', 'subjects.xlsx')
  // The path is sent relative to the working directory, so the test can see that the remembered
  // folder is absolute nevertheless.
  await run(commands.downloadSubjectTemplateCommand, {
    filePath: relative('', filePath),
    standardType: 'enterprise',
  })
  const workbook = new Workbook()
  await workbook.xlsx.readFile(filePath)
  // Rows count from 1, and the values fill the row from its first column: code, name, class and
  // direction.
  workbook.getWorksheet('一级科目模板')!.getRow(3).values = ['2991', '应付绩效', '负债类', '贷']
  await workbook.xlsx.writeFile(filePath)
  return filePath
}

test('the template of a standard is saved, replaced by an import and cleared, each with its log row', async () => {
  const standardType = 'enterprise'
  const template = { standardType, templateName: '医院', templateDescription: '说明', entries: [equipment] }
  await run(commands.saveSubjectTemplateCommand, template)
  const sourcePath = await fillWorkbook()
  expect(findSystemSetting(db, 'subject_template_download_last_dir')).toBe(join(folder, '下载'))
  const parsed = await run(commands.parseSubjectTemplateImportCommand, { sourcePath, standardType })
  expect(parsed.entries).toMatchObject([{ code: '2991' }])
  // Parsing has stored nothing, so the saved name is still there.
  expect(await run(commands.getSubjectTemplateCommand, { standardType })).toMatchObject({
    templateName: '医院',
  })

  const imported = await run(commands.importSubjectTemplateCommand, { sourcePath, standardType })
  const templateName = '企业一级科目导入模板'
  // The import replaces the name and leaves no description, though the saved template had one.
  expect(imported.template).toMatchObject({ templateName, templateDescription: null, entryCount: 1 })
  await run(commands.clearSubjectTemplateCommand, { standardType })
  // The second clearing finds nothing to clear and succeeds, but adds no row to the log below.
  await run(commands.clearSubjectTemplateCommand, { standardType })
  // Five kinds of command have run, yet only saving, importing and the first clearing appear:
  // download and parsing leave no row. The cleared count of 1 is the imported subject.
  expect(readLog()).toEqual([
    [
      'save_subject_template',
      standardType,
      { standardType, entryCount: 1, templateName: '医院', templateDescription: '说明' },
    ],
    ['import_subject_template', standardType, { standardType, entryCount: 1, templateName, sourcePath }],
    ['clear_subject_template', standardType, { standardType, clearedEntryCount: 1 }],
  ])
})

test('an independent template is created, filled from a workbook, emptied and deleted', async () => {
  const baseStandardType = 'enterprise'
  const heading = { baseStandardType, templateName: '医院' }
  // An empty `templateId` asks for a new template, whose id the later steps use.
  const { template } = await run(commands.saveCustomTemplateCommand, {
    ...heading,
    templateId: '',
    entries: [],
  })
  const sourcePath = await fillWorkbook()
  const request = { ...heading, templateId: template.id, sourcePath, mergeWithEntries: [equipment] }
  const imported = await run(commands.importCustomTemplateCommand, request)
  // One given entry and one from the workbook make two, with the given one first.
  expect(imported.template.entries).toMatchObject([{ code: '1991' }, { code: '2991' }])
  // Here 2991 stands both in the request and in the workbook, so the import is refused and leaves
  // no row in the log.
  const clash = { ...request, mergeWithEntries: [{ ...equipment, code: '2991' }] }
  await expect(run(commands.importCustomTemplateCommand, clash)).rejects.toThrow(
    '科目编码 2991 在导入模板中重复',
  )

  const { id } = template
  // With an id the same command updates: the one entry replaces the two imported ones, which the
  // log shows as a count of 1.
  await run(commands.saveCustomTemplateCommand, { ...heading, templateId: id, entries: [equipment] })
  const emptied = await run(commands.clearCustomTemplateEntriesCommand, { templateId: id })
  // Emptying an empty template answers it unchanged and writes no second row.
  expect(await run(commands.clearCustomTemplateEntriesCommand, { templateId: id })).toEqual(emptied)
  await run(commands.deleteCustomTemplateCommand, { templateId: id })
  expect(await run(commands.getCustomTemplateCommand, { templateId: id })).toBeNull()
  const saved = { ...heading, templateDescription: null }
  // The counts follow the steps: 0 when created, 2 after the import, 1 after the update and 0 when
  // deleted, because it had been emptied before.
  expect(readLog()).toEqual([
    ['create_independent_custom_subject_template', id, { ...saved, entryCount: 0 }],
    ['import_independent_custom_subject_template', id, { ...saved, entryCount: 2, sourcePath }],
    ['update_independent_custom_subject_template', id, { ...saved, entryCount: 1 }],
    ['clear_independent_custom_subject_template_entries', id, heading],
    ['delete_independent_custom_subject_template', id, { ...heading, entryCount: 0 }],
  ])
})

// An unsupported standard gives `VALIDATION_ERROR`; the other refusals here end as
// `INTERNAL_ERROR` but keep their message.
test.each<[command: Command, payload: object, code: string, message: string]>([
  [commands.getSubjectTemplateCommand, {}, 'VALIDATION_ERROR', 'standardType 仅支持 enterprise 或 npo'],
  [
    commands.clearSubjectTemplateCommand,
    { standardType: 'custom_catalog' },
    'VALIDATION_ERROR',
    'standardType 仅支持',
  ],
  [commands.saveCustomTemplateCommand, { entries: [] }, 'VALIDATION_ERROR', 'baseStandardType 仅支持'],
  [commands.saveSubjectTemplateCommand, { standardType: 'npo' }, 'INTERNAL_ERROR', 'entries 必须为科目列表'],
  [
    commands.importSubjectTemplateCommand,
    { standardType: 'npo' },
    'INTERNAL_ERROR',
    'sourcePath 必须为文件路径',
  ],
  [commands.deleteCustomTemplateCommand, {}, 'INTERNAL_ERROR', '自定义模板不存在'],
])('%o refuses %o', async (command, payload, code, message) => {
  writeSystemSetting(db, 'subject_template.npo', '{"entries":[]}')
  // The command is called without `run`, because the error result itself is compared.
  const { error } = await command(admin, payload)
  expect(error).toMatchObject({ code, message: expect.stringContaining(message) })
  expect(readLog()).toEqual([])
})

test('everybody reads templates, only administrators write them or use workbooks', async () => {
  // The clerk holds `system_settings` but is no administrator, which shows that this permission
  // doesn't open the writing commands.
  const clerk = createTestContext({ db, permissions: { system_settings: true } })
  const filePath = join(folder, 'refused.xlsx')
  // One payload has fields for all the commands, so that a refusal comes from the missing right
  // and not from a missing field.
  const payload = {
    standardType: 'npo',
    baseStandardType: 'npo',
    entries: [],
    filePath,
    sourcePath: filePath,
  }
  const allowed: string[] = []
  // Going through the exports of the module includes later commands by themselves; a new one that
  // a clerk may use fails the list below until it is added there.
  for (const [name, command] of Object.entries(commands)) {
    // The module also exports a settings key, which is a text and can't be called.
    if (typeof command === 'string') continue
    const { error } = await command(clerk, payload)
    if (error) expect(error.code).toBe('FORBIDDEN')
    else allowed.push(name)
  }
  expect(allowed.sort()).toEqual([
    'getCustomTemplateCommand',
    'getSubjectTemplateCommand',
    'getSubjectTemplateReferenceCommand',
    'listCustomTemplatesCommand',
  ])
  // The download was refused before it wrote its file.
  expect(existsSync(filePath)).toBe(false)
})

test('a template that cannot be read is named in the runtime log', async () => {
  // The entry lacks fields such as the template's name, so it is left out of the list while the
  // command itself succeeds.
  const damaged = { id: 'old', baseStandardType: 'npo', entries: [] }
  writeSystemSetting(db, 'subject_template.custom_catalog', JSON.stringify({ templates: [damaged] }))
  expect(await run(commands.listCustomTemplatesCommand)).toEqual([])
  const log = readFileSync(getRuntimeLogFilePath(admin.runtime.userDataPath), 'utf8')
  // Parsing the whole file as one JSON value works only if the log holds a single entry.
  expect(JSON.parse(log)).toMatchObject({ level: 'warn', context: { templateId: 'old' } })
})
