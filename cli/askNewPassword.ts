import {
  createLineReader,
  InputEnded,
  LineDropped,
  type ShellInput,
  type ShellOutput,
} from './shell/lineReader.ts'

/** Where the user types, and where the questions appear. Standard output stays clean for results. */
const TERMINAL = { input: process.stdin as ShellInput, output: process.stderr as ShellOutput }

/** Asks twice, without showing what is typed; null when the user gives up. */
export async function askNewPassword(
  introduction: string,
  { input, output } = TERMINAL,
): Promise<string | null> {
  const reader = createLineReader(input, output, () => {})
  try {
    output.write(`${introduction}\n`)
    for (;;) {
      const password = await reader.askHidden('新密码: ')
      if (password && password === (await reader.askHidden('再次输入: '))) return password
      output.write(password ? '两次输入的密码不一致，请重新输入。\n' : '密码不能为空，请重新输入。\n')
    }
  } catch (error) {
    if (error instanceof InputEnded || error instanceof LineDropped) return null
    throw error
  } finally {
    reader.close()
  }
}
