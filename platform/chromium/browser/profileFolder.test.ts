/*
 * Takes one profile folder through two modes, with its contents unchanged in between, so that only
 * the access rights can explain the different results.
 */
import { chmodSync, existsSync, mkdirSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createTemporaryFolder } from '../../../test/support/temporaryFolder.ts'
import { isProfileWhole, removeProfileFolder, removeStatistics } from './profileFolder.ts'

// Windows gives each user a temporary folder of their own.
test.skipIf(process.platform === 'win32')(
  'a folder that another user has put in the place of the profile is neither used nor emptied',
  async () => {
    const folder = join(createTemporaryFolder(), 'profile')
    const statistics = join(folder, 'DeferredBrowserMetrics')
    mkdirSync(statistics, { recursive: true })
    // isProfileWhole reads each link and follows the last one, so the target has to exist, as "/"
    // does.
    for (const name of ['SingletonLock', 'SingletonCookie', 'SingletonSocket'])
      symlinkSync('/', join(folder, name))

    // Open to everyone, the folder no longer counts as private, and both removals return before
    // deleting anything.
    chmodSync(folder, 0o777)
    expect(isProfileWhole(folder)).toBe(false)
    await removeStatistics(folder)
    removeProfileFolder(folder)
    expect(existsSync(statistics)).toBe(true)

    chmodSync(folder, 0o700)
    expect(isProfileWhole(folder)).toBe(true)
    await removeStatistics(folder)
    expect(existsSync(statistics)).toBe(false)
  },
)
