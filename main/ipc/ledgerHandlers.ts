/*
 * Connects the ledger requests of a window to the ledger commands. Most go through handleRead or
 * handleWrite, which take the command together with its fallback message, its reply mapping and a
 * description of the request for telemetry. The deletion risk goes through handleInvoke instead,
 * because it builds its own command context and its own reply. Requests that send a bare ledger id
 * have it wrapped into the object that the command expects.
 */
import { fieldsOf } from '../../shared/isRecord.ts'
import {
  applyLedgerTemplateCommand,
  createLedgerCommand,
  deleteLedgerCommand,
  getLedgerDeletionRiskCommand,
  getLedgerYearOverviewCommand,
  listLedgerPeriodsCommand,
  listLedgersCommand,
  listLedgerTemplatesCommand,
  updateLedgerCommand,
} from '../commands/ledgers/ledgerCommands.ts'
import type { IpcServices } from './ipcServices.ts'
import { isCommandSuccess, toErrorReply } from './replies.ts'
import { handleInvoke, handleRead, handleWrite } from './typedInvoke.ts'
import { createCommandContextFromEvent } from './windowSessions.ts'

export function registerLedgerHandlers(services: IpcServices): void {
  handleRead(services, 'ledger:yearOverview', getLedgerYearOverviewCommand, {
    fallback: '获取账套年度概览失败',
    telemetry: ['ledgerId', 'year'],
  })
  handleRead(services, 'ledger:list', listLedgersCommand, { fallback: '获取账套列表失败', telemetry: true })
  handleWrite(services, 'ledger:create', createLedgerCommand, {
    // Only the id goes back to the window; other fields of the created ledger are left out.
    reply: ({ id }) => ({ id }),
    telemetry: ['standardType', 'startPeriod'],
  })
  handleWrite(services, 'ledger:update', updateLedgerCommand, {
    reply: () => ({}),
    telemetry: describeUpdate,
  })
  handleWrite(services, 'ledger:delete', deleteLedgerCommand, {
    reply: () => ({}),
    // The strict comparison turns an absent or odd value into false, so a request with
    // riskAcknowledged: 1 is described as not acknowledged.
    telemetry: (request) => {
      const { ledgerId, riskAcknowledged } = fieldsOf(request)
      return { ledgerId, riskAcknowledged: riskAcknowledged === true }
    },
  })
  handleInvoke(
    services,
    'ledger:deletionRisk',
    async (event, ledgerId) => {
      const context = createCommandContextFromEvent(services, event)
      const result = await getLedgerDeletionRiskCommand(context, { ledgerId })
      // The risk fields stand beside success in the reply. A refusal carries its message alone,
      // without an error code.
      return isCommandSuccess(result)
        ? { success: true, ...result.data }
        : toErrorReply(result, '获取账套删除风险失败')
    },
    (ledgerId) => ({ ledgerId }),
  )
  handleRead(
    services,
    'ledger:periods',
    (context, ledgerId) => listLedgerPeriodsCommand(context, { ledgerId }),
    { fallback: '获取账套期间失败', telemetry: (ledgerId) => ({ ledgerId }) },
  )
  handleRead(services, 'ledger:standardTemplates', listLedgerTemplatesCommand, { fallback: '获取模板失败' })
  handleWrite(services, 'ledger:applyStandardTemplate', applyLedgerTemplateCommand, {
    reply: ({ ledger, subjectCount }) => ({ ledger, subjectCount }),
    telemetry: ['ledgerId', 'standardType'],
  })
}

/** Which fields an update gives; names and taxpayer numbers stay out of the log. */
function describeUpdate(request: unknown): Record<string, unknown> {
  // The test is for presence, not content: { id: 3, name: '' } gives hasName true and
  // hasCurrentPeriod false.
  const fields = fieldsOf(request)
  return {
    ledgerId: fields.id,
    hasName: 'name' in fields,
    hasCurrentPeriod: 'currentPeriod' in fields,
    hasTaxpayerIdentificationNumber: 'taxpayerIdentificationNumber' in fields,
  }
}
