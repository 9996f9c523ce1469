import type { PeriodStatusSummary } from '../../../shared/contracts/periodStatus.ts'
import { getPeriodStatusSummary } from '../../services/ledgers/periodState.ts'
import { requireCommandLedgerAccess } from '../framework/authz.ts'
import { readLedgerPeriod } from '../framework/payloadFields.ts'
import { asCommandPayloadRecord } from '../framework/payloadNormalizers.ts'
import { withCommandResult } from '../framework/result.ts'
import type { Command } from '../framework/types.ts'

export const getPeriodStatusCommand: Command<PeriodStatusSummary> = (context, payload) =>
  withCommandResult(context, () => {
    const fields = asCommandPayloadRecord(payload, '查询期间状态 payload 格式不正确')
    const { ledgerId, period } = readLedgerPeriod(fields)
    requireCommandLedgerAccess(context.db, context.actor, ledgerId)
    return getPeriodStatusSummary(context.db, ledgerId, period)
  })
