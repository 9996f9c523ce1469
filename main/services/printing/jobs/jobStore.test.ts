/*
 * Checks pruning and renewal of print jobs on real files, with a second process imitated by
 * writing to a job's file directly. The store keeps loaded jobs in memory as well, so several
 * tests make the record in memory and the file disagree on purpose.
 */
import { mkdirSync, readdirSync, readFileSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createTemporaryFolder } from '../../../../test/support/temporaryFolder.ts'
import {
  getPrintJobDirectory,
  getPrintJobFilePath,
  loadPrintJob,
  PRINT_JOB_TTL_MS,
  pruneExpiredPrintJobs,
  touchPrintJob,
} from './jobStore.ts'

const NOW = Date.now()
/**
 * The oldest access that still counts as alive: a job expires only when more than the lifetime has
 * passed.
 */
const LIMIT = NOW - PRINT_JOB_TTL_MS

function openStore(files: Record<string, unknown>) {
  const runtime = { userDataPath: createTemporaryFolder() }
  const folder = getPrintJobDirectory(runtime)
  mkdirSync(folder)
  // Text is written as it stands, which allows broken JSON; other content is serialised.
  const write = (name: string, content: unknown) =>
    writeFileSync(join(folder, name), typeof content === 'string' ? content : JSON.stringify(content))
  for (const [name, content] of Object.entries(files)) write(name, content)
  return { runtime, folder, write }
}

test('what has expired or is damaged goes, and nothing else', () => {
  // The long title takes 15000 bytes in UTF-8 and pushes the time past the 4096 bytes searched
  // first. In the lying title the quotes are escaped on disk, so its false time does not match.
  const { runtime, folder } = openStore({
    'at-the-limit.json': { lastAccessAt: LIMIT },
    'expired.json': { lastAccessAt: LIMIT - 1 },
    'expired-behind-a-long-title.json': { title: '长'.repeat(5000), lastAccessAt: LIMIT - 1 },
    'lying-title.json': { title: ',"lastAccessAt":1,', lastAccessAt: NOW },
    'timeless.json': { lastAccessAt: 'never' },
    'damaged.json': '{"id":',
    'being-written.json.0a1b.tmp': '{"id":',
    'left-by-a-crash.json.0a1b.tmp': '{"id":',
    'notes.txt': '',
  })
  // Temporary files are judged by their time of change. The notes are just as old but stay, as
  // their name fits no pattern.
  for (const name of ['left-by-a-crash.json.0a1b.tmp', 'notes.txt']) utimesSync(join(folder, name), 0, 0)
  expect(loadPrintJob(runtime, 'damaged')).toBeUndefined()
  pruneExpiredPrintJobs(runtime, NOW)
  expect(readdirSync(folder).sort()).toEqual([
    'at-the-limit.json',
    'being-written.json.0a1b.tmp',
    'lying-title.json',
    'notes.txt',
    'timeless.json',
  ])
})

// The later of the two times counts, so a job lives on if either side has used it lately.
test.each([
  [LIMIT - 1, NOW, true],
  [NOW, LIMIT - 1, true],
  [LIMIT - 1, LIMIT - 1, false],
])('a job used here at %i and elsewhere at %i lives: %s', (cachedTime, storedTime, lives) => {
  const { runtime, write } = openStore({ 'a.json': { lastAccessAt: cachedTime } })
  // Puts the job in memory before the file changes beneath it.
  loadPrintJob(runtime, 'a')
  write('a.json', { lastAccessAt: storedTime })
  pruneExpiredPrintJobs(runtime, NOW)
  expect(loadPrintJob(runtime, 'a') !== undefined).toBe(lives)
})

// With the short title the time is overwritten in place; with the long one the file is read again
// and written whole. Either way layoutVersion stays 2, although the record in memory still says 1.
test.each(['序时账', '长'.repeat(5000)])(
  'an access keeps what another process has stored meanwhile (%#)',
  (title) => {
    const { runtime, write } = openStore({ 'a.json': { title, lastAccessAt: LIMIT, layoutVersion: 1 } })
    const job = loadPrintJob(runtime, 'a')!
    write('a.json', { title, lastAccessAt: LIMIT, layoutVersion: 2 })
    touchPrintJob(runtime, job)
    const stored = JSON.parse(readFileSync(getPrintJobFilePath(runtime, 'a'), 'utf8'))
    expect(stored).toMatchObject({ title, layoutVersion: 2 })
    expect(stored.lastAccessAt).toBeGreaterThanOrEqual(NOW)
  },
)
