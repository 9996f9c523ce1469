/*
 * Deletes two backups, one a file and one a folder, and looks at what is left in their parent
 * folder. The targets already lie in the operation's container when the `commit` callback runs, so
 * a callback can rearrange the disk there and then throw, which sets off compensation. A commit
 * that returns leads to removal instead. `moved` names the places inside the container that the
 * callbacks meddle with.
 */
import {
  existsSync,
  linkSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  writeFileSync,
} from 'node:fs'
import { join, parse } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createOperationBooks, identityOf } from '../../../test/support/features/operationBooks.ts'
import { fileOperationDeletionRecovery, prepareFileOperationDeletion } from './fileOperationDeletion.ts'
import { FileOperationJournal } from './fileOperationJournal.ts'
import { FileOperationLifecycle } from './fileOperationLifecycle.ts'

const identity = identityOf({ kind: 'backup_delete' })

let books: ReturnType<typeof createOperationBooks>
let journal: FileOperationJournal
let parent: string
/** A backup of an older release is one file, a newer one a folder. */
let targets: string[]
beforeEach(() => {
  books = createOperationBooks()
  journal = new FileOperationJournal(books.databasePath)
  parent = join(books.folder, 'backups')
  targets = [join(parent, 'old.db'), join(parent, 'package')]
  mkdirSync(targets[1]!, { recursive: true })
  writeFileSync(targets[0]!, 'old')
  writeFileSync(join(targets[1]!, 'books.db'), 'new')
})
afterEach(() => {
  journal.close()
  books.remove()
})

/**
 * The index follows the order of `targets`: item-0 is the old file, item-1 the package. The folder
 * is "staging" before the container is published and "result" after.
 */
const moved = (folder: string, index: number) =>
  join(parent, `operation-${identity.operationId}`, folder, `item-${index}`)

function deleteTargets(commit: () => unknown = () => null, paths = targets): void {
  new FileOperationLifecycle(journal, books.db).execute(
    identity,
    fileOperationDeletionRecovery,
    (lease) => prepareFileOperationDeletion(journal, lease, identity.operationId, paths, parent),
    commit,
  )
}

function expectTargetsIntact(): void {
  expect(readFileSync(targets[0]!, 'utf8')).toBe('old')
  expect(readFileSync(join(targets[1]!, 'books.db'), 'utf8')).toBe('new')
  // The full listing also proves that no container was left behind.
  expect(readdirSync(parent).sort()).toEqual(['old.db', 'package'])
}

const refuse = () => {
  throw new Error('no right')
}

test('targets are gone once the books have changed, and back when they have not', () => {
  expect(() => deleteTargets(refuse)).toThrow('no right')
  expectTargetsIntact()
  // Only the second attempt counts: what the user did to the files in between is no obstacle.
  writeFileSync(targets[0]!, 'changed')
  deleteTargets(() => {
    expect(existsSync(targets[0]!)).toBe(false)
    return null
  })
  // Not even the container remains after a committed deletion.
  expect(readdirSync(parent)).toEqual([])
  // The operation has succeeded already, so `refuse` is not called; if it were, this line would
  // throw.
  deleteTargets(refuse)
  // Any file at an original place makes `verify` return false, whatever it contains.
  writeFileSync(targets[0]!, 'again')
  expect(() => deleteTargets()).toThrow('历史操作结果与当前数据不一致，禁止重复执行')
})

test('a record whose files are gone already is deleted with an empty container', () => {
  deleteTargets(() => null, [])
  expectTargetsIntact()
})

// In the first case `putBack` finds no moved package and accepts the original by its digest. In
// the second both names belong to one file, which `isSameFile` tells from a stranger's. In the
// third it finds the targets under "staging" instead of "result".
test.each<[string, () => void]>([
  ['while the targets were moved', () => renameSync(moved('result', 1), targets[1]!)],
  ['after a file was linked back', () => linkSync(moved('result', 0), targets[0]!)],
  [
    'before the container was published',
    () => renameSync(join(moved('result', 0), '..'), join(moved('staging', 0), '..')),
  ],
])('targets come back after an interruption %s', (_moment, cutOff) => {
  const failInterrupted = () => {
    cutOff()
    return refuse()
  }
  expect(() => deleteTargets(failInterrupted)).toThrow('no right')
  expectTargetsIntact()
})

// The first two cases occupy an original place, where even an empty folder counts. The third
// changes the moved content, so its digest differs; the fourth leaves the file in neither place.
test.each<[string, () => void]>([
  ['原位置已被其他文件占用，禁止覆盖恢复', () => writeFileSync(targets[0]!, 'other')],
  ['原位置已被占用，禁止覆盖恢复', () => mkdirSync(targets[1]!)],
  ['原位置或暂存内容发生变化，禁止覆盖恢复', () => writeFileSync(moved('result', 0), 'other')],
  ['删除恢复文件缺失或被修改', () => renameSync(moved('result', 0), join(books.folder, 'elsewhere'))],
])('nothing is overwritten: %s', (message, meddle) => {
  const failMeddled = () => {
    meddle()
    return refuse()
  }
  expect(() => deleteTargets(failMeddled)).toThrow(message)
  expect(journal.requireRecord(identity.operationId).state).toBe('recovery_required')
  // The package is either back or still in the container.
  expect(
    [join(targets[1]!, 'books.db'), join(moved('result', 1), 'books.db')].filter(existsSync),
  ).toHaveLength(1)
})

test('a target that reappears after the commit stops the removal', () => {
  const handler = {
    ...fileOperationDeletionRecovery,
    // Puts the file there after the commit but before the real `complete`, which looks at the
    // original places before it removes anything.
    complete: (...args: Parameters<NonNullable<typeof fileOperationDeletionRecovery.complete>>) => {
      writeFileSync(targets[0]!, 'other')
      fileOperationDeletionRecovery.complete!(...args)
    },
  }
  const lifecycle = new FileOperationLifecycle(journal, books.db)
  const prepare = (lease: Parameters<typeof prepareFileOperationDeletion>[1]) =>
    prepareFileOperationDeletion(journal, lease, identity.operationId, targets, parent)
  expect(() => lifecycle.execute(identity, handler, prepare, () => null)).toThrow(
    '删除目标重新出现，禁止收尾',
  )
  expect(readFileSync(moved('result', 0), 'utf8')).toBe('old')
})

test('targets that hold the container, are missing or name a whole disk are refused before anything moves', () => {
  // The parent itself and a folder above it both count as holding the container. The disk root
  // would too, but the root check comes first and gives its own message.
  const cases: [string, string][] = [
    [parent, '删除暂存目录不得位于删除目标内'],
    [books.folder, '删除暂存目录不得位于删除目标内'],
    [parse(parent).root, '删除目标必须是明确的非根绝对路径'],
    ['package', '删除目标必须是明确的非根绝对路径'],
    [join(parent, 'missing'), 'ENOENT'],
  ]
  // The valid target stands first in each list. That it is still in place afterwards shows that
  // the whole list is checked before the first move.
  for (const [target, message] of cases)
    expect(() => deleteTargets(() => null, [targets[0]!, target])).toThrow(message)
  expectTargetsIntact()
})
