import { createInterface } from 'node:readline'
import type { Readable } from 'node:stream'
import type { ChildProcessGone } from '../../application.ts'

const GPU_LOST = /GPU process exited unexpectedly: exit_code=(-?\d+)/
const NETWORK_LOST = /Network service crashed/

/** The browser replaces a lost helper by itself, and says so nowhere but on its standard error. */
export function watchHelpers(words: Readable, tell: (gone: ChildProcessGone) => void): void {
  const crash = { reason: 'crashed', exitCode: null, serviceName: null, name: null }
  createInterface({ input: words }).on('line', (line) => {
    const gpu = GPU_LOST.exec(line)
    if (gpu) tell({ ...crash, type: 'GPU', exitCode: Number(gpu[1]) })
    if (NETWORK_LOST.test(line))
      tell({ ...crash, type: 'Utility', serviceName: 'network.mojom.NetworkService' })
  })
}
