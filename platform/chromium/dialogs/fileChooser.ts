/*
 * Answers the questions of a file dialog's page from the real file system and decides which path
 * may be returned. A question carries the folder it refers to, so nothing is remembered between
 * questions except the options and the starting folder. A target first becomes a full path, then
 * the mode picks the checks, and the reply is a listing, a refusal, a request to confirm or the
 * chosen path. File-system errors are thrown freely inside and turned into refusals in one place,
 * answer.
 */
import { access, constants, mkdir, opendir } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, dirname, join, resolve, sep } from 'node:path'
import { isWindowsName } from '../../../shared/windowsNames.ts'
import type { FileFilter } from '../../dialogs.ts'
import { fileErrorText } from '../../fileErrorText.ts'
import type { FileJob, FileQuestion, FileReply, FolderListing, Target } from './fileQuestions.ts'
import { findStats, isFolder, listDetails, listFolder, listPlaces, nearestFolder } from './folders.ts'

export interface FileChooserOptions {
  mode: FileJob['mode']
  title: string
  defaultPath?: string
  filters?: FileFilter[]
  canCreateFolder: boolean
  mustBeNew?: boolean
  documentsPath: string
}

/** The main process's half of a file dialog: whatever the page asks for is looked up and checked here. */
export interface FileChooser {
  job: FileJob
  answer(question: FileQuestion): Promise<FileReply>
}

export async function createFileChooser(options: FileChooserOptions): Promise<FileChooser> {
  const { mode, canCreateFolder } = options
  const filters = options.filters ?? []
  const start = await findStart(options)

  // An index outside the list, such as the -1 of an empty select, falls back to the first filter.
  // Without filters the result is undefined, which admits takes as every file.
  const filterAt = (index: number) => filters[index] ?? filters[0]
  const list = (path: string, filter: number) =>
    listFolder(path, (name) => mode !== 'folder' && admits(filterAt(filter), name))

  async function listStart(): Promise<FolderListing> {
    // A starting folder that may be created is shown as empty and missing, and isn't made yet.
    // Otherwise the nearest existing folder is tried, then the documents and home, so that the
    // dialog opens even when a listing fails.
    if (canCreateFolder && !(await findStats(start.folder))) {
      return { path: start.folder, folders: [], files: [], isMissing: true }
    }
    for (const folder of [start.folder, options.documentsPath, homedir()]) {
      const listing = await list(await nearestFolder(folder), 0).catch(() => undefined)
      if (listing) return listing
    }
    return { path: resolve(sep), folders: [], files: [], isMissing: false }
  }

  async function go(path: string, filter: number): Promise<FileReply> {
    return { kind: 'listing', listing: await list(path, filter) }
  }

  /** Only the folder that the dialog started with is made on the way; a mistyped one is refused. */
  async function ensureFolder(path: string): Promise<void> {
    // With recursive, making a folder that exists already succeeds. In the other branch, opening
    // and closing the folder proves that it is there and can be read; a failure is thrown and
    // becomes the refusal.
    if (path === start.folder && canCreateFolder) await mkdir(path, { recursive: true })
    else await (await opendir(path)).close()
  }

  async function chooseFile(path: string, filter: number): Promise<FileReply> {
    if (await isFolder(path)) return go(path, filter)
    await access(path, constants.R_OK)
    if (!(await findStats(path))?.isFile()) return refused(`不是文件：${basename(path)}`)
    const wanted = filterAt(filter)
    if (!admits(wanted, path)) return refused(`请选择这种类型的文件：${wanted!.extensions.join('、')}`)
    return { kind: 'chosen', path }
  }

  async function chooseTarget(typed: string, filter: number, replace: string | null): Promise<FileReply> {
    // The folder check precedes the extension: with a folder 报表 present, typing 报表 enters it
    // instead of proposing 报表.xlsx.
    if (await isFolder(typed)) return go(typed, filter)
    const path = withExtension(typed, filterAt(filter))
    const name = basename(path)
    if (!isUsableName(name)) return refused(`文件名含有不可用的字符：${name}`)
    const present = await findStats(path)
    if (present && !present.isFile()) return refused(`同名文件夹已存在：${name}`)
    if (present && options.mustBeNew) return refused('同名文件已存在，请换一个名称')
    if (present) await access(path, constants.W_OK)
    if (present && replace !== path) return { kind: 'exists', path, name }
    // Folders are made only after the checks on the file itself have passed, so a name refused by
    // them leaves no new folder behind.
    await ensureFolder(dirname(path))
    await access(dirname(path), constants.W_OK)
    return { kind: 'chosen', path }
  }

  async function choose(question: Extract<FileQuestion, { kind: 'choose' }>): Promise<FileReply> {
    const { folder, target, filter, replace } = question
    const path = targetPath(folder, target)
    if (mode === 'folder') {
      await ensureFolder(path)
      return { kind: 'chosen', path }
    }
    if (path === folder) return refused(mode === 'save' ? '请输入文件名' : '请选择文件')
    // resolve has dropped the closing separator from path, so the typed text is tested: 报表/ means
    // a folder to enter, not a file name.
    if ('text' in target && /[\\/]$/.test(target.text)) return go(path, filter)
    return mode === 'save' ? chooseTarget(path, filter, replace) : chooseFile(path, filter)
  }

  async function makeFolder(folder: string, name: string): Promise<FileReply> {
    if (!canCreateFolder) return refused('这里不能新建文件夹')
    if (!isUsableName(name)) return refused('文件夹名称为空或含有不可用的字符')
    await ensureFolder(folder)
    // Without recursive, mkdir fails when the name is taken, and the page gets a refusal rather
    // than the existing folder.
    await mkdir(join(folder, name))
    return go(join(folder, name), 0)
  }

  async function reply(question: FileQuestion): Promise<FileReply> {
    switch (question.kind) {
      case 'start':
        return { kind: 'listing', listing: await listStart() }
      case 'go': {
        const path = targetPath(question.folder, question.target)
        // Going up from a folder that doesn't exist yet may pass several missing levels. Other
        // targets must exist, or the listing fails.
        return go(isParent(question.target) ? await nearestFolder(path) : path, question.filter)
      }
      case 'choose':
        return choose(question)
      case 'newFolder':
        return makeFolder(question.folder, question.name.trim())
      case 'details':
        return { kind: 'details', details: await listDetails(question.folder, question.names) }
    }
  }

  return {
    job: {
      mode,
      title: options.title,
      places: await listPlaces({ documents: options.documentsPath, home: homedir() }),
      filterLabels: filters.map(filterLabel),
      canCreateFolder,
      ...start,
    },
    answer: (question) => reply(question).catch((error) => refused(fileErrorText(error, error.path ?? ''))),
  }
}

