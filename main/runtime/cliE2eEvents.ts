import { appendFileSync, mkdirSync } from 'node:fs'
import { dirname } from 'node:path'

/**
 * Tells a program that drives the command line which desktop action was asked for, as a line in the file that
 * it named. Recording never changes the outcome of a command.
 */
export function appendCliE2eEvent(action: string, payload: Record<string, unknown> | null = null): void {
  const eventsFile = process.env.ZELKACC_E2E_EVENTS_FILE?.trim()
  if (!eventsFile) return
  try {
    mkdirSync(dirname(eventsFile), { recursive: true })
    const event = { ts: new Date().toISOString(), source: 'cli-e2e', action, payload }
    appendFileSync(eventsFile, `${JSON.stringify(event)}\n`)
  } catch {
    // The command goes on without its record.
  }
}

/** Desktop actions are to be recorded but not done. */
export function shouldDryRunCliE2eDesktopActions(): boolean {
  return process.env.ZELKACC_E2E_DRY_RUN_DESKTOP_ACTIONS === '1'
}

export function shouldSuppressCliE2eRelaunch(): boolean {
  return process.env.ZELKACC_E2E_SUPPRESS_RELAUNCH === '1'
}
