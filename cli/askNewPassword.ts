import { createInterface } from 'node:readline'
import { Writable } from 'node:stream'

/** Where the user types, and where the questions appear. Standard output stays clean for results. */
const TERMINAL = {
  input: process.stdin as NodeJS.ReadableStream,
  output: process.stderr as NodeJS.WritableStream,
}

/** Asks twice, without showing what is typed; null when the user gives up. */
export async function askNewPassword(
  introduction: string,
  { input, output } = TERMINAL,
): Promise<string | null> {
  // Typed text is echoed to the reader's own output, which leads nowhere.
  const nowhere = new Writable({ write: (_chunk, _encoding, done) => done() })
  const reader = createInterface({ input, output: nowhere, terminal: true, historySize: 0 })
  const lines = reader[Symbol.asyncIterator]()
  const ask = async (question: string) => {
    output.write(question)
    const line = await lines.next()
    output.write('\n')
    return line.done ? null : line.value
  }
  try {
    output.write(`${introduction}\n`)
    for (;;) {
      const password = await ask('新密码: ')
      const repeated = password && (await ask('再次输入: '))
      if (password === null || repeated === null) return null
      if (password && password === repeated) return password
      output.write(password ? '两次输入的密码不一致，请重新输入。\n' : '密码不能为空，请重新输入。\n')
    }
  } finally {
    reader.close()
  }
}
