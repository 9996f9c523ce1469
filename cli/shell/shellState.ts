/*
 * Defines the shell's memory, how it is shown, and how a command's result changes it. Updates
 * return a state and leave the old one untouched, so the caller has to store what it gets back.
 */
import { findCommandMetadata } from '../../main/commands/catalog/catalog.ts'
import type { CommandResult } from '../../main/commands/framework/types.ts'
import { isRecord } from '../../shared/isRecord.ts'
import type { CliOutputMode } from '../parse.ts'

/** What the shell remembers from line to line. It holds no token, and is never stored. */
export interface InteractiveShellState {
  outputMode: CliOutputMode
  accountName?: string
  ledgerId?: number
  ledgerName?: string
  period?: string
}

export function createInitialInteractiveShellState(): InteractiveShellState {
  return { outputMode: 'pretty' }
}

export function formatInteractivePrompt(): string {
  return 'zelkacc>'
}

export function formatInteractiveStatusBar({
  accountName,
  ledgerName,
  period,
}: InteractiveShellState): string {
  // A name of nothing but blanks counts as missing here, whereas the summary below replaces only
  // null or undefined.
  return [
    `账号：${accountName?.trim() || '未登录'}`,
    `账套：${ledgerName?.trim() || '未选择'}`,
    `会计期间：${period?.trim() || '未选择'}`,
  ].join(' | ')
}

export function formatStateSummary(state: InteractiveShellState): string {
  // A ledger known by id alone is shown by its number: id 3 without a name gives `ledger=#3`.
  return [
    `outputMode=${state.outputMode}`,
    `account=${state.accountName ?? '未登录'}`,
    `ledger=${state.ledgerName ?? (state.ledgerId === undefined ? '未选择' : `#${state.ledgerId}`)}`,
    `period=${state.period ?? '未选择'}`,
  ].join(', ')
}

/** Another user has other ledgers: signing in or out drops the ledger and the period. */
export function applyInteractiveCommandResultState(
  state: InteractiveShellState,
  { domain, action }: { domain: string; action: string },
  result: CommandResult,
): InteractiveShellState {
  if (result.status !== 'success') return state
  const { outputMode } = state
  const accountName = extractCommandAccountName(result)
  const effect = findCommandMetadata(domain, action)?.sessionEffect
  // The output mode is a choice about display, not about the account, so it alone survives.
  if (effect === 'logout') return { outputMode }
  if (effect === 'login') return { outputMode, accountName }
  const isWhoami = domain === 'auth' && action === 'whoami'
  // `whoami` confirms the account that is signed in, so ledger and period stay.
  return isWhoami && accountName !== undefined ? { ...state, accountName } : state
}

function extractCommandAccountName({ data }: CommandResult): string | undefined {
  // `user` is looked at before `actor`; an entry without a text as its `username` is passed over.
  const people = isRecord(data) ? [data.user, data.actor] : []
  return people.map((person) => isRecord(person) && person.username).find((name) => typeof name === 'string')
}
