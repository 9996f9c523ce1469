import { isUtf8 } from 'node:buffer'
import iconv from 'iconv-lite'
import { type CommandError, type ErrorDetails, invalid } from '../../main/runtime/commandError.ts'
import { isRecord } from '../../shared/isRecord.ts'
import { looksLikeMojibake, recoverMojibake } from '../../shared/mojibake.ts'
import type { PayloadEncoding } from '../parse.ts'

/** The payload goes on as it was resolved; the user learns that its Chinese may be damaged. */
export interface PayloadWarning {
  code: 'PAYLOAD_MOJIBAKE_RECOVERED' | 'PAYLOAD_MOJIBAKE_SUSPECTED'
  message: string
  details: ErrorDetails
}

export interface DecodedPayload {
  payload: unknown
  warnings: PayloadWarning[]
}

/** Reads JSON in UTF-8 or GB18030, and repairs texts that were garbled before they were stored. */
export function decodePayloadBuffer(
  bytes: Buffer,
  encoding: PayloadEncoding,
  source: string,
): DecodedPayload {
  return encoding === 'auto' ? decodeUnknown(bytes, source) : decodeAsTold(bytes, encoding, source)
}

/** JSON that came as text: whoever handed it over has decoded it. */
export function parseJsonPayload(text: string, source: string): DecodedPayload {
  const reading = tryParseCandidate(text)
  if ('error' in reading) throw parseFailure(source, reading.error, null)
  return { payload: reading.repaired, warnings: warnOfRecovery(source, reading, {}) }
}

interface PayloadCandidate {
  payload: unknown
  /** The payload with every text replaced that could be repaired. */
  repaired: unknown
  recoveredCount: number
  suspectedCount: number
  /** How garbled the whole text looks, and how garbled the payload's texts stay after their repair. */
  textScore: number
  valueScore: number
}

function decodeAsTold(bytes: Buffer, encoding: 'utf8' | 'gbk', source: string): DecodedPayload {
  const reading = tryParseCandidate(decodePayloadText(bytes, encoding))
  if ('error' in reading) throw parseFailure(source, reading.error, { encoding })
  const { repaired, textScore, valueScore } = reading
  const suspicion =
    valueScore > 0
      ? [createPayloadWarning('PAYLOAD_MOJIBAKE_SUSPECTED', source, { encoding, textScore, valueScore })]
      : []
  return { payload: repaired, warnings: [...suspicion, ...warnOfRecovery(source, reading, { encoding })] }
}

function decodeUnknown(bytes: Buffer, source: string): DecodedPayload {
  const encoding = 'auto'
  const attemptedEncodings = ['utf8', 'gb18030']
  const asUtf8 = tryParseCandidate(decodePayloadText(bytes, 'utf8'))
  // Sound UTF-8 is never read otherwise: some rare names look garbled and are not.
  if ('error' in asUtf8 || !isUtf8(bytes)) {
    const asGbk = tryParseCandidate(decodePayloadText(bytes, 'gbk'))
    if (!('error' in asGbk) && ('error' in asUtf8 || totalScore(asGbk) < totalScore(asUtf8))) {
      const details = { encoding, selectedEncoding: 'gb18030', attemptedEncodings }
      const warning = createPayloadWarning('PAYLOAD_MOJIBAKE_RECOVERED', source, details)
      return { payload: asGbk.payload, warnings: [warning] }
    }
  }
  if ('error' in asUtf8) throw parseFailure(source, asUtf8.error, { encoding, attemptedEncodings })

  const { repaired, suspectedCount } = asUtf8
  const warnings = warnOfRecovery(source, asUtf8, { encoding })
  if (suspectedCount > 0) {
    const details = { encoding, suspectedTextFields: suspectedCount }
    warnings.push(createPayloadWarning('PAYLOAD_MOJIBAKE_SUSPECTED', source, details))
  }
  return { payload: repaired, warnings }
}

function decodePayloadText(bytes: Buffer, encoding: 'utf8' | 'gbk'): string {
  return encoding === 'utf8' ? bytes.toString('utf8') : iconv.decode(bytes, 'gb18030', { stripBOM: false })
}

function tryParseCandidate(encodedText: string): PayloadCandidate | { error: Error } {
  const text = encodedText.replace(/^\ufeff/, '')
  try {
    const payload: unknown = JSON.parse(text)
    return { payload, textScore: looksLikeMojibake(text) ? 100 : 0, ...recoverStringLeaves(payload) }
  } catch (error) {
    return { error: hidePassword(error as Error, text) }
  }
}

/** The reader quotes the text around a fault. Where that may be a password, the quote is left out. */
function hidePassword(error: Error, text: string): Error {
  return /password/i.test(text) ? new Error(error.message.replace(/, (?:\.{3})?".*$/s, '')) : error
}

function recoverStringLeaves(
  payload: unknown,
): Pick<PayloadCandidate, 'repaired' | 'recoveredCount' | 'suspectedCount' | 'valueScore'> {
  let recoveredCount = 0
  let suspectedCount = 0
  let valueScore = 0
  const repaired = mapTexts(payload, (original) => {
    const { text, recovered, suspicious, recoveredScore } = recoverMojibake(original)
    if (recovered) recoveredCount++
    if (suspicious) suspectedCount++
    valueScore += recoveredScore + (suspicious ? 8 : 0)
    return text
  })
  return { repaired, recoveredCount, suspectedCount, valueScore }
}

/** A copy in which every text of any depth is changed. Names of members stay. */
function mapTexts(value: unknown, change: (text: string) => string): unknown {
  if (typeof value === 'string') return change(value)
  if (Array.isArray(value)) return value.map((item) => mapTexts(item, change))
  if (!isRecord(value)) return value
  return Object.fromEntries(Object.entries(value).map(([name, member]) => [name, mapTexts(member, change)]))
}

function totalScore({ textScore, valueScore }: PayloadCandidate): number {
  return textScore + valueScore
}

function warnOfRecovery(
  source: string,
  { recoveredCount }: PayloadCandidate,
  details: ErrorDetails,
): PayloadWarning[] {
  if (recoveredCount === 0) return []
  const facts = { ...details, recoveredTextFields: recoveredCount }
  return [createPayloadWarning('PAYLOAD_MOJIBAKE_RECOVERED', source, facts)]
}

function createPayloadWarning(
  code: PayloadWarning['code'],
  source: string,
  details: ErrorDetails,
): PayloadWarning {
  const advice = `${source} may contain mojibake (corrupted Chinese). Please save the JSON with UTF-8 encoding.`
  const message =
    code === 'PAYLOAD_MOJIBAKE_RECOVERED' ? `${advice} We attempted automatic recovery.` : advice
  return { code, message, details }
}

function parseFailure(source: string, { message }: Error, details: ErrorDetails | null): CommandError {
  return invalid(`解析 ${source} 失败：${message}`, details)
}
