/*
 * Answers how a ledger's period stands. The payload is narrowed to a ledger and a period, the
 * actor's access to that ledger is checked, and only then is the summary read.
 */
import type { PeriodStatusSummary } from '../../shared/contracts/periodStatus.ts'
import { getPeriodStatusSummary } from '../services/ledgers/periodState.ts'
import { readLedgerId } from './accountPayloads.ts'
import { requireCommandLedgerAccess } from './authz.ts'
import { asCommandPayloadRecord, normalizeStringField } from './payloadNormalizers.ts'
import { withCommandResult } from './result.ts'
import type { Command } from './types.ts'

export const getPeriodStatusCommand: Command<PeriodStatusSummary> = (context, payload) =>
  withCommandResult(context, () => {
    // Reading inside the callback lets a bad payload fail through `withCommandResult`.
    const { ledgerId, period } = normalizeLedgerPeriodPayload(payload, '查询期间状态 payload 格式不正确')
    // Must stay before the query, which is given no actor.
    requireCommandLedgerAccess(context.db, context.actor, ledgerId)
    return getPeriodStatusSummary(context.db, ledgerId, period)
  })

function normalizeLedgerPeriodPayload(
  payload: unknown,
  message: string,
): { ledgerId: number; period: string } {
  const fields = asCommandPayloadRecord(payload, message)
  return {
    ledgerId: readLedgerId(fields),
    period: normalizeStringField(fields.period, 'period', '缺少会计期间 period'),
  }
}
