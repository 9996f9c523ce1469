// `zelkacc`: one command with words, the shell without.
import { runCli } from '../cli/runCli.ts'
import { runInteractiveCli } from '../cli/shell/interactive.ts'
import { runStandalone } from '../cli/standalone.ts'
import { findExecutable } from './runtime/installation.ts'
import { createNodeRuntimeContext } from './runtime/runtimeContext.ts'
import { withPlatformOnDemand } from './startup/platformOnDemand.ts'

const runtime = createNodeRuntimeContext({ isDevelopment: false, executablePath: findExecutable() })
await runStandalone(runtime, (argv) =>
  argv.length === 0 ? runInteractiveCli(runtime) : withPlatformOnDemand(() => runCli(runtime, argv)),
)
