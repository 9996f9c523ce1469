/*
 * Answers the shell's `help` in two forms built from the same catalog entries: a text to read and
 * a structured result. Both list either the featured commands or all of them. With an output path
 * the structured form goes into a file, and the caller gets a short note about that file instead.
 * The entry lists are made once, when the module loads, and shared by all calls.
 */
import { type CommandHelpEntry, listCommandHelpEntries } from '../../main/commands/catalog/catalog.ts'
import { createSuccessResult } from '../../main/commands/framework/result.ts'
import type { CommandResult } from '../../main/commands/framework/types.ts'
import type { RuntimeContext } from '../../main/runtime/runtimeContext.ts'
import { parseHelpOutputPath, writeHelpFile } from '../helpFile.ts'
import { listShellBuiltInCommands } from './shellBuiltins.ts'

/**
 * Each key must equal an entry's `command` exactly; one that matches no entry drops out without an
 * error.
 */
const featuredCommandKeys = new Set([
  'auth login',
  'ledger list',
  'ledger periods',
  'voucher list',
  'period status',
  'report list',
  'book subject-balances',
])

const ALL_ENTRIES = listCommandHelpEntries()
/**
 * Filtering keeps the catalog's order, so the order of the keys above has no effect on the help.
 */
const FEATURED_ENTRIES = ALL_ENTRIES.filter(({ command }) => featuredCommandKeys.has(command))

const NOTES = [
  '  1. 无参数且终端为 TTY 时进入交互态。',
  '  2. 也可以直接输入英文原始命令，例如：ledger list',
  '  3. 输入 help all 或 帮助 all 可查看完整命令大全。',
  '  4. 账套和期间上下文只在当前交互会话内有效。',
  '  5. 含中文的 payload 文件推荐使用 PowerShell ConvertTo-Json | Out-File -Encoding UTF8；Windows/ssh 下不要直接 echo 中文 JSON。',
  '  6. 如需读取旧式 GBK 文件，可使用 --encoding gbk；默认 --encoding auto 会先按 UTF-8 读取并尝试自动恢复。',
]

export async function answerShellHelp(
  runtime: RuntimeContext,
  args: readonly string[],
): Promise<{ text: string; result: CommandResult }> {
  const outputPath = parseHelpOutputPath(args)
  // A word right after `--output` is the file's name: `help --output all` writes the short help to
  // a file called `all`, while `help all --output x` writes the full one.
  const showAll = args.some((word, at) => (word === 'all' || word === '全部') && args[at - 1] !== '--output')
  const result = buildInteractiveHelpResult(showAll)
  if (outputPath === undefined) return { text: buildInteractiveHelpText(showAll), result }
  const { filePath, bytes } = await writeHelpFile(runtime, outputPath, result, 'json')
  return { text: `完整帮助已导出：${filePath}`, result: createSuccessResult({ filePath, showAll, bytes }) }
}

function buildInteractiveHelpText(showAll: boolean): string {
  return [
    'ZelkAcc 交互式 CLI',
    '',
    '内建命令：',
    ...listShellBuiltInCommands().map(
      ({ name, aliases, description }) => `  ${[name, ...aliases].join(' / ')}  - ${description}`,
    ),
    '',
    showAll ? '完整命令大全：' : '高频中文命令：',
    ...(showAll ? ALL_ENTRIES : FEATURED_ENTRIES).map(formatInteractiveCommandEntry),
    '',
    '说明：',
    ...NOTES,
  ].join('\n')
}

function formatInteractiveCommandEntry(entry: CommandHelpEntry): string {
  const { desktopAssisted, headlessAlternatives } = entry
  const marks = [entry.requiresSession ? '需登录' : '免登录', desktopAssisted ? '桌面辅助' : '批处理安全']
  // Alternatives are named just for commands that need the desktop; for others they are left out
  // even if the entry has some.
  if (desktopAssisted && headlessAlternatives.length > 0)
    marks.push(`纯 CLI 替代: ${headlessAlternatives.join(' 或 ')}`)
  return `  ${entry.aliasZh}  ->  ${entry.command}  - ${entry.description}（${marks.join(' / ')}）`
}

/**
 * `rawCommands` names every command even in the short form. `allCommands` and `domains` are there
 * only with `showAll`, because spreading `false` adds no keys.
 */
function buildInteractiveHelpResult(showAll: boolean): CommandResult {
  return createSuccessResult({
    entrypoints: ['zelkacc', 'zelk-accounting'],
    builtinCommands: listShellBuiltInCommands(),
    commandAliases: (showAll ? ALL_ENTRIES : FEATURED_ENTRIES).map(({ aliasZh, command, description }) => ({
      alias: aliasZh,
      command,
      description,
    })),
    rawCommands: ALL_ENTRIES.map(({ command }) => command),
    ...(showAll && {
      allCommands: ALL_ENTRIES,
      domains: [...new Set(ALL_ENTRIES.map(({ domain }) => domain))],
    }),
  })
}
