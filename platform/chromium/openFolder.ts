import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { stat } from 'node:fs/promises'

/** Some openers live as long as the file manager's window: one that is still running by then has opened it. */
const EXIT_WAIT_MS = 2000

/** Opens a folder in the system's file manager; answers an error text, empty on success. */
export async function openFolder(path: string): Promise<string> {
  try {
    if (!(await stat(path)).isDirectory()) return `不是文件夹：${path}`
    await runOpener(path)
    return ''
  } catch (error) {
    return `无法打开文件夹 ${path}：${(error as Error).message}`
  }
}

async function runOpener(path: string): Promise<void> {
  const opener = { win32: 'explorer.exe', darwin: 'open' }[process.platform as string] ?? 'xdg-open'
  const child = spawn(opener, [path], { detached: true, stdio: 'ignore' })
  await once(child, 'spawn')
  // Explorer ends with 1 also when it has opened the folder.
  if (process.platform !== 'win32') {
    const stillRunning = () => [0]
    const [code, signal] = await once(child, 'exit', { signal: AbortSignal.timeout(EXIT_WAIT_MS) }).catch(
      stillRunning,
    )
    if (code !== 0) throw new Error(`${opener} 执行失败（${signal ? `信号 ${signal}` : `退出码 ${code}`}）`)
  }
  child.unref()
}
