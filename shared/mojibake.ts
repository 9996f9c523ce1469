import iconv from 'iconv-lite'

/** A text that was read in the wrong character set, and what can be made of it. */
export interface MojibakeRecovery {
  text: string
  recovered: boolean
  /** `text` still looks garbled. */
  suspicious: boolean
  unrecoverable: boolean
  originalScore: number
  recoveredScore: number
}

export class MojibakeTextError extends Error {
  override readonly name = 'MojibakeTextError'
  readonly details: Record<string, unknown>

  constructor(message: string, details: Record<string, unknown>) {
    super(message)
    this.details = details
  }
}

const SUSPICIOUS_SCORE = 8
const PREVIEW_LENGTH = 80
const SUGGESTION =
  'Windows 下包含中文的 payload 推荐使用 PowerShell ConvertTo-Json | Out-File -Encoding UTF8 生成'

const REPLACEMENT_CHAR_PATTERN = /\ufffd/g
/** What UTF-8 often becomes when it is read as GBK, and the reverse. */
const MOJIBAKE_TOKEN_PATTERN = /锟斤拷|ï¿½|鏀|瀵|鍗曟|墜缁|硅处|粯|\ue219|\ufffd{4}/g
const PRIVATE_USE_PATTERN = /[\ue000-\uf8ff]/g
const C1_CONTROL_PATTERN = /[\u0080-\u009f]/g
const CJK_PATTERN = /[\u3400-\u9fff]/

/** The text to store, repaired where that helps; refuses a text that stays garbled. */
export function normalizeUserTextOrThrow(
  text: string,
  { field, label = field }: { field: string; label?: string },
): string {
  const recovery = recoverMojibake(text)
  if (!recovery.suspicious) return recovery.text
  throw new MojibakeTextError(
    `${label}疑似包含中文乱码，请将 payload JSON 保存为 UTF-8 编码，或使用 --encoding gbk/auto 后重试`,
    {
      field,
      label,
      receivedPreview: preview(text),
      recoveredPreview: recovery.recovered ? preview(recovery.text) : null,
      suggestion: SUGGESTION,
    },
  )
}

export function looksLikeMojibake(text: string): boolean {
  return scoreMojibake(text) >= SUSPICIOUS_SCORE
}

/** Tries the text as UTF-8 that was read as GB18030, and keeps whichever reading looks less garbled. */
export function recoverMojibake(text: string): MojibakeRecovery {
  const originalScore = scoreMojibake(text)
  // Nothing can be gained on ordinary text, which is all but every text.
  const candidate = originalScore > 0 ? rereadAsUtf8(text) : text
  const candidateScore = scoreMojibake(candidate)
  const recovered =
    candidate !== text &&
    candidateScore + 2 < originalScore &&
    (CJK_PATTERN.test(candidate) || !CJK_PATTERN.test(text))
  const recoveredScore = recovered ? candidateScore : originalScore
  const suspicious = recoveredScore >= SUSPICIOUS_SCORE
  return {
    text: recovered ? candidate : text,
    recovered,
    suspicious,
    unrecoverable: suspicious && !recovered,
    originalScore,
    recoveredScore,
  }
}

function scoreMojibake(text: string): number {
  const count = (pattern: RegExp) => text.match(pattern)?.length ?? 0
  const replacements = count(REPLACEMENT_CHAR_PATTERN)
  return (
    20 * replacements +
    6 * count(MOJIBAKE_TOKEN_PATTERN) +
    8 * count(PRIVATE_USE_PATTERN) +
    4 * count(C1_CONTROL_PATTERN) +
    (replacements >= 2 && CJK_PATTERN.test(text) ? 10 : 0)
  )
}

function rereadAsUtf8(text: string): string {
  try {
    return new TextDecoder('utf-8', { ignoreBOM: true }).decode(iconv.encode(text, 'gb18030'))
  } catch {
    return text
  }
}

function preview(text: string): string {
  return text.length > PREVIEW_LENGTH ? `${text.slice(0, PREVIEW_LENGTH)}...` : text
}
