// The command line straight from its sources: `node cli/index.ts <domain> <action>`, with the data of development.
import { createNodeRuntimeContext } from '../main/runtime/runtimeContext.ts'
import { planCli } from './planCli.ts'
import { runStandalone } from './standalone.ts'

const runtime = createNodeRuntimeContext()
await runStandalone(runtime, planCli(runtime, process.argv.slice(2)))
