import { createInterface } from 'node:readline'
import { PassThrough, type Readable, Writable } from 'node:stream'
import { write } from '../output.ts'

export type ShellInput = Readable & { isTTY?: boolean; setRawMode?(isRaw: boolean): unknown }
export type ShellOutput = Writable & { isTTY?: boolean }

/** Each of its questions yields the next line, or fails with `InputEnded` or `LineDropped`. */
export interface LineReader {
  /** Asks for a command: the arrow keys bring earlier ones back. */
  prompt(text: string): Promise<string>
  ask(text: string): Promise<string>
  askHidden(text: string): Promise<string>
  close(): void
}

/** Ctrl+D, a closed pipe, or Ctrl+C at an empty prompt. */
export class InputEnded extends Error {}

/** Ctrl+C at a question or on a half-typed line. */
export class LineDropped extends Error {}

type Kind = 'command' | 'answer' | 'secret'

const CTRL_C = '\u0003'
const HISTORY_SIZE = 200
/** Up to and with the next key that can end a line. */
const KEYS_OF_ONE_LINE = /^[^\r\n\u0003\u0004]*[\r\n\u0003\u0004]?/

/**
 * What arrives early is held back, unseen, until it is asked for: only then is it known whether a pasted line is a
 * password. `onInterrupt` hears a Ctrl+C while nothing is asked, which a terminal that shows no keys makes no signal of.
 */
export function createLineReader(
  input: ShellInput,
  output: ShellOutput,
  onInterrupt: () => void,
): LineReader {
  const isTerminal = input.isTTY === true && output.isTTY === true
  const history: string[] = []
  let held = ''
  let hasEnded = false
  let isAsking = false
  let endedByReturn = false
  let wake = () => {}

  function hold(text: string) {
    if (isTerminal && !isAsking && text.includes(CTRL_C)) onInterrupt()
    held += text
    wake()
  }
  function end() {
    hasEnded = true
    wake()
  }
  const whenMoreArrives = () => new Promise<void>((resolve) => (wake = resolve))

  async function readPlainLine(text: string): Promise<string> {
    await write(output, text)
    while (!held.includes('\n') && !hasEnded) await whenMoreArrives()
    if (held === '') throw new InputEnded()
    const [line = ''] = held.split('\n', 1)
    held = held.slice(line.length + 1)
    return line.replace(/\r$/, '')
  }

  async function takeKeys(): Promise<string> {
    while (held === '' && !hasEnded) await whenMoreArrives()
    if (held === '') throw new InputEnded()
    const keys = KEYS_OF_ONE_LINE.exec(held)![0]
    held = held.slice(keys.length)
    // A block pasted from Windows ends each line twice.
    const isSecondEnd = endedByReturn && keys === '\n'
    endedByReturn = keys.endsWith('\r')
    return isSecondEnd ? takeKeys() : keys
  }

  async function editLine(text: string, kind: Kind): Promise<string> {
    const keys = new PassThrough()
    const editor = createInterface({
      input: keys,
      output: kind === 'secret' ? new Writable({ write: (_chunk, _encoding, done) => done() }) : output,
      terminal: true,
      prompt: text,
      history: kind === 'command' ? [...history] : [],
    })
    let outcome: string | Error | undefined
    editor.on('line', (line) => (outcome ??= line))
    editor.on('close', () => (outcome ??= new InputEnded()))
    editor.on(
      'SIGINT',
      () => (outcome ??= kind === 'command' && !editor.line ? new InputEnded() : new LineDropped()),
    )
    // Ctrl+Z would leave the terminal without its echo.
    editor.on('SIGTSTP', () => {})
    isAsking = true
    try {
      if (kind === 'secret') output.write(text)
      else editor.prompt()
      while (outcome === undefined) keys.emit('data', await takeKeys())
    } finally {
      isAsking = false
      if (kind === 'secret' || typeof outcome !== 'string') output.write('\n')
      editor.close()
    }
    if (typeof outcome !== 'string') throw outcome
    if (kind === 'command') remember(outcome)
    return outcome
  }

  function remember(line: string) {
    if (!line.trim() || line === history[0] || line.includes('password')) return
    history.unshift(line)
    history.splice(HISTORY_SIZE)
  }

  const read = (kind: Kind) => (text: string) => (isTerminal ? editLine(text, kind) : readPlainLine(text))

  if (isTerminal) input.setRawMode?.(true)
  input.setEncoding('utf8').on('data', hold).on('end', end).on('error', end).resume()
  return {
    prompt: read('command'),
    ask: read('answer'),
    askHidden: read('secret'),
    close() {
      input.off('data', hold).off('end', end).pause()
      if (isTerminal && !hasEnded) input.setRawMode?.(false)
    },
  }
}
