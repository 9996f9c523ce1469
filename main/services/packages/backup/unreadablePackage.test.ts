/*
 * Checks that missing rights are reported with the path they concern. A second process takes them
 * away step by step, first from the manifest and then from a folder above the package, and prints
 * one line for each attempt, which the test compares in order.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { startSecondProcess } from '../../../../test/support/secondProcess.ts'
import { createTemporaryFolder } from '../../../../test/support/temporaryFolder.ts'

// Windows has no such mode bits, so chmod could not shut the folder there.
test.skipIf(process.platform === 'win32')(
  'a package of another user is told as such, not as missing or damaged',
  async () => {
    const root = createTemporaryFolder()
    const folder = join(root, 'private', 'package')
    mkdirSync(folder, { recursive: true })
    // Neither file has valid content, so a check that got as far as reading them would complain of
    // something other than rights.
    for (const name of ['books.db', 'manifest.json']) writeFileSync(join(folder, name), 'x')
    const { ended } = startSecondProcess(`
      import { chmodSync } from 'node:fs'
      import { explainError } from './main/runtime/explainError.ts'
      import { resolveBackupArtifactPaths } from './main/services/packages/backup/backupLocation.ts'
      import { validateLedgerBackupArtifact } from './main/services/packages/backup/backupValidation.ts'
      dropRootRights(${JSON.stringify([root, join(root, 'private'), join(folder, 'manifest.json')])})
      const [folder, manifest] = ${JSON.stringify([folder, join(folder, 'manifest.json')])}
      const say = (action) => { try { console.log(action()) } catch (error) { console.log(explainError(error)) } }
      const validate = () => validateLedgerBackupArtifact(folder + '/books.db', manifest)
      chmodSync(manifest, 0)
      say(validate)
      chmodSync(${JSON.stringify(join(root, 'private'))}, 0)
      say(validate)
      say(() => resolveBackupArtifactPaths(folder))
      chmodSync(${JSON.stringify(join(root, 'private'))}, 0o700)
      process.disconnect()`)
    // The empty name stands for the folder itself, as join(folder, '') is the folder: the last
    // attempt asks for the package and not for a file in it.
    expect((await ended).trimEnd().split('\n')).toEqual(
      ['manifest.json', 'books.db', ''].map((name) => `没有权限：${join(folder, name)}`),
    )
  },
)
