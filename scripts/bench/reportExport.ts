import { spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { buildReportSnapshotHtml } from '../../main/services/reporting/exports/reportPage.ts'
import { findBrowser } from '../../platform/chromium/findBrowser.ts'
import type { Measurement } from './all.ts'
import { median } from './median.ts'

const ROUNDS = 7
const isWindows = process.platform === 'win32'
const launcher = resolve(import.meta.dirname, '../../bin', isWindows ? 'zelkacc.cmd' : 'zelkacc')

/** A statement's PDF costs a browser, and its list must not. */
export async function run(): Promise<Measurement[]> {
  const folder = mkdtempSync(join(tmpdir(), 'bench-report-'))
  const env = {
    ...process.env,
    XDG_CONFIG_HOME: folder,
    APPDATA: folder,
    HOME: folder,
    ZELKACC_INITIAL_ADMIN_PASSWORD: 'bench',
  }
  function start(file: string, words: string[]): { ms: number; output: string } {
    const startedAt = performance.now()
    const shell = isWindows && file === launcher
    const { status, stdout, stderr } = spawnSync(file, words, { env, shell, encoding: 'utf8' })
    if (status !== 0) throw new Error(`${file} ${words.join(' ')}: ${stderr}`)
    return { ms: performance.now() - startedAt, output: stdout }
  }
  const command = (line: string, ...more: string[]) => start(launcher, [...line.split(' '), ...more])

  try {
    command('auth login --username admin --password bench')
    command('ledger create --name bench --standardType enterprise --startPeriod 2026-01')
    const { output } = command('report generate --ledgerId 1 --reportType balance_sheet --month 2026-01')
    const page = join(folder, 'page.html')
    writeFileSync(page, buildReportSnapshotHtml(JSON.parse(output).data.snapshot))
    const printBare = (round: number) =>
      start(findBrowser()!, [
        '--headless',
        `--user-data-dir=${join(folder, `profile-${round}`)}`,
        ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
        `--print-to-pdf=${join(folder, 'bare.pdf')}`,
        pathToFileURL(page).href,
      ])
    return [
      compare(
        'zelkacc report export of a balance sheet as PDF, beside the bare browser printing its page',
        2,
        {
          bare: printBare,
          ours: () =>
            command('report export --snapshotId 1 --format pdf --filePath', join(folder, 'report.pdf')),
        },
      ),
      compare('zelkacc report list, beside a bare start of the runtime', 4, {
        bare: () => start(process.execPath, ['--eval', '0']),
        ours: () => command('report list --ledgerId 1'),
      }),
    ]
  } finally {
    rmSync(folder, { recursive: true, force: true, maxRetries: 10 })
  }
}

function compare(
  name: string,
  limit: number,
  { bare, ours }: Record<'bare' | 'ours', (round: number) => { ms: number }>,
): Measurement {
  const rounds = Array.from({ length: ROUNDS }, (_, round) => ({
    bare: bare(round).ms,
    ours: ours(round).ms,
  }))
  const [bareMs, oursMs] = [
    median(rounds.map((round) => round.bare)),
    median(rounds.map((round) => round.ours)),
  ]
  return {
    name,
    ratio: oursMs / bareMs,
    limit,
    detail: `${oursMs.toFixed(0)} ms beside ${bareMs.toFixed(0)} ms`,
  }
}
