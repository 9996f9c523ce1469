/*
 * Runs both status look-ups of packages in a child process that lacks the right to enter the
 * folder above the package. Each must fail with an error that names the package's folder, not
 * answer that nothing exists.
 */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { startSecondProcess } from '../../../test/support/secondProcess.ts'
import { createTemporaryFolder } from '../../../test/support/temporaryFolder.ts'

test.skipIf(process.platform === 'win32')(
  'a package in a folder of another user is not told as gone',
  async () => {
    const root = createTemporaryFolder()
    const closed = join(root, 'closed')
    const folder = join(closed, 'package')
    mkdirSync(folder, { recursive: true })
    // Mode 0 doesn't stop root, hence the dropped rights. The mode is restored before the child
    // ends, so that the folder can be entered again.
    const { ended } = startSecondProcess(`
      import { chmodSync } from 'node:fs'
      import { explainError } from './main/runtime/explainError.ts'
      import * as deletion from './main/services/packages/packageDeletion.ts'
      const [root, closed, folder] = ${JSON.stringify([root, closed, folder])}
      const say = (action) => { try { console.log(action()) } catch (error) { console.log(explainError(error)) } }
      dropRootRights([root, closed])
      chmodSync(closed, 0)
      say(() => deletion.getArchivePhysicalPackageStatus(folder))
      say(() => deletion.getBackupPhysicalPackageStatus({ backupPath: folder + '/books.db', protectedDir: root }))
      chmodSync(closed, 0o700)
      process.disconnect()`)
    // A status that was returned instead of thrown would be printed as an object and break the
    // match.
    expect((await ended).trimEnd().split('\n')).toEqual(Array(2).fill(`没有权限：${folder}`))
  },
)
