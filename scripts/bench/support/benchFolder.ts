import { createRemovableFolder } from '../../../test/support/temporaryFolder.ts'

/** An empty folder that goes when the process ends. */
export function createBenchFolder(): string {
  const { path, remove } = createRemovableFolder()
  process.on('exit', remove)
  return path
}
