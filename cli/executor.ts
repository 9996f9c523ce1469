import { findCommandMetadata } from '../main/commands/catalog/catalog.ts'
import type { CommandResult } from '../main/commands/framework/types.ts'
import { invalid } from '../main/runtime/commandError.ts'
import type { RuntimeContext } from '../main/runtime/runtimeContext.ts'
import type { CliCall, CliHandler } from './commandHandlers.ts'
import { REGISTRY } from './registry.ts'

export interface CliInvocation extends Omit<CliCall, 'runtime'> {
  domain: string
  action: string
}

/** Runs one command. Throws for an unknown command and for a missing session; the caller makes it a result. */
export async function executeCliCommand(
  runtime: RuntimeContext,
  { domain, action, token, ...call }: CliInvocation,
): Promise<CommandResult> {
  const handler = findHandler(domain, action)
  if (!handler) {
    const details = { availableCommands: listCommands() }
    throw invalid(`未知命令：${domain} ${action}`, details)
  }
  const needsSession = findCommandMetadata(domain, action)?.requiresSession !== false
  return handler({ ...call, runtime, token: needsSession ? token : undefined })
}

/** Every command as `<domain> <action>`. */
export function listCommands(): string[] {
  return Object.entries(REGISTRY).flatMap(([domain, actions]) =>
    Object.keys(actions).map((action) => `${domain} ${action}`),
  )
}

/** Only the registry's own entries count: `constructor` is no command. */
function findHandler(domain: string, action: string): CliHandler | undefined {
  const actions = Object.hasOwn(REGISTRY, domain) ? REGISTRY[domain]! : {}
  return Object.hasOwn(actions, action) ? actions[action] : undefined
}
