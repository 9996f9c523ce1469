export interface ShellBuiltInCommand {
  name: string
  aliases: string[]
  description: string
}

/** What the interactive shell answers itself, without running a command. */
const builtinCommands = [
  { name: 'help', aliases: ['帮助'], description: '查看交互式命令帮助' },
  { name: 'exit', aliases: ['quit', '退出'], description: '退出交互式 CLI' },
  { name: 'clear', aliases: ['cls', '清屏'], description: '清空当前终端内容' },
  { name: 'mode', aliases: ['模式'], description: '切换输出模式：mode pretty|json' },
  { name: 'context', aliases: ['上下文'], description: '查看当前交互上下文' },
  { name: 'context clear', aliases: ['清空上下文'], description: '清空当前账套和期间上下文' },
  { name: 'use ledger', aliases: ['选择账套'], description: '设置当前账套：use ledger <ledgerId>' },
  { name: 'use period', aliases: ['选择期间'], description: '设置当前期间：use period <YYYY-MM>' },
  { name: 'unset ledger', aliases: ['清除账套'], description: '清除当前账套并一并清除期间' },
  { name: 'unset period', aliases: ['清除期间'], description: '清除当前期间' },
] as const

export type BuiltinName = (typeof builtinCommands)[number]['name']

export function listShellBuiltInCommands(): ShellBuiltInCommand[] {
  return builtinCommands.map((command) => ({ ...command, aliases: [...command.aliases] }))
}

export interface BuiltinCall {
  name: BuiltinName
  /** The words behind those that name it. */
  args: string[]
}

/** The built-in that the first words name, in English or by an alias. */
export function findBuiltinCall([first, ...others]: readonly string[]): BuiltinCall | undefined {
  const aliased = builtinCommands.find(({ aliases }) => aliases.some((alias) => alias === first))
  const words = [...(aliased?.name.split(' ') ?? [first ?? '']), ...others]
  // From the end, for `context clear` stands behind `context`.
  const builtin = builtinCommands.findLast(({ name }) =>
    name.split(' ').every((word, at) => word === words[at]),
  )
  return builtin && { name: builtin.name, args: words.slice(builtin.name.split(' ').length) }
}
