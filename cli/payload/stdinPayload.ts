import { buffer } from 'node:stream/consumers'
import { invalid } from '../../main/runtime/commandError.ts'

/** The payload from outside the command line: text of a variable, or else bytes whose encoding is not known yet. */
export async function readStdinPayload(): Promise<
  { payloadStdinJson: string } | { payloadStdinBuffer: Buffer }
> {
  const text = process.env.ZELKACC_PAYLOAD_STDIN_JSON
  if (text !== undefined) {
    requireInput(text)
    return { payloadStdinJson: text }
  }
  const bytes = await buffer(process.stdin)
  requireInput(bytes.toString('utf8'))
  return { payloadStdinBuffer: bytes }
}

function requireInput(text: string): void {
  if (!text.trim()) throw invalid('--payload-stdin 未读取到 JSON 输入')
}
