/*
 * Holds the state of the log folder and offers four button actions on it: change, restore, export
 * and open. The state is read through `useLatestAnswer`; after that, changing and restoring
 * replace it with the status in their own replies, so no second read is needed. Exporting and
 * opening leave it alone. All four go through `useAction`, which reports the outcome through
 * `tell`.
 */
import { useState } from 'react'
import type { DiagnosticsLogStatus } from '../../../shared/contracts/requests/settings.ts'
import { bridge } from '../../state/requests/bridge.ts'
import { succeeded } from '../../state/requests/replies.ts'
import { useLatestAnswer } from '../../state/requests/useLatestAnswer.ts'
import { useSingleAction } from '../../state/requests/useSingleAction.ts'
import { type ActionTexts, failureMessage, good, type Tell, tellOutcome } from '../../ui/index.ts'

/** Where the logs go, and the four things to do about it. */
export function useLogFolder(tell: Tell) {
  // Null until the first answer arrives, and still null when that read fails, so users of `status`
  // must handle it.
  const [status, setStatus] = useState<DiagnosticsLogStatus | null>(null)
  useLatestAnswer({
    ask: () => bridge.api.settings.errorLogStatus(),
    onAnswer: setStatus,
    onFailure: (error) => tell(failureMessage(error, '加载错误日志状态失败')),
  })

  const change = useAction(
    tell,
    { withoutDesktop: '浏览器预览模式不支持更改日志保存路径', failed: '更改日志保存路径失败' },
    async () => {
      setStatus((await succeeded(bridge.api.settings.chooseDiagnosticsLogDirectory())).status)
      return '日志保存路径已更新'
    },
  )
  const restore = useAction(
    tell,
    { withoutDesktop: '浏览器预览模式不支持恢复默认日志路径', failed: '恢复默认日志保存路径失败' },
    async () => {
      setStatus((await succeeded(bridge.api.settings.restoreDiagnosticsLogDirectory())).status)
      return '已恢复默认日志保存路径'
    },
  )
  const exportFiles = useAction(
    tell,
    { withoutDesktop: '浏览器预览模式不支持导出日志文件', failed: '导出日志文件失败' },
    async () => {
      // The folder is taken from the reply, since the success text has to name it.
      const { exportDirectory } = await succeeded(bridge.api.settings.exportDiagnosticsLogs())
      return `日志文件已导出到：${exportDirectory}`
    },
  )
  const open = useAction(
    tell,
    { withoutDesktop: '浏览器预览模式不支持打开错误日志目录', failed: '打开错误日志目录失败' },
    async () => {
      await succeeded(bridge.api.settings.openErrorLogDirectory())
      return '错误日志目录已打开'
    },
  )
  return { status, change, restore, exportFiles, open }
}

/** Answers the properties of the action's button. `action` answers the words of its success. */
function useAction(tell: Tell, texts: ActionTexts, action: () => Promise<string>) {
  // Every button takes `busy` from a call of its own, so one action name is enough here.
  const { running, run } = useSingleAction<'run'>()
  return {
    busy: running !== null,
    // A throw from `action` skips `good` and reaches `tellOutcome`, which has the texts for
    // failure.
    onClick: () => run('run', () => tellOutcome(tell, texts, async () => good(await action()))),
  }
}
