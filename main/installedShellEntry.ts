// `zelkacc`: one command with words, the shell without. Each loads only what it needs.
import { isHelpRequest } from '../cli/parse.ts'
import { runStandalone } from '../cli/standalone.ts'
import { createInstalledRuntimeContext } from './runtime/installation.ts'
import { withPlatformOnDemand } from './startup/platformOnDemand.ts'

const runtime = createInstalledRuntimeContext()
const argv = process.argv.slice(2)
/**
 * The import stands inside the function, so the shell's modules load only when the shell is
 * chosen.
 */
const runShell = async () => (await import('../cli/shell/installedShell.ts')).runInstalledShell(runtime)
const runCommand = async () => (await import('../cli/runner.ts')).runCliBatch(runtime, argv)

// An empty `argv` starts the shell. With words, the books are needed unless they ask for help, and
// the platform wrapper surrounds only this branch.
await runStandalone(
  runtime,
  argv.length === 0
    ? { needsBooks: true, run: runShell }
    : { needsBooks: !isHelpRequest(argv), run: () => withPlatformOnDemand(runCommand) },
)
