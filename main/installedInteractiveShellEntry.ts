// The installed shell alone, whatever words it is started with.
import { runInstalledShell } from '../cli/shell/installedShell.ts'
import { runStandalone } from '../cli/standalone.ts'
import { createInstalledRuntimeContext } from './runtime/installation.ts'

const runtime = createInstalledRuntimeContext()
await runStandalone(runtime, { needsBooks: true, run: () => runInstalledShell(runtime) })
