import { createRemovableFolder } from '../../../test/support/temporaryFolder.ts'

const removers: (() => void)[] = []
process.on('exit', () => {
  for (const remove of removers) remove()
})

/** An empty folder that goes when the process ends. */
export function createBenchFolder(): string {
  const { path, remove } = createRemovableFolder()
  removers.push(remove)
  return path
}
