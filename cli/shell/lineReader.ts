import { createInterface } from 'node:readline'
import { PassThrough, type Readable, Writable } from 'node:stream'
import { StringDecoder } from 'node:string_decoder'
import { setImmediate } from 'node:timers/promises'
import { write } from '../output.ts'

export type ShellInput = Readable & {
  isTTY?: boolean
  setRawMode?(isRaw: boolean): unknown
  unref?(): unknown
}
export type ShellOutput = Writable & { isTTY?: boolean }

/** Each of its questions yields the next line, or fails with `InputEnded` or `LineDropped`. */
export interface LineReader {
  /** Asks for a command: the arrow keys bring earlier ones back. */
  prompt(text: string): Promise<string>
  ask(text: string): Promise<string>
  askHidden(text: string): Promise<string>
  /** What has arrived unasked stays in the input, for whoever reads it next. */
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
  const decoder = new StringDecoder('utf8')
  let held = ''
  let hasEnded = false
  let isAsking = false
  let endedByReturn = false
  let wake = () => {}

  function hold(chunk: Buffer) {
    const text = decoder.write(chunk)
    if (isTerminal && !isAsking && text.includes(CTRL_C)) onInterrupt()
    // A script is read as far as it is needed: it may be longer than the memory.
    if (!input.isTTY) input.pause()
    held += text
    wake()
  }
  function end() {
    hasEnded = true
    wake()
  }

  /** Answers an empty text once the input has ended. */
  async function takeKeys(): Promise<string> {
    while (held === '' && !hasEnded) {
      input.resume()
      await new Promise<void>((resolve) => (wake = resolve))
    }
    const keys = KEYS_OF_ONE_LINE.exec(held)![0]
    held = held.slice(keys.length)
    // Windows ends a line with a return and a line feed.
    const isSecondEnd = endedByReturn && keys === '\n'
    endedByReturn = keys.endsWith('\r')
    return isSecondEnd ? takeKeys() : keys
  }

  async function readPlainLine(text: string): Promise<string> {
    await write(output, text)
    // Signals are heard only here while a script's lines follow each other without a wait.
    await setImmediate()
    let line = ''
    for (let keys = await takeKeys(); keys !== ''; keys = await takeKeys()) {
      if (/[\r\n]$/.test(keys)) return line + keys.slice(0, -1)
      line += keys
    }
    if (line === '') throw new InputEnded()
    return line
  }

  /** With the output in a pipe the terminal shows the keys itself, and has to stop that for a password. */
  async function readSecretBesidePipe(text: string): Promise<string> {
    input.setRawMode?.(true)
    return editLine(text, 'secret').finally(restoreEcho)
  }

  function restoreEcho() {
    if (!hasEnded) input.setRawMode?.(false)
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
      while (outcome === undefined) {
        const typed = await takeKeys()
        if (typed === '') throw new InputEnded()
        keys.emit('data', typed)
      }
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
  input.on('data', hold).on('end', end).on('error', end).resume()
  return {
    prompt: read('command'),
    ask: read('answer'),
    askHidden: input.isTTY && !isTerminal ? readSecretBesidePipe : read('secret'),
    close() {
      input.off('data', hold).off('end', end)
      if (held !== '' && !hasEnded) input.unshift(held)
      input.pause()
      if (isTerminal) restoreEcho()
      // A pipe that its writer keeps open must not keep the process.
      if (!input.isTTY) input.unref?.()
    },
  }
}
