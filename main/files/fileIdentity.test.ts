/*
 * Makes `linkSync` fail to drive `moveFileToFreePlace` into its fallback, the rename.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { watchFileChanges } from '../../test/support/diskCrash.ts'
import { createTemporaryFolder } from '../../test/support/temporaryFolder.ts'
import { moveFileToFreePlace } from './fileIdentity.ts'

test('without hard links a file still moves, and still replaces nothing', () => {
  const folder = createTemporaryFolder()
  const [moved, taken, free] = [join(folder, 'moved'), join(folder, 'taken'), join(folder, 'free')]
  // Each file holds its own first path, so its text later tells which file stands where.
  for (const path of [moved, taken]) writeFileSync(path, path)
  onTestFinished(
    watchFileChanges((change) => {
      if (change === 'linkSync') throw Object.assign(new Error('no links here'), { code: 'EPERM' })
    }),
  )
  // A rename would overwrite `taken`, so with the place occupied the link's error is passed on and
  // both files stay.
  expect(() => moveFileToFreePlace(moved, taken)).toThrow('no links here')
  moveFileToFreePlace(moved, free)
  expect([readFileSync(taken, 'utf8'), readFileSync(free, 'utf8'), existsSync(moved)]).toEqual([
    taken,
    moved,
    false,
  ])
})
