/*
 * Types the same code into a bare field and into the subject cell of one page, and compares the
 * processor time per key. The voucher is made long before either field is measured, so both are
 * typed on the same page. The figures come from the browser's trace: the keydown events mark the
 * thread and the start, the tasks on that thread give the average, and the script events give the
 * slowest key.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'puppeteer-core'
import { openHeadlessPage } from '../../test/support/headlessPage.ts'
import type { Measurement } from './all.ts'

const SUBJECT_CODE = '100350'
const ROUNDS = 5
const ROWS = 60

/** What a key costs in the subject cell of a long voucher, with 3,000 subjects to search, beside a bare field. */
export async function run(): Promise<Measurement[]> {
  const page = await openHeadlessPage('scripts/bench/voucherTypingPage.tsx')
  try {
    await page.waitForSelector('[aria-label="voucher-row-summary"]')
    await page.focus('[aria-label="voucher-row-summary"]')
    // 60 * 4 = 240 presses, four for each row.
    for (let cell = 0; cell < ROWS * 4; cell++) await page.keyboard.press('Enter')
    const bare = await measureTyping(page, 'bare')
    const entry = await measureTyping(page, 'voucher-row-subject')
    return [
      {
        name: 'a key in the subject cell with 3,000 subjects, beside a bare field',
        ratio: entry.taskMs / bare.taskMs,
        limit: 5,
        detail: `${entry.taskMs.toFixed(1)} ms beside ${bare.taskMs.toFixed(1)} ms, at most ${entry.slowestScriptMs.toFixed(1)} ms of script`,
      },
    ]
  } finally {
    // Closes the whole browser, not just the page, even when a measurement fails.
    await page.browser().close()
  }
}

interface TraceEvent {
  name: string
  pid: number
  tid: number
  /** Microseconds: the moment, the length, and the processor's time within it. */
  ts: number
  dur?: number
  tdur?: number
  args: { data?: { type?: string } }
}

/** Types a code again and again while the browser keeps its own record; the first round only warms up. */
async function measureTyping(page: Page, field: string) {
  await typeCode(page, field)
  await page.tracing.start({
    categories: ['-*', 'devtools.timeline', 'disabled-by-default-devtools.timeline'],
  })
  // Five rounds of a six-digit code make 30 keydown events.
  for (let round = 0; round < ROUNDS; round++) await typeCode(page, field)
  const trace = Buffer.from((await page.tracing.stop())!).toString()
  const { traceEvents } = JSON.parse(trace) as { traceEvents: TraceEvent[] }
  const keys = traceEvents.filter(
    ({ name, args }) => name === 'EventDispatch' && args.data?.type === 'keydown',
  )
  // The first key identifies the process and thread that handle the typing; events from elsewhere,
  // or from before it, are dropped.
  const { pid, tid, ts } = keys[0]!
  // Sorted by start, and the longer first when two start together, so that an enclosing event
  // comes before those inside it. `sumScript` relies on this.
  const ofPage = traceEvents
    .filter((event) => event.pid === pid && event.tid === tid && event.ts >= ts)
    .sort((left, right) => left.ts - right.ts || (right.dur ?? 0) - (left.dur ?? 0))
  const tasks = ofPage.filter(({ name }) => name === 'RunTask')
  // Trace times are in microseconds: 60,000 of them over 30 keys make 2 ms per key. A key's script
  // is counted up to the next keydown; the last key has none, so its missing end falls back to
  // infinity.
  return {
    taskMs: tasks.reduce((sum, task) => sum + (task.tdur ?? 0), 0) / keys.length / 1000,
    slowestScriptMs:
      Math.max(...keys.map((key, index) => sumScript(ofPage, key.ts, keys[index + 1]?.ts))) / 1000,
  }
}

/**
 * Selecting the old content lets the first digit replace it, so every round types the code from
 * its beginning. The pause after each digit leaves the page time to work before the next.
 */
async function typeCode(page: Page, field: string): Promise<void> {
  await page.$eval(`[aria-label="${field}"]`, (input) => (input as HTMLInputElement).select())
  for (const key of SUBJECT_CODE) {
    await page.keyboard.type(key)
    await wait(30)
  }
}

/** Scripts call each other; only the outermost count. */
function sumScript(events: TraceEvent[], from: number, to = Number.POSITIVE_INFINITY): number {
  let [sum, end] = [0, 0]
  for (const event of events) {
    const isScript = ['EventDispatch', 'FunctionCall', 'RunMicrotasks'].includes(event.name)
    // An event that starts before the last counted one has ended lies inside it. After a dispatch
    // at 100 lasting 200, a call at 150 is skipped and one at 310 counts.
    if (!isScript || event.ts < from || event.ts >= to || event.ts < end) continue
    sum += event.tdur ?? 0
    // The end needs the elapsed length, as `ts` is elapsed time too, while the sum takes processor
    // time.
    end = event.ts + (event.dur ?? 0)
  }
  return sum
}
