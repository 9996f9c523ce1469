/*
 * Turns the untyped payloads of the ledger commands into checked values, or throws a validation
 * error that names the problem. Nothing here reads the database or knows the user, so ids may
 * still point to a missing or forbidden ledger. The commands call the normalizers before their
 * services, and `assertStandardType` separately once the rights are settled.
 */
import { isStandardType, type StandardType } from '../../../shared/accountingStandards.ts'
import { isPeriod, PERIOD_FORMAT_MESSAGE } from '../../../shared/periods.ts'
import { invalid } from '../../runtime/commandError.ts'
import { readLedgerId } from '../framework/payloadFields.ts'
import {
  asCommandPayloadRecord,
  normalizeBooleanField,
  normalizeOptionalStringField,
  normalizePositiveInteger,
  normalizeStringField,
} from '../framework/payloadNormalizers.ts'

export function normalizeLedgerIdPayload(payload: unknown): number {
  return readOwnId(asCommandPayloadRecord(payload, '账套 payload 格式不正确'))
}

/** The standard is still any text: whether there is such a one is told after the permission check. */
export function normalizeCreateLedgerPayload(payload: unknown) {
  const fields = asCommandPayloadRecord(payload, '创建账套 payload 格式不正确')
  return {
    name: normalizeStringField(fields.name, 'name', '账套名称不能为空'),
    standardType: readStandardText(fields),
    taxpayerIdentificationNumber: normalizeOptionalStringField(
      fields.taxpayerIdentificationNumber,
      'taxpayerIdentificationNumber',
    ),
    startPeriod: checkPeriod(
      normalizeStringField(fields.startPeriod, 'startPeriod', '账套启用期间不能为空'),
      'startPeriod',
    ),
  }
}

/** A blank name or period stays as it is; a blank taxpayer number clears the stored one. */
export function normalizeUpdateLedgerPayload(payload: unknown) {
  const fields = asCommandPayloadRecord(payload, '更新账套 payload 格式不正确')
  // Here `id` wins when both names are given, whereas `readOwnId` prefers `ledgerId`.
  const id = normalizePositiveInteger(fields.id ?? fields.ledgerId, 'id', '缺少账套 id')
  const name = normalizeOptionalStringField(fields.name, 'name')
  const currentPeriod = normalizeOptionalStringField(fields.currentPeriod, 'currentPeriod')
  // Blank text and a missing field look alike once normalized, so the result below also has to
  // look at the raw field.
  const taxpayerNumber = normalizeOptionalStringField(
    fields.taxpayerIdentificationNumber,
    'taxpayerIdentificationNumber',
  )
  // An undefined field means "leave as it is". For the number, a missing or null field gives
  // undefined, ' ' gives an empty text that clears it, and ' 91 ' gives '91'. The period is
  // checked just when there is one.
  return {
    id,
    name,
    currentPeriod: currentPeriod && checkPeriod(currentPeriod, 'currentPeriod'),
    taxpayerIdentificationNumber:
      fields.taxpayerIdentificationNumber == null ? undefined : (taxpayerNumber ?? ''),
  }
}

export function normalizeDeleteLedgerPayload(payload: unknown) {
  const fields = asCommandPayloadRecord(payload, '删除账套 payload 格式不正确')
  return {
    ledgerId: readOwnId(fields),
    riskAcknowledged: normalizeBooleanField(fields.riskAcknowledged, 'riskAcknowledged'),
  }
}

export function normalizeApplyLedgerTemplatePayload(payload: unknown) {
  const fields = asCommandPayloadRecord(payload, '应用账套模板 payload 格式不正确')
  return {
    ledgerId: readLedgerId(fields),
    standardType: readStandardText(fields),
  }
}

export function normalizeLedgerOverviewPayload(payload: unknown) {
  const fields = asCommandPayloadRecord(payload, '账套年度概览参数格式不正确')
  // Above this limit a number may stand for its neighbour, so the id could mean another ledger.
  // Text that is no number compares as false and is left to `readLedgerId`.
  if (Number(fields.ledgerId) > Number.MAX_SAFE_INTEGER) throw invalid('账套 ID 应为正整数')
  const ledgerId = readLedgerId(fields)
  const year = normalizePositiveInteger(fields.year, 'year', '缺少年份 year')
  // A period has room for four digits of the year: 5 can become 0005, but 10000 does not fit.
  if (year > 9999) throw invalid('年份应为 1 至 9999 的整数')
  return { ledgerId, year }
}

export function assertStandardType(standardType: string): StandardType {
  // The value is returned unchanged; what the caller gains is the narrower type that the services
  // ask for.
  if (isStandardType(standardType)) return standardType
  throw invalid('账套准则类型不合法', { standardType })
}

/** A command about the ledger itself may call it just `id`. */
function readOwnId({ ledgerId, id }: Record<string, unknown>): number {
  // Just null and undefined fall back to `id`. A `ledgerId` of 0 is kept and judged as it is, not
  // replaced by the other field.
  return readLedgerId({ ledgerId: ledgerId ?? id })
}

function readStandardText(fields: Record<string, unknown>): string {
  // Refuses a missing or blank text, but lets an unknown one such as 'ngo' pass for
  // `assertStandardType` to refuse.
  return normalizeStringField(fields.standardType, 'standardType', '账套准则类型不能为空')
}

/** Periods are compared as texts: another form would lock the ledger for good. */
function checkPeriod(period: string, field: string): string {
  // As text, '2024-1' would sort after '2024-09', so January would seem to lie behind September.
  if (isPeriod(period)) return period
  throw invalid(PERIOD_FORMAT_MESSAGE, { field })
}
