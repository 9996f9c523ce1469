import { createInterface, type Interface } from 'node:readline/promises'
import { Writable } from 'node:stream'

/** Asks at the terminal, on standard error and without showing what is typed; null when the user gives up. */
export async function askNewPassword(introduction: string): Promise<string | null> {
  const nowhere = new Writable({ write: (_chunk, _encoding, done) => done() })
  const reader = createInterface({ input: process.stdin, output: nowhere, terminal: true })
  const givenUp = new Promise<null>((resolve) => reader.once('close', () => resolve(null)))
  try {
    console.error(introduction)
    return await Promise.race([askTwice(reader), givenUp])
  } finally {
    reader.close()
  }
}

async function askTwice(reader: Interface): Promise<string> {
  for (;;) {
    const password = await askHidden(reader, '新密码: ')
    if (!password) console.error('密码不能为空，请重新输入。')
    else if ((await askHidden(reader, '再次输入: ')) === password) return password
    else console.error('两次输入的密码不一致，请重新输入。')
  }
}

async function askHidden(reader: Interface, question: string): Promise<string> {
  process.stderr.write(question)
  const answer = await reader.question('')
  process.stderr.write('\n')
  return answer
}
