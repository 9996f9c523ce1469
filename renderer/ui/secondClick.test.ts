/*
 * Checks which of several clicks `isSecond` takes for a repeated key press.
 */
import { expect, test } from 'vitest'
import { createKeyPresses } from './secondClick.ts'

test('a key pressed twice on a button counts once, and later presses and the mouse count', () => {
  const { isSecond } = createKeyPresses()
  // 200 follows 10 by 190 ms; 900 follows 200 by 700.
  const clicks = [
    { timeStamp: 10, detail: 0 },
    { timeStamp: 200, detail: 0 },
    { timeStamp: 250, detail: 1 },
    { timeStamp: 900, detail: 0 },
  ]
  expect(clicks.map(isSecond)).toEqual([false, true, false, false])
})
