import { mkdtempSync, realpathSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, onTestFinished } from 'vitest'

/** An empty folder that goes when the running test ends. Call it in the test or in its `beforeEach`. */
export function createTemporaryFolder(): string {
  const { path, remove } = createRemovableFolder()
  onTestFinished(remove)
  return path
}

/** An empty folder for all tests of a file. Call it at the file's top, before the hooks that close what lies in it. */
export function createSuiteFolder(): string {
  const { path, remove } = createRemovableFolder()
  afterAll(remove)
  return path
}

/** A temporary folder for what outlives one test: its owner removes it. */
export function createRemovableFolder(): { path: string; remove: () => void } {
  const path = realpathSync(mkdtempSync(join(tmpdir(), 'zelkacc-test-')))
  return { path, remove: () => rmSync(path, { recursive: true, force: true, maxRetries: 5 }) }
}
