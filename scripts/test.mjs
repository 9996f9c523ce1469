// `npm test`: every check, on the shipped runtime. Words after `--` go to the test runner.
import { join } from 'node:path'
import { prepare, stopWith } from './prepare.mjs'
import { run } from './setup/run.mjs'
import { findShippedRuntime, projectRoot } from './setup/runtime.mjs'

// Ends before the first check starts; a failure is handed to `stopWith`.
await prepare().catch(stopWith)

const tool = (...parts) => join(projectRoot, 'node_modules', ...parts)
/**
 * The name to show, then the script and its arguments, which the loop passes to the shipped
 * runtime.
 */
const checks = [
  ['浏览器', join(projectRoot, 'scripts', 'ensureBrowser.mjs')],
  ['PDF 工具', join(projectRoot, 'scripts', 'ensurePdfTools.mjs')],
  ['类型', tool('typescript', 'bin', 'tsc')],
  [
    '格式与规范',
    tool('@biomejs', 'biome', 'bin', 'biome'),
    'ci',
    `--colors=${process.stdout.isTTY ? 'force' : 'off'}`,
    '.',
  ],
  ['测试', tool('vitest', 'vitest.mjs'), 'run', ...process.argv.slice(2)],
]
// One after another: the first status other than 0 ends the run with that same status, and later
// checks don't start.
for (const [name, ...words] of checks) {
  console.log(`\n== ${name}`)
  const status = await run(findShippedRuntime(), words)
  if (status !== 0) {
    console.error(`\n未通过：${name}`)
    process.exit(status)
  }
}
console.log('\n全部通过')
