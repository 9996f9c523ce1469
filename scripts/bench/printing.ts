/*
 * Times print preparation, PDF export and job status, each beside a smaller or simpler piece of
 * work, and returns ratios with their limits. One context, holding a test ledger and a headless
 * platform, serves preparing and exporting inside this process. The status timing starts the
 * launcher instead, and uses the context only to produce a large job file. Payloads, measuring
 * page and the jobs to export are built before the clock starts, so the ratios cover just the
 * operation named.
 */
import { copyFileSync } from 'node:fs'
import { join } from 'node:path'
import type { CommandContext } from '../../main/commands/framework/types.ts'
import {
  disposePrintJobCommand,
  exportPreparedJobPdfCommand,
  getPrintPreviewModelCommand,
  preparePrintCommand,
} from '../../main/commands/printing/printCommands.ts'
import { providePlatform } from '../../main/runtime/platformAccess.ts'
import { createNodeRuntimeContext } from '../../main/runtime/runtimeContext.ts'
import { getPrintJobFilePath } from '../../main/services/printing/jobs/jobStore.ts'
import { buildTableMeasurementHtml } from '../../main/services/printing/layout/measuringPage.ts'
import { buildTableColumnWidths } from '../../main/services/printing/pages/columnWidths.ts'
import { openPageWindow } from '../../main/services/printing/pageWindow.ts'
import { buildDefaultPreviewSettings } from '../../main/services/printing/printSettings.ts'
import { createPlatform } from '../../main/startup/createPlatform.ts'
import { createTestLedger, runCommand } from '../../test/support/books.ts'
import { createTestContext, createTestRuntime } from '../../test/support/commandContext.ts'
import { buildJournalPayload } from '../../test/support/features/journalPrint.ts'
import { LAUNCHER } from '../../test/support/launcher.ts'
import { openTestDatabase } from '../../test/support/testDatabase.ts'
import type { Measurement } from './all.ts'
import { openBenchCli } from './support/benchCli.ts'
import { createBenchFolder } from './support/benchFolder.ts'
import { measureSideBySide } from './support/sideBySide.ts'

export async function run(): Promise<Measurement[]> {
  const folder = createBenchFolder()
  const platform = createPlatform({ headless: true })
  providePlatform(() => platform)
  try {
    const context = createTestContext({
      db: openTestDatabase(),
      runtime: createTestRuntime(folder),
      isAdmin: true,
    })
    await createTestLedger(context)
    // Each measurement is awaited before the next begins, or they would slow one another. The
    // awaiting must also happen inside the `try`, because `finally` closes the platform they work
    // with.
    return [
      ...(await measurePreparing(context)),
      await measurePdf(context, folder),
      await measureStatus(context),
    ]
  } finally {
    // Withdrawn before closing, so that nobody is handed a platform that is already shutting down.
    // This also runs when a measurement throws.
    providePlatform(undefined)
    await platform.close()
  }
}

async function measurePreparing(context: CommandContext): Promise<Measurement[]> {
  const [small, large] = [buildJournalPayload(1, 2000), buildJournalPayload(1, 20_000)]
  const settings = buildDefaultPreviewSettings('portrait')
  const segment = { ...small, kind: 'table', headerMode: 'book', ledgerName: '' } as const
  // Built once, outside `load`, so that the yardstick pays for the window and the layout but not
  // for composing the HTML.
  const html = buildTableMeasurementHtml(
    { segment, columnWidths: buildTableColumnWidths(segment, settings) },
    settings,
  )
  async function load() {
    const hidden = { width: 1440, height: 1200, show: false, bridge: 'none' } as const
    const window = await openPageWindow(context.runtime, hidden, html)
    // A table has loaded when it stands.
    await window.contents.runScript('document.body.offsetHeight')
    // Without this, every round would leave another hidden window behind to weigh on the later
    // ones.
    window.destroy()
  }
  // Takes the payload first and returns the action to time. Each run disposes the job it has just
  // prepared, so jobs do not pile up from round to round; the disposal is part of the measured
  // time.
  const prepare = (payload: unknown) => async () =>
    runCommand(context, disposePrintJobCommand, await runCommand(context, preparePrintCommand, payload))
  // An untimed load first, so that the cost of the very first window does not fall on a measured
  // round.
  await load()
  // The second limit allows slightly more than linear growth: if 2,000 rows take 100 ms, ten times
  // as many may take 1,200 ms.
  return [
    await measureSideBySide('preparing a journal of 2,000 rows, beside loading it into a hidden window', {
      action: prepare(small),
      yardstick: load,
      rounds: 5,
      limit: 2,
    }),
    await measureSideBySide('preparing a journal of 20,000 rows, beside one of 2,000', {
      action: prepare(large),
      yardstick: prepare(small),
      rounds: 3,
      limit: 12,
    }),
  ]
}

async function measurePdf(context: CommandContext, folder: string): Promise<Measurement> {
  const prepare = (rowCount: number) =>
    runCommand(context, preparePrintCommand, buildJournalPayload(1, rowCount))
  // A trial job of 100 rows, prepared only to learn how many rows the first page holds.
  const { diagnostics } = await runCommand(context, getPrintPreviewModelCommand, await prepare(100))
  // Prepares the job now and returns only the export as the action. With 30 rows on the first
  // page, for example, 400 pages would ask for 12,000 rows. Both actions write to the same output
  // path, so one file is replaced again and again.
  async function exportOf(pageCount: number) {
    const job = await prepare(pageCount * diagnostics.pageRowCounts[0]!)
    return () =>
      runCommand(context, exportPreparedJobPdfCommand, { ...job, outputPath: join(folder, 'journal.pdf') })
  }
  return measureSideBySide('a printed PDF of 400 pages, beside one of 100', {
    action: await exportOf(400),
    yardstick: await exportOf(100),
    rounds: 3,
    limit: 5,
  })
}

/** As a script asks: each time in a new process, which has read no job before. */
async function measureStatus(context: CommandContext): Promise<Measurement> {
  // Two separate installations that start out alike, each with its own folder and a job of three
  // rows. Only the crowded one gets the large files.
  const [alone, crowded] = [installWithSmallJob(), installWithSmallJob()]
  const { jobId } = await runCommand(context, preparePrintCommand, buildJournalPayload(1, 20_000))
  // One large job is prepared and its file copied under five names, which spares preparing it five
  // times. The copies must be in place before the timing starts.
  for (const name of ['a', 'b', 'c', 'd', 'e'])
    copyFileSync(getPrintJobFilePath(context.runtime, jobId), getPrintJobFilePath(crowded.runtime, name))
  return measureSideBySide('`print status` beside five jobs of 20,000 rows, and alone', {
    action: crowded.askStatus,
    yardstick: alone.askStatus,
    rounds: 9,
    limit: 1.5,
  })
}

function installWithSmallJob() {
  const { appDataPath, start } = openBenchCli()
  // The command is split at its spaces into words, while the payload goes in as JSON on standard
  // input. A failing process throws in `start`, so what is parsed here comes from a run that
  // exited with 0.
  const zelkacc = (command: string, payload: object) =>
    JSON.parse(start(LAUNCHER, [...command.split(' '), '--payload-stdin'], JSON.stringify(payload))).data
  const job = zelkacc('print prepare', buildJournalPayload(1, 3))
  // Points at the same application-data folder as the launched program, so that this process can
  // work out where to put job files for it.
  return {
    runtime: createNodeRuntimeContext({ appDataPath, isDevelopment: false }),
    // The answer of `print prepare` is sent back unchanged as the payload that says which job is
    // meant.
    askStatus: () => zelkacc('print status', job),
  }
}
