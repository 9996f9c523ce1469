/*
 * Measures which scripts the installed commands, the shell and the built desktop application load,
 * to keep their starts light. Node writes its coverage lists when a process ends, so the work
 * handed over has to last until then. The books are created before the recording begins; otherwise
 * their own commands would leave lists as well.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createAppData, signIn, startBuiltDesktop } from '../support/desktop.ts'
import { openInstalledCli } from '../support/installedCli.ts'
import { createTemporaryFolder } from '../support/temporaryFolder.ts'

test('a command loads no package, and not the dozens of small files that a build would leave', async () => {
  const appData = createBooks()
  const files = await listLoadedFiles('zelkacc', () =>
    openInstalledCli(appData).start(['auth', 'list-users']),
  )
  expect(listPackages(files)).toEqual([])
  // Guards against an empty or foreign list, with which the check for packages would pass for
  // nothing.
  expect(files).toContainEqual(expect.stringContaining('authCommands'))
  expect(files.length).toBeLessThan(20)
})

test('the shell loads neither a package nor the registry of commands', async () => {
  const appData = createBooks()
  const files = await listLoadedFiles('zelkacc', () => openInstalledCli(appData).start([], 'exit\n'))
  expect(listPackages(files)).toEqual([])
  // Searches the contents, since the name of a built file need not tell what was bundled into it.
  expect(files.filter((url) => readFileSync(new URL(url), 'utf8').includes('listUsersCommand'))).toEqual([])
})

test('up to the home page, no library for spreadsheets, PDF or pictures is loaded', async () => {
  const appData = createBooks()
  const files = await listLoadedFiles('start', async () => {
    const desktop = await startBuiltDesktop(appData)
    await signIn(desktop)
    await desktop.see('快捷入口')
    await desktop.closeWindow()
    await desktop.press('确认关闭')
    await desktop.ended
  })
  // These two repair names that were stored in a wrong encoding.
  expect(listPackages(files)).toEqual(['iconv-lite', 'safer-buffer'])
})

function createBooks(): string {
  const appData = createAppData()
  const cli = openInstalledCli(appData)
  cli.signIn()
  cli.run('ledger create', { name: '晨光商贸', standardType: 'enterprise', startPeriod: '2026-01' })
  return appData
}

/** The scripts that the process of this entry has run. Each process leaves their list behind as it ends. */
async function listLoadedFiles(entry: string, work: () => unknown): Promise<string[]> {
  const folder = createTemporaryFolder()
  vi.stubEnv('NODE_V8_COVERAGE', folder)
  onTestFinished(() => void vi.unstubAllEnvs())
  await work()
  const lists = readdirSync(folder)
    .map((name) => JSON.parse(readFileSync(join(folder, name), 'utf8')).result as { url: string }[])
    .map((scripts) => scripts.map(({ url }) => url).filter((url) => url.startsWith('file:')))
    .filter((urls) => urls.some((url) => url.endsWith(`/build/main/${entry}.js`)))
  expect(lists).toHaveLength(1)
  return lists[0]!
}

function listPackages(files: string[]): string[] {
  const names = files.flatMap((url) => url.match(/(?<=\/node_modules\/)(@[^/]+\/)?[^/]+/)?.[0] ?? [])
  return [...new Set(names)].sort()
}
