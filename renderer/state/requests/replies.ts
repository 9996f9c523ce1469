import { isRecord } from '../../../shared/isRecord.ts'

/** The reply of a request that succeeded. Any other is thrown as it is, and `failureText` finds its words. */
export async function succeeded<Reply extends { success: boolean }>(
  request: Promise<Reply>,
): Promise<Extract<Reply, { success: true }>> {
  const reply = await request
  if (!reply.success) throw reply
  return reply as Extract<Reply, { success: true }>
}

/** Whether the user has closed the dialog that the request had opened. That is no failure to tell. */
export function isCancelled(failure: unknown): boolean {
  return isRecord(failure) && failure.cancelled === true
}
