import { invalid } from '../main/runtime/commandError.ts'

/** "json" shows the whole result, "pretty" only its data or its error. */
export type CliOutputMode = 'json' | 'pretty'

/** "gbk" reads GB18030, which holds all of GBK. */
export type PayloadEncoding = 'auto' | 'utf8' | 'gbk'

/** A flag without a value is true. */
export type CliFlags = ReadonlyMap<string, string | true>

export interface ParsedCliArgs {
  outputMode: CliOutputMode
  token?: string
  domain: string
  action: string
  /** Every flag that is not one of the command line's own, by its name as typed. */
  flags: CliFlags
  payloadFile?: string
  payloadStdin: boolean
  payloadJson?: string
  payloadEncoding: PayloadEncoding
}

/** Behind this word the desktop executable's arguments are a command line. */
export const CLI_FLAG = '--cli'

const ENCODINGS: readonly PayloadEncoding[] = ['auto', 'utf8', 'gbk']

/** Flags and words may be mixed. A flag's last occurrence counts. Words after domain and action are ignored. */
export function parseCliArgs(argv: readonly string[]): ParsedCliArgs {
  const words: string[] = []
  const flags = new Map<string, string | true>()
  const options: Omit<ParsedCliArgs, 'domain' | 'action'> = {
    outputMode: 'json',
    flags,
    payloadStdin: false,
    payloadEncoding: 'auto',
  }
  for (let index = 0; index < argv.length; index++) {
    const word = argv[index]!
    if (!word.startsWith('--')) {
      words.push(word)
      continue
    }
    if (word === '--pretty') options.outputMode = 'pretty'
    else if (word === '--payload-stdin') options.payloadStdin = true
    else {
      const value = findFlagValue(argv, index)
      if (value !== undefined) index++
      if (word === '--token') options.token = value
      else if (word === '--payload-file') options.payloadFile = value
      else if (word === '--payload-json') options.payloadJson = value
      else if (word === '--encoding') options.payloadEncoding = parsePayloadEncoding(value)
      else flags.set(word.slice(2), value ?? true)
    }
  }
  const [domain, action] = words
  if (domain === undefined || action === undefined) {
    throw new Error('命令格式错误，至少需要 <domain> <action>')
  }
  return { ...options, domain, action }
}

/** Help is given whatever else was typed, and needs no books. */
export function isHelpRequest(argv: readonly string[]): boolean {
  return argv.length === 0 || argv.includes('--help')
}

/** The word after a flag, unless that is a flag itself. A value may begin with one dash: -5 is a number. */
export function findFlagValue(argv: readonly string[], flagIndex: number): string | undefined {
  const next = argv[flagIndex + 1]
  return next?.startsWith('--') ? undefined : next
}

function parsePayloadEncoding(value: string | undefined): PayloadEncoding {
  if (value === undefined) {
    throw invalid('--encoding 需要指定 auto、utf8 或 gbk')
  }
  const wanted = value.trim().toLowerCase()
  const encoding = ENCODINGS.find((name) => name === wanted)
  if (encoding) return encoding
  const details = { field: 'encoding', received: value, allowed: [...ENCODINGS] }
  throw invalid('--encoding 仅支持 auto、utf8 或 gbk', details)
}
