/*
 * Replaces the `write` of both process streams with collectors while a callback runs, and restores
 * them even when it throws.
 */
import { vi } from 'vitest'

export interface Printed<Value> {
  value: Value
  stdout: string
  stderr: string
}

/** Runs something that prints, and answers what it printed instead of printing it. */
export async function capturePrinted<Value>(run: () => Promise<Value>): Promise<Printed<Value>> {
  const printed = { stdout: '', stderr: '' }
  const spies = (['stdout', 'stderr'] as const).map((name) =>
    vi.spyOn(process[name], 'write').mockImplementation((text, ...others) => {
      printed[name] += text
      const written = others.at(-1) as (() => void) | undefined
      // Code that waits for its write callback would hang without this call.
      written?.()
      return true
    }),
  )
  try {
    // `run()` is awaited before the spread, which would otherwise copy two empty texts.
    return { value: await run(), ...printed }
  } finally {
    for (const spy of spies) spy.mockRestore()
  }
}
