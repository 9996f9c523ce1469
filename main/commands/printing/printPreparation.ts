/*
 * Creates a print job and fills it with pages. The ledgers are checked first, then a job with the
 * status 'preparing' is stored, and only then is the document built and laid out. That last part
 * is awaited for a command line and put off for other callers, so the job may be disposed of, or
 * access to it lost, before the pages are there. The finishing step therefore looks the job up
 * again before it stores anything.
 */
import { randomUUID } from 'node:crypto'
import type { DatabaseSync } from 'node:sqlite'
import type { PrintPreparePayload } from '../../../shared/contracts/requests/print.ts'
import { CommandError } from '../../runtime/commandError.ts'
import { explainError } from '../../runtime/explainError.ts'
import type { CommandActor } from '../../security/sessionIdentity.ts'
import {
  createPrintDocument,
  listRequestedSnapshots,
} from '../../services/printing/documents/createPrintDocument.ts'
import { listLedgerIdsOfVouchers } from '../../services/printing/documents/voucherRecords.ts'
import {
  deletePrintJob,
  loadPrintJob,
  pruneExpiredPrintJobs,
  savePrintJob,
} from '../../services/printing/jobs/jobStore.ts'
import type { PrintJob } from '../../services/printing/jobs/printJob.ts'
import {
  getPreviewPreferenceKey,
  loadPersistedPreviewSettings,
} from '../../services/printing/jobs/storedSettings.ts'
import { layoutPrintDocument } from '../../services/printing/layout/layoutPrintDocument.ts'
import { buildDefaultPreviewSettings } from '../../services/printing/printSettings.ts'
import { requireCommandLedgerAccess } from '../framework/authz.ts'
import { getAccessiblePrintJobForActor, type PrintAccess } from './printAccess.ts'

/** A command line waits for the pages. A window gets the job's id at once and asks for its status. */
export async function preparePrintJobForActor(
  access: PrintAccess,
  actor: CommandActor,
  payload: PrintPreparePayload,
): Promise<{ jobId: string }> {
  const db = access.getDatabase()
  pruneExpiredPrintJobs(access.runtime)
  // Each printed ledger must be open to the actor, and this is settled before a job exists, so a
  // refusal leaves none behind.
  for (const ledgerId of listPrintedLedgers(db, payload)) requireCommandLedgerAccess(db, actor, ledgerId)

  const job = planNewJob(actor, payload)
  // Stored before the work begins, so that the id returned below can be asked for its status
  // straight away.
  savePrintJob(access.runtime, job)
  // setImmediate lets the id go back before the document is built. Nobody awaits that later run,
  // so its rejection has to be caught on the spot.
  if (actor.source === 'cli') await finishJob(access, job, payload)
  else
    setImmediate(() =>
      finishJob(access, job, payload).catch(() => {
        // Not even the failure could be stored; the record in memory tells it.
      }),
    )
  return { jobId: job.id }
}

function listPrintedLedgers(db: DatabaseSync, payload: PrintPreparePayload): number[] {
  if (payload.type === 'book') return [payload.ledgerId]
  // Reports and batches take the ledgers from the stored snapshots, not from the payload, whose
  // ledgerId is optional and only the caller's word.
  if (payload.type !== 'voucher') return listRequestedSnapshots(db, payload).map(({ ledger_id }) => ledger_id)
  const ledgerIds = listLedgerIdsOfVouchers(db, payload.voucherIds)
  // An empty list would let the caller's loop run zero times and so pass without any check of
  // access.
  if (ledgerIds.length === 0) throw new Error('凭证不存在')
  return ledgerIds
}

/**
 * Title, orientation and settings are only placeholders until finishJob replaces them. The ledger
 * may still be null here; the document supplies it later.
 */
function planNewJob(actor: CommandActor, payload: PrintPreparePayload): PrintJob {
  const bookType = (payload.type === 'book' && payload.bookType) || null
  const now = Date.now()
  return {
    id: randomUUID(),
    type: payload.type,
    bookType,
    preferenceKey: getPreviewPreferenceKey(bookType),
    title: '打印任务',
    ledgerId: payload.ledgerId ?? null,
    createdBy: actor.id,
    createdAt: now,
    lastAccessAt: now,
    status: 'preparing',
    orientation: 'portrait',
    settings: buildDefaultPreviewSettings('portrait'),
    sourceDocument: null,
    layoutResult: null,
    layoutVersion: 0,
    controlLocks: null,
    error: null,
  }
}

/** Pages that come after their job has gone are dropped. */
async function finishJob(access: PrintAccess, job: PrintJob, payload: PrintPreparePayload): Promise<void> {
  const { runtime } = access
  // Compares the object itself, not just the id, so a job deleted or replaced in the store counts
  // as gone.
  const isGone = () => loadPrintJob(runtime, job.id) !== job
  try {
    // A deferred run may start after the job has been disposed of, and then the document needn't
    // be built.
    if (isGone()) return
    const db = access.getDatabase()
    const { type, ledgerId, document, controlLocks, settings: ownSettings } = createPrintDocument(db, payload)
    // A document with control locks brings its own settings. Otherwise those last stored under the
    // job's preference key apply.
    const wanted = controlLocks ? ownSettings : loadPersistedPreviewSettings(db, job, document.orientation)
    const layoutResult = await layoutPrintDocument(runtime, document, wanted)
    const { settings } = layoutResult
    // Checks access as well as presence, because the layout was awaited. If the check throws a
    // refusal, the catch below deletes the job.
    if (getAccessiblePrintJobForActor(access, job.id) !== job) return
    savePrintJob(runtime, job, {
      type,
      title: document.title,
      ledgerId,
      status: 'ready',
      orientation: settings.orientation,
      settings,
      sourceDocument: document,
      layoutResult,
      layoutVersion: 1,
      controlLocks,
    })
  } catch (error) {
    if (isGone()) return
    // Whoever has signed out or lost the ledger meanwhile leaves no trace.
    if (error instanceof CommandError) return deletePrintJob(runtime, job.id)
    // Set on the object before saving, not passed along as changes, so that the failure can be
    // read from memory even if the save throws.
    job.status = 'failed'
    job.error = explainError(error, '') || '生成打印任务失败'
    savePrintJob(runtime, job)
  }
}
