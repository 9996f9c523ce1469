// `zelkacc`: one command with words, the shell without.
import { findExecutable } from '../main/runtime/installation.ts'
import { createNodeRuntimeContext } from '../main/runtime/runtimeContext.ts'
import { runCli } from './runner.ts'
import { runInteractiveCli } from './shell/interactive.ts'
import { runStandalone } from './standalone.ts'

/**
 * Unlike `cli/index.ts`, this passes its own settings: no development run, and an executable that
 * was looked up. The shell and single commands share this one context.
 */
const runtime = createNodeRuntimeContext({ isDevelopment: false, executablePath: findExecutable() })
await runStandalone(runtime, (argv) =>
  argv.length === 0 ? runInteractiveCli(runtime) : runCli(runtime, argv),
)
