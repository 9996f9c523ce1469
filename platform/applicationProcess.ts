import { type ChildProcess, type SpawnOptions, spawn } from 'node:child_process'

/**
 * Starts the application once more: the runtime that it ships with, the same entry, these words. No shell reads them, so
 * they arrive as they are.
 */
export function startApplication(args: readonly string[], options: SpawnOptions): ChildProcess {
  return spawn(process.execPath, [...process.execArgv, process.argv[1]!, ...args], {
    ...options,
    shell: false,
  })
}
