/*
 * Covers what a command line works out about its surroundings and what it leaves for others:
 * folders for data and documents, the shared context, requests to the desktop and the record of
 * desktop actions. Platform and environment are read at the moment of each call, so a test can
 * replace them just before. The context and the requests live in module variables and would leak
 * into later tests; the hook below clears the first, and consuming empties the second.
 */
import { readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join, resolve } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { createTemporaryFolder } from '../../test/support/temporaryFolder.ts'
import {
  appendCliE2eEvent,
  shouldDryRunCliE2eDesktopActions,
  shouldSuppressCliE2eRelaunch,
} from './cliE2eEvents.ts'
import { consumeEmbeddedCliState, requestEmbeddedCliKeepAlive } from './embeddedCliState.ts'
import {
  clearRuntimeContext,
  createNodeRuntimeContext,
  getRuntimeContext,
  setRuntimeContext,
} from './runtimeContext.ts'

afterEach(() => {
  vi.unstubAllEnvs()
  vi.unstubAllGlobals()
  clearRuntimeContext()
})

// The product name counts only outside development. isPackaged is the opposite of isDevelopment
// unless it is given, as in the last row, where the empty userDataPath also falls back to the
// derived one.
test.each([
  [{}, 'zelk-app-dev', true, false],
  [{ isDevelopment: false }, 'zelk-app', false, true],
  [{ isDevelopment: false, productName: 'books' }, 'books', false, true],
  [{ isDevelopment: true, productName: 'books' }, 'zelk-app-dev', true, false],
  [{ isDevelopment: false, isPackaged: false, userDataPath: '' }, 'zelk-app', false, false],
])('a command line started with %j keeps its data in %s', (overrides, folder, isDevelopment, isPackaged) => {
  const context = createNodeRuntimeContext({ appDataPath: 'data', ...overrides })
  expect(context).toMatchObject({ userDataPath: join('data', folder), isDevelopment, isPackaged })
})

test.each([
  ['win32', { APPDATA: '' }, join(homedir(), 'AppData', 'Roaming')],
  ['win32', { APPDATA: 'roaming' }, 'roaming'],
  ['darwin', { XDG_CONFIG_HOME: 'config' }, join(homedir(), 'Library', 'Application Support')],
  ['linux', { XDG_CONFIG_HOME: '' }, join(homedir(), '.config')],
  ['linux', { XDG_CONFIG_HOME: 'config' }, 'config'],
])('on %s with %j data lies in %s', (platform, env, appDataPath) => {
  // The whole env is replaced, so variables of the machine can't decide a row. An empty APPDATA or
  // XDG_CONFIG_HOME counts as unset.
  vi.stubGlobal('process', { ...process, platform, env, execPath: process.execPath })
  expect(createNodeRuntimeContext().appDataPath).toBe(appDataPath)
})

// The commented-out line is skipped and escaped quotes lose their backslashes. "$HOME/" means the
// home folder itself, while a relative or empty value doesn't match and leaves the default,
// Documents.
test.each([
  ['XDG_DOCUMENTS_DIR="$HOME/文档"', '文档'],
  [
    '# XDG_DOCUMENTS_DIR="$HOME/old"\nXDG_MUSIC_DIR="$HOME/音乐"\nXDG_DOCUMENTS_DIR="$HOME/a \\"b\\""',
    'a "b"',
  ],
  ['XDG_DOCUMENTS_DIR="/mnt/资料/"', '/mnt/资料'],
  ['XDG_DOCUMENTS_DIR="$HOME/"', ''],
  ['XDG_DOCUMENTS_DIR="documents"', 'Documents'],
  ['XDG_DOCUMENTS_DIR=""', 'Documents'],
  ['', 'Documents'],
])('a Linux desktop that says %j keeps documents in %s', (names, documents) => {
  const folder = createTemporaryFolder()
  writeFileSync(join(folder, 'user-dirs.dirs'), names)
  vi.stubGlobal('process', { ...process, platform: 'linux', env: { XDG_CONFIG_HOME: folder } })
  // An absolute folder such as /mnt/资料 replaces the home folder in resolve, so one expression
  // serves all rows.
  expect(createNodeRuntimeContext().documentsPath).toBe(resolve(homedir(), documents))
})

test('data that was moved to another disk is found by its real path', () => {
  const folder = createTemporaryFolder()
  symlinkSync(folder, join(folder, 'link'), 'junction')
  // Neither new nor the folder below it exists yet. The lookup climbs to link, resolves that to
  // the folder and appends the missing names again.
  const { userDataPath } = createNodeRuntimeContext({ appDataPath: join(folder, 'link/new') })
  expect(userDataPath).toBe(join(folder, 'new/zelk-app-dev'))
})

test('the context of the process is a copy of what was set', () => {
  const context = createNodeRuntimeContext({ appDataPath: 'mine' })
  setRuntimeContext(context)
  context.appDataPath = 'changed'
  expect(getRuntimeContext().appDataPath).toBe('mine')
})

test('what a command asks of the desktop is handed over once', () => {
  requestEmbeddedCliKeepAlive()
  expect(consumeEmbeddedCliState()).toEqual({ keepAliveUntilWindowClose: true, relaunchRequested: false })
  // The first call put a fresh state in place, so the request can't be carried out twice.
  expect(consumeEmbeddedCliState()).toEqual({ keepAliveUntilWindowClose: false, relaunchRequested: false })
})

test('desktop actions are recorded where a file is named, and never fail', () => {
  const folder = createTemporaryFolder()
  const file = join(folder, 'new', 'events.jsonl')
  // The spaces around the name have to be trimmed, and the folder new has to be created on the
  // way.
  vi.stubEnv('ZELKACC_E2E_EVENTS_FILE', ` ${file} `)
  appendCliE2eEvent('print.open-preview.requested', { jobId: 'a' })
  appendCliE2eEvent('x')
  // The events file now lies below a regular file, so making its folder fails. The call must
  // swallow that, and 'lost' must not turn up among the lines read next.
  vi.stubEnv('ZELKACC_E2E_EVENTS_FILE', join(file, 'below-a-file'))
  appendCliE2eEvent('lost')
  const lines = readFileSync(file, 'utf8').trimEnd().split('\n')
  expect(lines.map((line) => JSON.parse(line))).toEqual([
    {
      ts: expect.stringMatching(/^\d{4}-\d\d-\d\dT[\d:]{8}\.\d{3}Z$/),
      source: 'cli-e2e',
      action: 'print.open-preview.requested',
      payload: { jobId: 'a' },
    },
    expect.objectContaining({ action: 'x', payload: null }),
  ])
})

test.each([
  ['ZELKACC_E2E_DRY_RUN_DESKTOP_ACTIONS', shouldDryRunCliE2eDesktopActions],
  ['ZELKACC_E2E_SUPPRESS_RELAUNCH', shouldSuppressCliE2eRelaunch],
])('%s holds desktop actions back when it is 1, and by nothing else', (variable, isHeldBack) => {
  // Holds only if the environment that runs the tests leaves the variable unset or at something
  // other than 1.
  expect(isHeldBack()).toBe(false)
  vi.stubEnv(variable, 'true')
  expect(isHeldBack()).toBe(false)
  vi.stubEnv(variable, '1')
  expect(isHeldBack()).toBe(true)
})
