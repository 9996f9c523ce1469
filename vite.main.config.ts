import { resolve } from 'node:path'
import { defineConfig } from 'vite'

/**
 * Left alone, what the features share falls into dozens of small files, each of which slows every start. A chunk takes
 * its modules with all that they import, but for what a chunk above it has taken.
 */
const START_CHUNKS = Object.entries({
  everyStart: ['cli/standalone', 'cli/parse', 'main/runtime/installation', 'main/startup/platformOnDemand'],
  shellAndCommands: [
    'cli/commandAliases',
    'cli/payload/payload',
    'cli/session/handedToken',
    'cli/session/sessionStore',
  ],
  everyCommand: [
    'cli/runner',
    'main/commands/framework/auditedResult',
    'main/commands/framework/authz',
    'main/commands/framework/operationLog',
    'main/commands/framework/payloadNormalizers',
  ],
}).map(([name, modules], place) => ({
  name,
  test: (id: string) => modules.some((module) => id.replaceAll('\\', '/').endsWith(`/${module}.ts`)),
  priority: 3 - place,
}))

/** The main process and the command line. Packages stay outside and load from node_modules when first used. */
export default defineConfig({
  root: import.meta.dirname,
  publicDir: false,
  build: {
    ssr: true,
    outDir: 'build/main',
    emptyOutDir: false,
    target: 'node26',
    minify: false,
    reportCompressedSize: false,
    rolldownOptions: {
      input: {
        start: resolve(import.meta.dirname, 'main/start.ts'),
        zelkacc: resolve(import.meta.dirname, 'main/installedShellEntry.ts'),
        shell: resolve(import.meta.dirname, 'main/installedInteractiveShellEntry.ts'),
      },
      output: { codeSplitting: { groups: START_CHUNKS } },
    },
  },
})
