/*
 * Compares two commands of the launcher with the least work they could be made of: a PDF export
 * with the bare browser printing a page of the same snapshot, and a report list with an empty
 * start of the runtime. The ledger and the report are created first, in new books, and both
 * commands then refer to them by id 1. Every run is a new process, so start-up counts on both
 * sides.
 */
import { mkdtempSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { buildReportSnapshotHtml } from '../../main/services/reporting/exports/reportPage.ts'
import { findBrowser } from '../../platform/chromium/findBrowser.ts'
import type { Measurement } from './all.ts'
import { openBenchCli } from './support/benchCli.ts'
import { measureSideBySide } from './support/sideBySide.ts'

const ROUNDS = 7

/** A statement's PDF costs a browser, and its list must not. */
export async function run(): Promise<Measurement[]> {
  const { appDataPath: folder, start, zelkacc, startBareRuntime } = openBenchCli()
  zelkacc('ledger create --name bench --standardType enterprise --startPeriod 2026-01')
  const output = zelkacc('report generate --ledgerId 1 --reportType balance_sheet --month 2026-01')
  const page = join(folder, 'page.html')
  writeFileSync(page, buildReportSnapshotHtml(JSON.parse(output).data.snapshot))
  // Each run gets a new profile folder, so no round profits from what an earlier one left there.
  // Chromium will not start its sandbox as root, hence the extra switch for user id 0; Windows has
  // no `getuid`, which the optional call allows for.
  const printBare = () =>
    start(findBrowser()!, [
      '--headless',
      `--user-data-dir=${mkdtempSync(join(folder, 'profile-'))}`,
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
      `--print-to-pdf=${join(folder, 'bare.pdf')}`,
      pathToFileURL(page).href,
    ])
  return [
    await measureSideBySide(
      'zelkacc report export of a balance sheet as PDF, beside the bare browser printing its page',
      {
        // The path is passed as a word of its own, because the first argument is split at spaces
        // and a folder name may contain one.
        action: () =>
          zelkacc('report export --snapshotId 1 --format pdf --filePath', join(folder, 'report.pdf')),
        yardstick: printBare,
        rounds: ROUNDS,
        limit: 2,
      },
    ),
    await measureSideBySide('zelkacc report list, beside a bare start of the runtime', {
      action: () => zelkacc('report list --ledgerId 1'),
      yardstick: startBareRuntime,
      rounds: ROUNDS,
      limit: 4,
    }),
  ]
}
