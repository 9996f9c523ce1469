/*
 * Turns the source that was given for a command into a decoded payload. Bytes from a file or from
 * standard input go to decodePayloadBuffer with the chosen encoding, while text that is already
 * decoded goes straight to parseJsonPayload. Reading and decoding fail separately, and both
 * failures of a file carry its typed and its resolved path.
 */
import { readFileSync } from 'node:fs'
import { normalizeCliPayloadFilePath } from '../../main/commands/framework/payloadFilePath.ts'
import { CommandError, invalid } from '../../main/runtime/commandError.ts'
import { explainError } from '../../main/runtime/explainError.ts'
import type { CliFlags, PayloadEncoding } from '../parse.ts'
import { type DecodedPayload, decodePayloadBuffer, parseJsonPayload } from './payloadDecoding.ts'

export interface CliPayloadInput {
  payloadFile?: string
  payloadEncoding?: PayloadEncoding
  payloadStdinJson?: string
  payloadStdinBuffer?: Buffer
  payloadJson?: string
  flags: CliFlags
}

const STDIN_SOURCE = 'stdin payload JSON'

/** The payload file wins over standard input, and that over JSON on the command line. */
export function readPayloadSource(input: CliPayloadInput): DecodedPayload {
  const {
    payloadFile,
    payloadStdinBuffer,
    payloadStdinJson,
    payloadJson = '',
    payloadEncoding = 'auto',
  } = input
  if (payloadFile) return readPayloadFile(payloadFile, payloadEncoding)
  if (payloadStdinBuffer) return decodePayloadBuffer(payloadStdinBuffer, payloadEncoding, STDIN_SOURCE)
  // Compared with undefined, not by truth: an empty text still counts as the source here and fails
  // in JSON.parse instead of giving way to payloadJson.
  if (payloadStdinJson !== undefined) return parseJsonPayload(payloadStdinJson, STDIN_SOURCE)
  return parseJsonPayload(payloadJson, 'payload JSON')
}

function readPayloadFile(payloadFile: string, encoding: PayloadEncoding): DecodedPayload {
  const paths = { payloadFile, resolvedPayloadFile: normalizeCliPayloadFilePath(payloadFile) }
  const bytes = readBytes(paths)
  try {
    return decodePayloadBuffer(bytes, encoding, 'payload 文件')
  } catch (error) {
    if (!(error instanceof CommandError)) throw error
    // Code, message and exit code stay as the decoder set them; the paths are spread last, so they
    // win over details of the same name.
    throw new CommandError(error.code, error.message, { ...error.details, ...paths }, error.exitCode)
  }
}

function readBytes(paths: { payloadFile: string; resolvedPayloadFile: string }): Buffer {
  try {
    return readFileSync(paths.resolvedPayloadFile)
  } catch (error) {
    const message = `读取 payload 文件失败：${explainError(error)}`
    throw invalid(message, paths)
  }
}
