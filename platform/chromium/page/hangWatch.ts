import type { Session } from '../browser/browserPipe.ts'

interface HangWatch {
  /** The page's browser as a whole. */
  root: Session
  isOver(): boolean
  /** The page is being printed or rendered: a long document keeps it busy for minutes. */
  isPrinting(): boolean
  /** Asks whether the page's script is to be stopped. */
  askToStop(): Promise<boolean>
}

const LOOK_EVERY_MS = 3000
const PATIENCE_MS = 7000
const WORK_MS = 4000

/**
 * A page whose script never ends can't even be closed: the browser waits for its answer. Stopping the script brings the
 * page back, with what was typed into it.
 */
export async function watchForHang(
  session: Session,
  { root, isOver, isPrinting, askToStop }: HangWatch,
): Promise<void> {
  while (!isOver()) {
    await within(LOOK_EVERY_MS)
    const answer = session.send('Runtime.evaluate', { expression: '0' }).then(
      () => true,
      () => true,
    )
    while (!(await Promise.race([answer, within(PATIENCE_MS)]))) {
      // A page that waits for the user, before a print dialog for one, stands still without working.
      const before = await readWorkSeconds(root)
      const answers = await Promise.race([answer, within(WORK_MS)])
      const isAtWork = (await readWorkSeconds(root)) - before > WORK_MS / 2000
      if (answers || !isAtWork || isPrinting() || !(await askToStop())) continue
      if (!(await Promise.race([answer, within(0)]))) await session.send('Runtime.terminateExecution')
    }
  }
}

function within(ms: number): Promise<false> {
  return new Promise((resolve) => void setTimeout(resolve, ms, false).unref())
}

/** The time that the processor has spent on the browser's pages. */
async function readWorkSeconds(root: Session): Promise<number> {
  const { processInfo } = await root.send('SystemInfo.getProcessInfo')
  const pages = processInfo.filter(({ type }) => type === 'renderer')
  return pages.reduce((sum, { cpuTime }) => sum + cpuTime, 0)
}
