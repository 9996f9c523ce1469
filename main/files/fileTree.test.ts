/*
 * Builds a small tree and checks that its fingerprint depends on what is in it and not on where it
 * stands.
 */
import { mkdirSync, renameSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createTemporaryFolder } from '../../test/support/temporaryFolder.ts'
import { fingerprintTree, treeDigest } from './fileTree.ts'

test('a tree has the same fingerprint wherever it stands, and none with a link in it', () => {
  const folder = createTemporaryFolder()
  const tree = join(folder, 'tree')
  mkdirSync(tree)
  // Fixed digests pin the way entries are hashed: any change to it, even for an empty folder,
  // fails here.
  expect(treeDigest(tree)).toBe('338af56d5c49dae3bd7e9dbc1adfd1c6778996a826648f41630948dbb39ca40a')
  writeFileSync(join(tree, 'a.txt'), 'abc')
  renameSync(tree, join(folder, 'moved'))
  expect(fingerprintTree(join(folder, 'moved'))).toEqual({
    digest: '40e4e138e8ca02818325618c46dff641d332e9461962b0726f083553effeb470',
    inventory: { 'a.txt': 'ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad' },
  })
  // Names that JavaScript objects know already are names like any other.
  writeFileSync(join(folder, 'moved/__proto__'), 'abc')
  // Sorted by character code, "_" (95) comes before "a" (97).
  expect(Object.keys(fingerprintTree(join(folder, 'moved')).inventory)).toEqual(['__proto__', 'a.txt'])
  // Windows makes a junction without special rights; other systems ignore the type.
  symlinkSync(folder, join(folder, 'moved/link'), 'junction')
  expect(() => treeDigest(join(folder, 'moved'))).toThrow('产物包含链接')
})
