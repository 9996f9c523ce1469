import { getCommandMetadata } from '../main/commands/catalog/catalog.ts'

/** Lets a command's Chinese alias stand for its domain and action. Only the first word is looked at. */
export function normalizeCliCommandTokens(tokens: readonly string[]): readonly string[] {
  const [first, ...others] = tokens
  const command = first && getCommandMetadata().find(({ aliases }) => aliases[0] === first)
  return command ? [command.domain, command.action, ...others] : tokens
}
