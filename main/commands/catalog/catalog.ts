/*
 * Hands out the command table in a form its users can rely on: copied, with one alias per command.
 * Lists pass through getNormalizedCommandMetadata, which also checks the aliases against each
 * other, while a single lookup copies its one entry without that check. The help entries are built
 * from the checked list.
 */
import { COMMANDS, type CommandMetadata } from './catalogEntries.ts'

export interface CommandHelpEntry {
  domain: string
  action: string
  command: string
  aliasZh: string
  description: string
  requiresSession: boolean
  desktopAssisted: boolean
  headlessAlternatives: string[]
}

/** All commands. Fails when one has no alias, or two have the same: a typed alias must name one command. */
export function getCommandMetadata(): CommandMetadata[] {
  return getNormalizedCommandMetadata(COMMANDS)
}

/**
 * Both parts must match exactly; an alias finds nothing here, and an unknown command gives
 * undefined.
 */
export function findCommandMetadata(domain: string, action: string): CommandMetadata | undefined {
  const entry = COMMANDS.find((candidate) => candidate.domain === domain && candidate.action === action)
  return entry && normalizeCommandMetadata(entry)
}

export function listCommandHelpEntries(): CommandHelpEntry[] {
  return getCommandMetadata().map((entry) => ({
    domain: entry.domain,
    action: entry.action,
    command: keyOf(entry),
    aliasZh: entry.aliases[0]!,
    description: entry.description,
    requiresSession: entry.requiresSession,
    desktopAssisted: entry.desktopAssisted,
    headlessAlternatives: entry.headlessAlternatives ?? [],
  }))
}

export function getNormalizedCommandMetadata(entries: readonly CommandMetadata[]): CommandMetadata[] {
  const normalized = entries.map(normalizeCommandMetadata)
  const keysByAlias = new Map<string, string>()
  for (const entry of normalized) {
    // Trimmed for the comparison alone: ' 登录 ' and '登录' collide, but the returned entry keeps its
    // spaces.
    const alias = entry.aliases[0]!.trim()
    const key = keyOf(entry)
    // Reached when the aliases and the description are all blank, since the description has
    // already stepped in for a missing alias.
    if (!alias) throw new Error(`命令缺少中文别名：${key}`)
    const holder = keysByAlias.get(alias)
    // The same domain and action listed twice passes, as its alias still names one command.
    if (holder && holder !== key) throw new Error(`检测到重复中文命令别名：${alias}（${holder} / ${key}）`)
    keysByAlias.set(alias, key)
  }
  return normalized
}

/** A copy that its receiver may change. A command without an alias answers to its description. */
function normalizeCommandMetadata(entry: CommandMetadata): CommandMetadata {
  const { headlessAlternatives } = entry
  return {
    ...entry,
    aliases: [entry.aliases.find((text) => text.trim()) ?? entry.description.trim()],
    ...(headlessAlternatives && { headlessAlternatives: [...headlessAlternatives] }),
    uiMethods: [...entry.uiMethods],
    uiAssistedMethods: [...entry.uiAssistedMethods],
    promptHints: [...entry.promptHints],
  }
}

function keyOf({ domain, action }: CommandMetadata): string {
  return `${domain} ${action}`
}
