/*
 * Connects the electronic voucher channels to their commands, from import through verification and
 * parsing to conversion into a draft or a link. Replies pass the command's data on unchanged.
 * Import, verify, parse and convert also describe their request for the runtime log, and helpers
 * at the end reduce document data to yes or no.
 */
import { fieldsOf } from '../../shared/isRecord.ts'
import {
  convertElectronicVoucherCommand,
  linkElectronicVoucherCommand,
  listElectronicVouchersCommand,
  parseElectronicVoucherCommand,
  verifyElectronicVoucherCommand,
} from '../commands/electronicVouchers/electronicVoucherCommands.ts'
import { importElectronicVoucherCommand } from '../commands/electronicVouchers/electronicVoucherImportCommand.ts'
import type { IpcServices } from './ipcServices.ts'
import { handleRead, handleWrite } from './typedInvoke.ts'

export function registerElectronicVoucherHandlers(services: IpcServices): void {
  // Has no telemetry function, unlike the other writes here.
  handleWrite(services, 'electronicVoucher:link', linkElectronicVoucherCommand, { reply: (link) => link })

  handleWrite(services, 'electronicVoucher:import', importElectronicVoucherCommand, {
    reply: (received) => received,
    // The result is built from named fields. Spreading the request itself would carry the source
    // path and the document's data into the log.
    telemetry(request) {
      const fields = fieldsOf(request)
      return { ledgerId: fields.ledgerId, ...describeSourceData(fields) }
    },
  })

  handleRead(
    services,
    'electronicVoucher:list',
    (context, ledgerId) => listElectronicVouchersCommand(context, { ledgerId }),
    { fallback: '获取电子凭证列表失败' },
  )

  handleWrite(services, 'electronicVoucher:verify', verifyElectronicVoucherCommand, {
    reply: (verification) => verification,
    telemetry(request) {
      const { recordId, verificationStatus, verificationMethod } = fieldsOf(request)
      // A missing status is noted as null and a missing method as 'manual', so the record shows a
      // value where the request had none.
      return {
        recordId,
        requestedStatus: verificationStatus ?? null,
        verificationMethod: verificationMethod ?? 'manual',
      }
    },
  })

  handleWrite(services, 'electronicVoucher:parse', parseElectronicVoucherCommand, {
    reply: (parsed) => parsed,
    telemetry(request) {
      const fields = fieldsOf(request)
      // The counterpart is noted for parsing alone and is therefore kept out of the helper that
      // import shares.
      const hasCounterpartName = hasText(fields.counterpartName)
      return { recordId: fields.recordId, ...describeSourceData(fields), hasCounterpartName }
    },
  })

  handleWrite(services, 'electronicVoucher:convert', convertElectronicVoucherCommand, {
    reply: (draft) => draft,
    telemetry(request) {
      // Null takes the place of undefined, which JSON would drop: a request with just voucherWord
      // '收' is logged with voucherDate null.
      const { recordId, voucherDate = null, voucherWord = null } = fieldsOf(request)
      return { recordId, voucherDate, voucherWord }
    },
  })
}

/** The runtime log learns which data were given, never what a client's document says. */
function describeSourceData({ sourceNumber, sourceDate, amountCents }: Record<string, unknown>) {
  // Amounts are tested by type and not by truth, so 0 counts as given while the string '100' does
  // not.
  return {
    hasSourceNumber: hasText(sourceNumber),
    hasSourceDate: hasText(sourceDate),
    hasAmountCents: typeof amountCents === 'number',
  }
}

/**
 * Text of nothing but white space counts as absent, as does any value that is not a string: ' '
 * gives false, 'A1' gives true.
 */
function hasText(value: unknown): boolean {
  return typeof value === 'string' && value.trim() !== ''
}
