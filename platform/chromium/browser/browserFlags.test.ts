/*
 * Compares the flags built for root with those for others; both lists are sorted, so positions do
 * not count.
 */
import { expect, test } from 'vitest'
import { buildBrowserFlags } from './browserFlags.ts'

test('root has the same browser as everybody, without its sandbox', () => {
  const build = (isRoot: boolean) => buildBrowserFlags({ profileFolder: '/p', headless: false, isRoot })
  expect(build(true).toSorted()).toEqual([...build(false), '--no-sandbox'].toSorted())
})
