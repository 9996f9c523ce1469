/*
 * Connects the page's voucher requests to the voucher commands. Reads reject the page's call when
 * the command fails, while writes answer with a failure reply. Except for saving and updating,
 * each request also names the facts that the runtime log may hold, such as ids, periods, the
 * action and counts, so that the content of a voucher stays out of it.
 */
import { fieldsOf } from '../../shared/isRecord.ts'
import { voucherBatchActionCommand } from '../commands/vouchers/voucherBatchCommands.ts'
import {
  createVoucherCommand,
  getNextVoucherNumberCommand,
  updateVoucherCommand,
} from '../commands/vouchers/voucherCommands.ts'
import { getVoucherEntriesCommand, listVouchersCommand } from '../commands/vouchers/voucherListCommands.ts'
import {
  renumberVoucherNumbersCommand,
  swapVoucherPositionsCommand,
} from '../commands/vouchers/voucherNumberCommands.ts'
import type { IpcServices } from './ipcServices.ts'
import { handleRead, handleWrite } from './typedInvoke.ts'

export function registerVoucherHandlers(services: IpcServices): void {
  handleRead(
    services,
    'voucher:nextNumber',
    async (context, ledgerId, period) => {
      // The page is promised a bare number but the command answers a record, so the data is
      // swapped for its number. A failure passes through unchanged, and handleRead throws it.
      const result = await getNextVoucherNumberCommand(context, { ledgerId, period })
      return result.status === 'success' ? { ...result, data: result.data.voucherNumber } : result
    },
    { fallback: '获取下一凭证号失败', telemetry: (ledgerId, period) => ({ ledgerId, period }) },
  )
  handleWrite(services, 'voucher:save', createVoucherCommand, { reply: (saved) => saved })
  handleWrite(services, 'voucher:update', updateVoucherCommand, { reply: (saved) => saved })
  handleRead(services, 'voucher:list', listVouchersCommand, {
    fallback: '获取凭证列表失败',
    telemetry: describeListQuery,
  })
  handleRead(
    services,
    'voucher:entries',
    (context, voucherId) => getVoucherEntriesCommand(context, { voucherId }),
    { fallback: '获取凭证明细失败', telemetry: (voucherId) => ({ voucherId }) },
  )
  handleWrite(services, 'voucher:swapPositions', swapVoucherPositionsCommand, {
    reply: ({ voucherIds }) => ({ voucherIds }),
    // Runs before the command on whatever the page sent, so it has to cope with any value: a throw
    // here would fail the request itself.
    telemetry: (request) => ({ requestedCount: countRequested(request) }),
  })
  handleWrite(services, 'voucher:renumber', renumberVoucherNumbersCommand, {
    reply: (result) => result,
    telemetry: ['ledgerId', 'period'],
  })
  handleWrite(services, 'voucher:batchAction', voucherBatchActionCommand, {
    // Picked by name, so anything more that the command reports stays behind.
    reply: ({ processedCount, skippedCount, requestedCount }) => ({
      processedCount,
      skippedCount,
      requestedCount,
    }),
    telemetry: (request) => ({ action: fieldsOf(request).action, requestedCount: countRequested(request) }),
  })
}

/** Which conditions a list has; a searched word stays out of the log. */
function describeListQuery(query: unknown): Record<string, unknown> {
  const { ledgerId, voucherId, period, dateFrom, dateTo, keyword, status } = fieldsOf(query)
  // The ledger and the status are logged as values, the other conditions only as present or not.
  // An id counts only as a number, so the text "1" gives false. A missing status becomes null,
  // which keeps it in the JSON line.
  return {
    ledgerId,
    hasVoucherId: typeof voucherId === 'number',
    hasPeriod: Boolean(period),
    hasDateFrom: Boolean(dateFrom),
    hasDateTo: Boolean(dateTo),
    hasKeyword: Boolean(keyword),
    status: status ?? null,
  }
}

/**
 * Counts what was asked for, not what was done: [2, 1] gives 2, a repeated id counts twice, and
 * anything but a list gives 0.
 */
function countRequested(request: unknown): number {
  const { voucherIds } = fieldsOf(request)
  return Array.isArray(voucherIds) ? voucherIds.length : 0
}
