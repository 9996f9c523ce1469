/*
 * Compares the custom properties of the dialogs' style with those of the renderer's style sheet,
 * which may declare more.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { dialogStyle } from './dialogStyle.ts'

function listTokens(style: string): Map<string, string> {
  const lines = style.matchAll(/^ *(--[\w-]+):\s+([^;]+);/gm)
  return new Map([...lines].map(([, name, value]) => [name!, value!.replace(/\s+/g, ' ')]))
}

test('the dialogs wear the colours, corners and letters of the windows', () => {
  const windows = listTokens(readFileSync(join(import.meta.dirname, '../../../renderer/styles.css'), 'utf8'))
  const dialogs = listTokens(dialogStyle)
  // Without this an expression that matches nothing would leave the loop empty and the test green.
  expect(dialogs.size).toBeGreaterThan(0)
  for (const [name, value] of dialogs) expect([name, windows.get(name)]).toEqual([name, value])
})
