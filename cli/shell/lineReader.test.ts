/*
 * Checks with in-memory streams that the line reader keeps a password off the screen and takes
 * from a script no more than it needs.
 */
import { PassThrough } from 'node:stream'
import { text } from 'node:stream/consumers'
import { expect, test } from 'vitest'
import { createLineReader, InputEnded } from './lineReader.ts'

test('a terminal hides the password also while the output goes into a pipe', async () => {
  let showsKeys = true
  const input = Object.assign(new PassThrough(), {
    isTTY: true,
    setRawMode: (isRaw: boolean) => (showsKeys = !isRaw),
  })
  const output = new PassThrough()
  const reader = createLineReader(input, output, () => {})

  const password = reader.askHidden('密码: ')
  expect(showsKeys).toBe(false)
  // Both lines arrive in one piece, so the second must be held until `prompt` asks for it.
  input.write('geheim\r我是谁\r')
  expect(await password).toBe('geheim')
  expect(showsKeys).toBe(true)
  expect(await reader.prompt('>')).toBe('我是谁')
  expect(await text(output.end())).toBe('密码: \n>')
})

test('a script is read no further than needed, wherever its pieces are cut', async () => {
  const input = new PassThrough()
  const reader = createLineReader(input, new PassThrough(), () => {})
  // Single bytes cut through the Chinese characters and between return and line feed.
  for (const byte of Buffer.from('帮助\r\n\r\n退出')) input.write(Buffer.of(byte))
  input.end()

  expect(await reader.prompt('>')).toBe('帮助')
  expect(input.readableLength).toBeGreaterThan(0)
  // The line feed left over from the first line is skipped; the empty text is the blank line.
  expect([await reader.prompt('>'), await reader.prompt('>')]).toEqual(['', '退出'])
  await expect(reader.prompt('>')).rejects.toThrow(InputEnded)
})
