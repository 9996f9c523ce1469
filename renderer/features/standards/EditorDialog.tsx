/*
 * Gives the template editors a shared frame: a toolbar of commands, the caller's fields, and a
 * footer with the message and a second close button. It holds no template data; each button calls
 * back to the owner, which answers through `busyAction`, `message` and `isReady`. One helper
 * builds the command buttons, so the rules for disabling them are the same throughout.
 */
import { Download, FileUp, type LucideIcon, Plus, Save } from 'lucide-react'
import type { ReactNode, RefObject } from 'react'
import {
  Button,
  type ButtonKind,
  DialogPanel,
  type Message,
  MessageLine,
  Root,
  Toolbar,
  useLate,
} from '../../ui/index.ts'

/**
 * Adding a row is not among these: it changes only the draft and is never shown as running.
 */
export type EditorAction = 'download' | 'import' | 'save' | 'clear' | 'delete'

export interface EditorDialogProps {
  open: boolean
  title: string
  note: string
  /** The stored template stands here, and no other is on its way: only then may it be changed. */
  isReady: boolean
  isAdmin: boolean
  /**
   * Null when idle. Being a single value, it lets one command at most show as running.
   */
  busyAction: EditorAction | null
  message: Message | null
  saveText: string
  canClear: boolean
  onOpenChange: (isOpen: boolean) => void
  onDownload: () => void
  onImport: () => void
  onAddRow: () => void
  onSave: () => void
  onClear: () => void
  /** Only of something stored. */
  onDelete?: () => void
  initialFocus?: RefObject<HTMLElement | null>
  children: ReactNode
}

/**
 * What differs between the buttons. `disabled` adds to the common rules and cannot lift them.
 */
interface Command {
  text: string
  icon?: LucideIcon
  kind?: ButtonKind
  busyText?: string
  disabled?: boolean
  onPress?: () => void
}

/**
 * Shown only when the owner has no message of its own and the wait has lasted a while.
 */
const NOT_READY: Message = { tone: 'waiting', text: '模板尚未加载，请关闭后点击“刷新模板”' }

/** What both template editors have in common: the commands, and below the fields how the last one ended. */
export function EditorDialog({
  open,
  title,
  note,
  isReady,
  isAdmin,
  busyAction,
  message,
  saveText,
  canClear,
  onOpenChange,
  onDownload,
  onImport,
  onAddRow,
  onSave,
  onClear,
  onDelete,
  initialFocus,
  children,
}: EditorDialogProps) {
  // The late values keep short work from flashing through the buttons and the footer. `isReady`
  // itself is still checked at once below.
  const isBusy = useLate(busyAction !== null)
  const isWaiting = useLate(!isReady)

  // Example: while 'save' runs, its button is busy and the others are disabled as soon as `isBusy`
  // follows. Someone who is no administrator finds every command disabled.
  const command = (action: EditorAction | null, { text, disabled, onPress, ...look }: Command) => {
    // The null check matters when idle: `busyAction` is null then, and the add button, whose
    // action is null too, would otherwise count as running.
    const isRunning = action !== null && action === busyAction
    return (
      <Button
        {...look}
        disabled={!isAdmin || !isReady || disabled || (isBusy && !isRunning)}
        busy={isRunning}
        onClick={onPress}
      >
        {text}
      </Button>
    )
  }
  // Used in both toolbar and footer. It depends on neither role nor readiness, so a reader can
  // leave a template that never loaded.
  const close = (
    <Button disabled={isBusy} onClick={() => onOpenChange(false)}>
      关闭
    </Button>
  )

  // A click outside does not close the dialog, so a stray one cannot take the draft away.
  return (
    <Root open={open} onOpenChange={onOpenChange} disablePointerDismissal>
      <DialogPanel
        size="full"
        title={title}
        description={note}
        initialFocus={initialFocus}
        footer={
          <>
            <MessageLine
              message={message ?? (isWaiting ? NOT_READY : null)}
              className="mr-auto self-center"
            />
            {close}
          </>
        }
      >
        <Toolbar>
          {command('download', {
            text: '模板下载',
            icon: Download,
            busyText: '生成中...',
            onPress: onDownload,
          })}
          {command('import', { text: '批量导入', icon: FileUp, busyText: '导入中...', onPress: onImport })}
          {command(null, { text: '新增科目', icon: Plus, onPress: onAddRow })}
          {command('save', {
            text: saveText,
            icon: Save,
            kind: 'primary',
            busyText: '保存中...',
            onPress: onSave,
          })}
          {command('clear', {
            text: '清空模板',
            kind: 'dangerPlain',
            busyText: '清空中...',
            disabled: !canClear,
            onPress: onClear,
          })}
          {onDelete &&
            command('delete', {
              text: '删除模板',
              kind: 'dangerPlain',
              busyText: '删除中...',
              onPress: onDelete,
            })}
          {close}
        </Toolbar>
        {children}
      </DialogPanel>
    </Root>
  )
}
