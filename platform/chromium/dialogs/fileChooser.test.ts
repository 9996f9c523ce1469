/*
 * Runs the file chooser against real folders on disk, without a page: the tests put questions to
 * answer and compare the replies. The folder tree is made once, when the module loads, and is
 * shared by the tests. The last test adds a folder to it, so the first one, which expects exactly
 * one subfolder, has to run before that.
 */
import { mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createSuiteFolder } from '../../../test/support/temporaryFolder.ts'
import { createFileChooser, type FileChooserOptions } from './fileChooser.ts'
import type { Target } from './fileQuestions.ts'

const root = createSuiteFolder()

const documents = join(root, '文档')
mkdirSync(join(documents, '报表'), { recursive: true })
// Empty files are enough, since only names, types and access are looked at. The three cover a
// match for the filter, another type and a hidden entry.
for (const name of ['一月.xlsx', '一月.pdf', '.隐藏.xlsx']) writeFileSync(join(documents, name), '')

const filters = [{ name: 'Excel 工作簿', extensions: ['xlsx'] }]

function open(options: Partial<FileChooserOptions>) {
  return createFileChooser({
    mode: 'open',
    title: '',
    canCreateFolder: true,
    documentsPath: documents,
    ...options,
  })
}

/**
 * Builds a new chooser for each call and makes one choice in its starting folder, with the first
 * filter. No earlier question is needed, because the question itself carries the folder.
 */
async function choose(options: Partial<FileChooserOptions>, target: Target, replace: string | null = null) {
  const { job, answer } = await open(options)
  return answer({ kind: 'choose', folder: job.folder, target, filter: 0, replace })
}

test('a folder shows its folders and the files of the asked type, without hidden ones', async () => {
  const { answer } = await open({ filters })
  expect(await answer({ kind: 'start' })).toMatchObject({
    kind: 'listing',
    listing: { path: documents, folders: ['报表'], files: ['一月.xlsx'] },
  })
})

// A row holds the test's name, the options, the target and the part of the reply that matters. The
// quoted path has spaces around it too: they must go first, or the quotes would not be found.
test.each<[string, Partial<FileChooserOptions>, Target, object]>([
  ['a file by its name', { filters }, { name: '一月.xlsx' }, { path: join(documents, '一月.xlsx') }],
  ['a path in quotes', {}, { text: ` "${documents}/一月.pdf" ` }, { path: join(documents, '一月.pdf') }],
  ['a hidden file that was typed', { filters }, { text: '.隐藏.xlsx' }, { kind: 'chosen' }],
  ['a file of another type', { filters }, { text: '一月.pdf' }, { kind: 'refused' }],
  ['a file that is not there', { filters }, { text: '二月.xlsx' }, { kind: 'refused' }],
  ['a folder in place of a file', {}, { text: '报表' }, { kind: 'listing' }],
  [
    'a new name gets the type',
    { mode: 'save', filters },
    { text: '二月' },
    { path: join(documents, '二月.xlsx') },
  ],
  ['a folder that is not there', { mode: 'save', filters }, { text: '没有/二月' }, { kind: 'refused' }],
  [
    'an existing file where only a new one will do',
    { mode: 'save', filters, mustBeNew: true },
    { text: '一月' },
    { kind: 'refused', message: '同名文件已存在，请换一个名称' },
  ],
  ['no name', { mode: 'save', filters }, { text: ' ' }, { kind: 'refused' }],
  ['a file in place of a folder', { mode: 'folder' }, { name: '一月.pdf' }, { kind: 'refused' }],
  ['the shown folder', { mode: 'folder' }, { text: '' }, { kind: 'chosen', path: documents }],
])('choosing %s', async (_, options, target, expected) => {
  expect(await choose(options, target)).toMatchObject(expected)
})

test('an existing file is only chosen when that very file was confirmed', async () => {
  const path = join(documents, '一月.xlsx')
  const options = { mode: 'save', filters } as const
  // The typed name gets its extension before the check, so the reply names 一月.xlsx. A confirmation
  // for 二月.xlsx doesn't count for it.
  expect(await choose(options, { text: '一月' })).toEqual({ kind: 'exists', path, name: '一月.xlsx' })
  expect(await choose(options, { text: '一月' }, join(documents, '二月.xlsx'))).toMatchObject({
    kind: 'exists',
  })
  expect(await choose(options, { text: '一月' }, path)).toEqual({ kind: 'chosen', path })
})

test('a proposed folder that does not exist yet is made when a file in it is chosen', async () => {
  const path = join(documents, 'Zelk Accounting', '打印导出', '凭证.xlsx')
  const options = { mode: 'save', defaultPath: path, filters } as const
  const { job, answer } = await open(options)
  expect(job).toMatchObject({ folder: join(path, '..'), fileName: '凭证.xlsx' })
  expect(await answer({ kind: 'start' })).toMatchObject({ listing: { isMissing: true } })
  expect(readdirSync(documents)).not.toContain('Zelk Accounting')
  // This is a second chooser with the same options. It starts at the same folder, which still
  // doesn't exist, and makes its missing levels; the file itself is left to the caller, hence the
  // empty folder below.
  expect(await choose(options, { text: '凭证.xlsx' })).toEqual({ kind: 'chosen', path })
  expect(readdirSync(join(path, '..'))).toEqual([])
})
