/*
 * Takes a print job from its request to an open preview. The job is prepared first, then its
 * status is polled until it is ready or has failed, and only a ready one is opened. Inside, an
 * error is a text and null means success; the exported function turns that into a result.
 */
import type { LegacyIpcResult } from '../../shared/contracts/reply.ts'
import type { PrintPreparePayload } from '../../shared/contracts/requests/print.ts'
import { bridge } from '../state/requests/bridge.ts'
import { sleep } from './dialogs/Root.tsx'

/**
 * 600 polls, each followed by 100 ms, wait a minute in all; the time that the replies take comes
 * on top.
 */
const MOST_POLLS = 600
const POLL_WAIT_MS = 100

export type PrintPreviewResult = { success: true } | { success: false; error: string }

/** Lays out what is to be printed and opens its preview. A job that can't be shown is cleared away. */
export async function prepareAndOpenPrintPreview(payload: PrintPreparePayload): Promise<PrintPreviewResult> {
  if (!bridge.isDesktop) return failed('浏览器预览模式不支持打印预览')
  const job = await bridge.api.print.prepare(payload)
  // A reply can succeed without a job; `errorOf` then has nothing to tell and the general text
  // stands in.
  if (!job.success || !job.jobId) return failed(errorOf(job) || '创建打印任务失败')
  const error = await openWhenReady(job.jobId)
  if (error === null) return { success: true }
  await bridge.api.print.dispose(job.jobId)
  return failed(error)
}

/** Null once the preview is open, else what went wrong. */
async function openWhenReady(jobId: string): Promise<string | null> {
  for (let poll = 0; poll < MOST_POLLS; poll++) {
    const job = await bridge.api.print.status(jobId)
    if (!job.success) return job.error || '获取打印任务状态失败'
    if (job.status === 'failed') return job.error || '生成打印预览失败'
    if (job.status === 'ready') {
      const preview = await bridge.api.print.openPreview(jobId)
      return preview.success ? null : preview.error || '打开打印预览失败'
    }
    // The wait follows the look, so a job that is ready at once opens without delay.
    await sleep(POLL_WAIT_MS)
  }
  return '打印任务生成超时，请缩小打印范围后重试'
}

function errorOf(reply: LegacyIpcResult): string | undefined {
  return reply.success ? undefined : reply.error
}

function failed(error: string): PrintPreviewResult {
  return { success: false, error }
}
