// Runs every measurement of this folder, or those whose file names are given. A measurement exports `run`.
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'

/** How many times as long as its yardstick something takes, and how many times it may. */
export interface Measurement {
  name: string
  ratio: number
  limit: number
  detail: string
}

const wanted = process.argv.slice(2)
const files = readdirSync(import.meta.dirname)
  .filter((name) => name.endsWith('.ts') && name !== 'all.ts')
  .filter((name) => wanted.length === 0 || wanted.includes(name.slice(0, -3)))

let exceeded = 0
for (const file of files) {
  const module: { run?: () => Promise<Measurement[]> } = await import(
    pathToFileURL(join(import.meta.dirname, file)).href
  )
  for (const { name, ratio, limit, detail } of (await module.run?.()) ?? []) {
    if (ratio > limit) exceeded++
    console.log(`${ratio > limit ? '✗' : '✓'} ${name}: ${ratio.toFixed(2)} (at most ${limit}) — ${detail}`)
  }
}
process.exit(exceeded > 0 ? 1 : 0)
