import { type ChildProcess, type SpawnOptions, spawn } from 'node:child_process'

export interface ApplicationStart extends SpawnOptions {
  /** The script to run, for who is not the desktop application itself. */
  entry?: string
}

/**
 * Starts the application once more: the runtime that it ships with, the same entry, these words. No shell reads them, so
 * they arrive as they are.
 */
export function startApplication(
  args: readonly string[],
  { entry = process.argv[1]!, ...options }: ApplicationStart,
): ChildProcess {
  return spawn(process.execPath, [...process.execArgv, entry, ...args], { ...options, shell: false })
}
