import type { DatabaseSync } from 'node:sqlite'
import { refusal } from '../../runtime/commandError.ts'
import type { RuntimeContext } from '../../runtime/runtimeContext.ts'
import { resolveSessionActor } from '../../security/sessionAuthority.ts'
import type { CommandActor } from '../../security/sessionIdentity.ts'
import { loadPrintJob, pruneExpiredPrintJobs, touchPrintJob } from '../../services/printing/jobs/jobStore.ts'
import { explainMissingPages, type PrintJob } from '../../services/printing/jobs/printJob.ts'
import type { HeldJob } from '../../services/printing/windows/printWindows.ts'
import { requireCommandActor, requireCommandLedgerAccess } from '../framework/authz.ts'
import type { CommandContext } from '../framework/types.ts'

/** Who uses a job. All is asked anew each time: a preview outlives sign-ins, and even the connection to the books. */
export interface PrintAccess {
  runtime: RuntimeContext
  getDatabase(): DatabaseSync
  /** A preview has no user: its binding to the job has been checked instead. */
  identify(): CommandActor | null | 'boundWindow'
}

export interface AccessibleJob extends HeldJob {
  access: PrintAccess
}

export function getCommandAccess({ db, runtime, actor }: CommandContext): PrintAccess {
  return { runtime, getDatabase: () => db, identify: () => actor }
}

/** Undefined when there is no such job. Every access lengthens a job's life. */
export function getAccessiblePrintJobForActor(
  { runtime, getDatabase, identify }: PrintAccess,
  jobId: string | undefined,
): PrintJob | undefined {
  pruneExpiredPrintJobs(runtime)
  const asker = identify()
  const actor = asker === 'boundWindow' ? undefined : resolveAfresh(getDatabase(), requireCommandActor(asker))
  const job = jobId === undefined ? undefined : loadPrintJob(runtime, jobId)
  if (!job) return undefined
  if (actor && job.ledgerId !== null) requireCommandLedgerAccess(getDatabase(), actor, job.ledgerId)
  if (actor && !actor.isAdmin && actor.id !== job.createdBy)
    throw refusal('FORBIDDEN', '无权访问该打印任务', { jobId })
  return touchPrintJob(runtime, job) ? job : undefined
}

export function requirePrintJob(access: PrintAccess, jobId: string | undefined): PrintJob {
  const job = getAccessiblePrintJobForActor(access, jobId)
  if (!job) throw refusal('NOT_FOUND', '打印任务不存在', { jobId })
  return job
}

/** The job must have its pages. Work that waits calls `assertAccess` again before it goes on. */
export function requirePrintJobReady(access: PrintAccess, jobId: string | undefined): AccessibleJob {
  const job = requirePrintJob(access, jobId)
  if (job.status !== 'ready')
    throw refusal('CONFLICT', explainMissingPages(job), { jobId, status: job.status })
  function assertAccess(): void {
    if (getAccessiblePrintJobForActor(access, jobId) !== job)
      throw refusal('FORBIDDEN', '打印任务已失效', { jobId })
  }
  return { access, runtime: access.runtime, job, assertAccess }
}

function resolveAfresh(db: DatabaseSync, { session, source }: CommandActor): CommandActor {
  return resolveSessionActor(db, session, source)
}