function refused(message: string): FileReply {
  return { kind: 'refused', message }
}

/** A default path may name a folder, a file in it, or a file alone, which then belongs to the documents. */
async function findStart({ mode, defaultPath, documentsPath }: FileChooserOptions) {
  const path = resolve(documentsPath, defaultPath ?? '')
  if (mode === 'folder' || (await isFolder(path))) return { folder: path, fileName: '' }
  return { folder: dirname(path), fileName: mode === 'save' ? basename(path) : '' }
}

function isParent(target: Target): boolean {
  return 'text' in target && target.text === '..'
}

/** Typed paths may begin at home ("~") and may stand in quotes, as file managers copy them. */
function targetPath(folder: string, target: Target): string {
  // An entry's name is taken literally: it isn't trimmed, and a ~ in it has no special meaning.
  if ('name' in target) return join(folder, target.name)
  const text = target.text.trim().replace(/^(["'])(.*)\1$/, '$2')
  // A drive alone would mean the folder that this process last used on it.
  if (process.platform === 'win32' && /^[a-z]:$/i.test(text)) return `${text}\\`
  // ~ stands for home only alone or before a separator, so ~a stays a file name. An absolute path
  // replaces folder, and a relative one is added to it.
  return resolve(folder, /^~(?=$|[\\/])/.test(text) ? join(homedir(), text.slice(1)) : text)
}

function admits(filter: FileFilter | undefined, name: string): boolean {
  if (!filter || filter.extensions.includes('*')) return true
  return filter.extensions.some((extension) => name.toLowerCase().endsWith(`.${extension.toLowerCase()}`))
}

/**
 * With xlsx as the type, 二月 becomes 二月.xlsx and 二月.pdf becomes 二月.pdf.xlsx, while 二月.XLSX stays,
 * since admits ignores case.
 */
function withExtension(path: string, filter: FileFilter | undefined): string {
  return admits(filter, path) ? path : `${path}.${filter!.extensions[0]}`
}

function filterLabel({ name, extensions }: FileFilter): string {
  return extensions.includes('*') ? name : `${name} (${extensions.map((one) => `*.${one}`).join(' ')})`
}

/**
 * A name must be a single path part, so that joining it to a folder can't lead out of that folder.
 */
function isUsableName(name: string): boolean {
  if (name === '' || name === '.' || name === '..' || /[\\/]/.test(name)) return false
  return process.platform !== 'win32' || isWindowsName(name)
}
