import type { Platform } from '../../platform/platform.ts'

type PlatformSource = () => Platform | Promise<Platform>

let source: PlatformSource | undefined

/** Start-up says where commands get their windows from, secured already; a test hands in fakes. */
export function providePlatform(newSource: PlatformSource | undefined): void {
  source = newSource
}

/** The one way from a command to windows and the file manager. A command line run from its sources has none. */
export async function findPlatform(): Promise<Platform | undefined> {
  return source?.()
}
