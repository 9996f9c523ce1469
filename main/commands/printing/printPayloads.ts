/*
 * Reads the untyped payloads of the printing commands into typed values. Payloads for preparing a
 * job are sorted by their type into book, report, batch or voucher, and an unknown type is
 * refused. The readers for existing jobs each take out one thing, such as the id, the output path
 * or the printer, so a command combines those it needs. Some values are replaced by a default,
 * others are refused, and the settings are passed on unjudged.
 */
import type { PrintPreparePayload } from '../../../shared/contracts/requests/print.ts'
import { type Fields, fieldsOf } from '../../../shared/isRecord.ts'
import { invalid } from '../../runtime/commandError.ts'
import { readRenderOptions } from '../framework/payloadFields.ts'
import {
  asCommandPayloadRecord,
  normalizeOptionalPositiveInteger,
  normalizeOptionalStringField,
  normalizePositiveInteger,
  normalizePositiveIntegerArray,
} from '../framework/payloadNormalizers.ts'
import { readBookPrintPayload } from './bookPrintPayload.ts'

const USUAL_GAP_PX = 24
const MAX_GAP_PX = 500

export function readPreparePayload(payload: unknown): PrintPreparePayload {
  const fields = readFields(payload)
  const { type } = fields
  if (type === 'book') return readBookPrintPayload(fields)
  if (type === 'report')
    return {
      type,
      snapshotId: normalizePositiveInteger(fields.snapshotId, 'snapshotId'),
      ...readReportChoices(fields),
    }
  if (type === 'batch' && fields.batchType === 'report') {
    const snapshotIds = normalizePositiveIntegerArray(fields.snapshotIds, 'snapshotIds')
    return { type, batchType: 'report', snapshotIds, ...readReportChoices(fields) }
  }
  // A batch whose batchType isn't 'report' ends up here too.
  if (type !== 'voucher') throw new Error('不支持的打印任务类型')
  // Both ends of the range count, so 0 and 500 are kept. Anything else falls back to 24 and isn't
  // clamped: 501 gives 24, and so does the text '30'.
  const gap = fields.doubleGapPx
  return {
    type,
    ledgerId: normalizeOptionalPositiveInteger(fields.ledgerId, 'ledgerId'),
    voucherIds: normalizePositiveIntegerArray(fields.voucherIds, 'voucherIds'),
    layout: fields.layout === 'double' ? 'double' : 'single',
    doubleGapPx: typeof gap === 'number' && gap >= 0 && gap <= MAX_GAP_PX ? gap : USUAL_GAP_PX,
  }
}

/** Undefined where none is named. Its form is judged when the job is looked up, after the caller. */
export function toJobId(value: unknown): string | undefined {
  if (value == null) return undefined
  // A value that isn't text, such as the number 7, must not come out as undefined, or it would
  // pass for a payload that names no job.
  return typeof value === 'string' ? value : ''
}

export function readJobId(payload: unknown): string | undefined {
  return toJobId(readFields(payload).jobId)
}

/** Printing and exporting also take the id alone. */
export function getPrintJobId(payload: unknown): string | undefined {
  return typeof payload === 'string' ? payload : readJobId(payload)
}

export function readOutputPath(payload: unknown): string | undefined {
  // Uses fieldsOf where other readers use readFields, since the payload of an export may be the
  // bare job id.
  const { outputPath } = fieldsOf(payload)
  if (outputPath == null || outputPath === '') return undefined
  if (typeof outputPath !== 'string') throw invalid('outputPath 必须为字符串', { field: 'outputPath' })
  return outputPath
}

export function readPrinterChoice(payload: unknown): { silent?: boolean; deviceName?: string } {
  // Only a real true makes printing silent. The text 'true' or the number 1 gives false, and null
  // counts as not given.
  const { silent, deviceName } = fieldsOf(payload)
  return {
    silent: silent == null ? undefined : silent === true,
    deviceName: normalizeOptionalStringField(deviceName, 'deviceName'),
  }
}

/** The values are for the settings' own normaliser to judge. */
export function readSettingsChanges(payload: unknown): Fields {
  const { settings } = readFields(payload)
  // Missing settings become an empty set of changes, which lays the job out again with the
  // settings it has.
  return asCommandPayloadRecord(settings ?? {}, 'settings 必须为对象', { field: 'settings' })
}

function readFields(payload: unknown): Fields {
  return asCommandPayloadRecord(payload, '缺少打印参数 payload', { field: 'payload' })
}

function readReportChoices({ ledgerId, renderOptions }: Fields) {
  return {
    ledgerId: normalizeOptionalPositiveInteger(ledgerId, 'ledgerId'),
    renderOptions: readRenderOptions(renderOptions),
  }
}
