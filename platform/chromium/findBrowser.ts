/*
 * Finds the browser executable by trying candidate paths in order and taking the first that is an
 * executable file. A path from the environment replaces the whole list; otherwise the platform
 * decides which folders and program names are combined.
 */
import { accessSync, constants, statSync } from 'node:fs'
import { homedir } from 'node:os'
import { posix, win32 } from 'node:path'

type Environment = Readonly<Record<string, string | undefined>>

/** The browser that opens the windows: the one that `ZELKACC_BROWSER` names, else the first that is installed. */
export function findBrowser(env: Environment = process.env): string | undefined {
  // A value of nothing but spaces trims to an empty text and counts as not set.
  const chosen = env.ZELKACC_BROWSER?.trim()
  return (chosen ? [chosen] : listBrowserPaths(process.platform, env, homedir())).find(isExecutable)
}

/** Where browsers of the Chromium family lie on each system, the best first. */
export function listBrowserPaths(platform: NodeJS.Platform, env: Environment, home: string): string[] {
  if (platform === 'win32') {
    const programs = [env['ProgramFiles(x86)'], env.ProgramFiles, env.LOCALAPPDATA].filter(Boolean)
    // The program is the outer loop: Edge in any of the folders comes before Chrome in the first.
    return WINDOWS_PROGRAMS.flatMap((program) => programs.map((folder) => win32.join(folder!, program)))
  }
  if (platform === 'darwin')
    return MAC_APPLICATIONS.flatMap((name) =>
      ['/Applications', `${home}/Applications`].map(
        (folder) => `${folder}/${name}.app/Contents/MacOS/${name}`,
      ),
    )
  // A Set keeps the order of insertion, so folders from PATH come first and a repeated /usr/bin is
  // tried once.
  const folders = new Set([...(env.PATH ?? '').split(':').filter(Boolean), '/usr/bin', '/usr/local/bin'])
  return LINUX_COMMANDS.flatMap((name) => [...folders].map((folder) => posix.join(folder, name)))
}

const WINDOWS_PROGRAMS = [
  'Microsoft\\Edge\\Application\\msedge.exe',
  'Google\\Chrome\\Application\\chrome.exe',
  'Chromium\\Application\\chrome.exe',
]
const MAC_APPLICATIONS = ['Google Chrome', 'Microsoft Edge', 'Chromium']
const LINUX_COMMANDS = [
  'chromium',
  'google-chrome-stable',
  'google-chrome',
  'microsoft-edge-stable',
  'microsoft-edge',
  'chromium-browser',
]

function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    // Folders can pass the access check too, so the path must also be a regular file.
    return statSync(path).isFile()
  } catch {
    // A missing path makes the check throw; the search then goes on to the next candidate.
    return false
  }
}
