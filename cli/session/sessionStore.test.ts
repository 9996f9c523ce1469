/*
 * Tests the session file against a real folder: what is written, who may read it, which contents
 * are accepted and which tokens fit it. `record` is what a save of `identity` must yield, with the
 * format version added. The data folder is removed before each test, so each one starts signed out
 * and with empty logs.
 */
import { mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import type { CommandActor } from '../../main/security/sessionIdentity.ts'
import { createTestRuntime } from '../../test/support/commandContext.ts'
import { createSuiteFolder } from '../../test/support/temporaryFolder.ts'
import { readByScanner } from '../../test/support/virusScanner.ts'
import {
  clearCliSession,
  getCliSessionPath,
  loadCliSession,
  requireCliSession,
  saveCliSession,
} from './sessionStore.ts'

const folder = createSuiteFolder()
const runtime = createTestRuntime(folder)
const path = getCliSessionPath(runtime)
const identity = { userId: 1, authRevision: 2, token: 'ab'.repeat(32), createdAt: '2025-01-02T03:04:05.006Z' }
const record = { formatVersion: 2, ...identity }
const actor = { session: identity } as CommandActor

beforeEach(() => rmSync(runtime.userDataPath, { recursive: true, force: true }))

test('keeps the session of the last login for its owner alone', () => {
  // Saved first with user 7, so that the next save has an existing file to replace.
  saveCliSession(runtime, { ...actor, session: { ...identity, userId: 7 } })
  expect(saveCliSession(runtime, actor)).toEqual(record)
  expect(loadCliSession(runtime)).toEqual(record)
  expect(readFileSync(path, 'utf8')).toBe(JSON.stringify(record))
  // The temporary file that was renamed into place must not stay behind.
  expect(readdirSync(dirname(path))).toEqual(['session.json'])
  if (process.platform !== 'win32') {
    // The mask strips the file type from the mode and leaves the permission bits.
    expect([path, dirname(path)].map((place) => statSync(place).mode & 0o777)).toEqual([0o600, 0o700])
  }
  clearCliSession(runtime)
  // Clearing a second time, with the file already gone, must not throw.
  clearCliSession(runtime)
  expect(loadCliSession(runtime)).toBeNull()
})

test('a virus scanner that reads the new session does not bar the login', () => {
  readByScanner('renameSync')
  saveCliSession(runtime, actor)
  expect(loadCliSession(runtime)).toEqual(record)
})

test('an identity that is none is not stored', () => {
  const session = { ...identity, token: 'x' }
  expect(() => saveCliSession(runtime, { ...actor, session })).toThrow('登录态已失效')
  expect(loadCliSession(runtime)).toBeNull()
})

// Layout and unknown members do no harm, and `note` is dropped from the loaded record. An `actor`
// member rules the file out by its mere presence, even as null.
test.each([
  ['indented', JSON.stringify(record, null, 2), true],
  ['with a further member', JSON.stringify({ ...record, note: 1 }), true],
  ['with an actor', JSON.stringify({ ...record, actor: null }), false],
  ['of another version', JSON.stringify({ ...record, formatVersion: 1 }), false],
  ['with the version as text', JSON.stringify({ ...record, formatVersion: '2' }), false],
  ['with an upper-case token', JSON.stringify({ ...record, token: 'AB'.repeat(32) }), false],
  ['with a byte-order mark', `\ufeff${JSON.stringify(record)}`, false],
  ['cut off', JSON.stringify(record).slice(0, -1), false],
])('a file %s', (_, text, isAccepted) => {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, text)
  expect(loadCliSession(runtime)).toEqual(isAccepted ? record : null)
  // Loading neither repairs nor deletes the file, whether it is accepted or not.
  expect(readFileSync(path, 'utf8')).toBe(text)
  if (isAccepted) return
  const logs = join(runtime.userDataPath, 'logs')
  const log = readdirSync(logs).map((name) => readFileSync(join(logs, name), 'utf8'))
  expect(log.join()).toContain('命令行会话文件的内容无效')
  // Every token in these rows contains `abab` once lower-cased, the upper-case one included, so no
  // part of the secret may show up in the log.
  expect(log.join().toLowerCase()).not.toContain('abab')
})

test('a token that comes with a command must be that of the saved session', () => {
  expect(() => requireCliSession(runtime, identity.token)).toThrow('登录态已失效')
  saveCliSession(runtime, actor)
  // An empty token counts as none given, and the saved session is used.
  for (const token of [undefined, '', identity.token])
    expect(requireCliSession(runtime, token)).toEqual(record)
  // The comparison is exact: the same digits in upper case are a different token.
  expect(() => requireCliSession(runtime, identity.token.toUpperCase())).toThrow('登录态已失效')
})
