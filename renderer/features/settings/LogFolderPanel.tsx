/*
 * Shows where the logs are written and lets the user move, restore, export or open that folder.
 * State and actions come from useLogFolder, which is given the page's `tell`, and an action is
 * spread straight onto its button with a few props set over it. Changing and restoring both count
 * as moving the folder, and meanwhile export and open are disabled.
 */
import { Download, FolderOpen, FolderPen, RotateCcw } from 'lucide-react'
import { useRef } from 'react'
import { Button, Panel, type Tell, Toolbar, useFocusReturn } from '../../ui/index.ts'
import { Caption, InfoCard } from './SettingsPage.tsx'
import { useLogFolder } from './useLogFolder.ts'

export function LogFolderPanel({ tell }: { tell: Tell }) {
  // status can be undefined at first. Restoring is then disabled, since the mode isn't known to be
  // custom, and the cards show that they are loading.
  const { status, change, restore, exportFiles, open } = useLogFolder(tell)
  // Restoring the default switches its own button off: the neighbour takes the focus.
  const changeButton = useRef<HTMLButtonElement>(null)
  useFocusReturn(restore.busy, () => changeButton.current)
  // The change button is busy during a restore too, but shows its busy text only for its own
  // action. Its `busy` must stay after the spread, or the action's own value would win.
  const isMoving = change.busy || restore.busy
  return (
    <Panel className="flex flex-col gap-3">
      <Caption
        title="错误日志"
        help="系统会自动记录主进程未捕获异常、Promise 未处理拒绝、渲染进程脚本错误和进程异常退出，便于后续排查突然出现的 BUG。"
      />
      <Toolbar>
        <Button
          {...change}
          ref={changeButton}
          icon={FolderPen}
          busy={isMoving}
          busyText={change.busy ? '更改中...' : undefined}
        >
          更改保存路径
        </Button>
        <Button {...restore} icon={RotateCcw} busyText="恢复中..." disabled={status?.mode !== 'custom'}>
          恢复默认路径
        </Button>
        <Button {...exportFiles} icon={Download} busyText="导出中..." disabled={isMoving}>
          导出日志文件
        </Button>
        <Button {...open} icon={FolderOpen} busyText="打开中..." disabled={isMoving}>
          打开日志目录
        </Button>
      </Toolbar>
      <div className="grid grid-cols-3 gap-3">
        <PathCard
          title="日志目录"
          path={status?.logDirectory}
          note={status?.mode === 'custom' ? '当前使用自定义日志目录' : '当前使用默认日志目录'}
        />
        <PathCard
          title="今日日志"
          path={status?.runtimeLogPath}
          note={status?.runtimeLogExists ? '今日已生成运行日志' : '今日尚未生成运行日志'}
        />
        <PathCard
          title="今日错误日志"
          path={status?.errorLogPath}
          note={status?.errorLogExists ? '今日已记录错误日志' : '今日尚未记录错误日志'}
        />
      </div>
    </Panel>
  )
}

/**
 * A missing path is the sign that the status isn't there yet. The note is held back then, because
 * without a status it would already claim the default folder or a day without logs.
 */
function PathCard({ title, path, note }: { title: string; path: string | undefined; note: string }) {
  return (
    <InfoCard title={title}>
      <p className="flex-1 font-mono break-all text-ink">{path ?? '加载中...'}</p>
      <p>{path ? note : '正在读取状态'}</p>
    </InfoCard>
  )
}
