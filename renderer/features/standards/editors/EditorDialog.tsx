/*
 * Draws the frame that template editors share: a toolbar of commands, the fields passed as
 * children, and a footer with the message. It holds no template data; its buttons call back to the
 * owner, which runs the action and passes busyAction and message back in. One helper turns that
 * state, the admin right and readiness into the look of the command buttons.
 */
import { Download, FileUp, Plus, Save } from 'lucide-react'
import type { ReactNode, RefObject } from 'react'
import { Button, DialogPanel, type Message, MessageLine, Root, Toolbar, useLate } from '../../../ui/index.ts'
import type { EditorAction } from './useEditor.ts'

export interface EditorDialogProps {
  open: boolean
  title: string
  note: string
  /** The stored template stands here, and no other is on its way: only then may it be changed. */
  isReady: boolean
  isAdmin: boolean
  busyAction: EditorAction | null
  message: Message | null
  saveText: string
  /**
   * Affects the clear button alone.
   */
  canClear: boolean
  onOpenChange: (isOpen: boolean) => void
  onDownload: () => void
  onImport: () => void
  onAddRow: () => void
  onSave: () => void
  onClear: () => void
  /** Only a template that is stored can be deleted. */
  onDelete?: () => void
  initialFocus?: RefObject<HTMLElement | null>
  children: ReactNode
}

/**
 * Takes the footer while the template isn't ready, but gives way to a message from the owner.
 */
const NOT_READY: Message = {
  tone: 'waiting',
  text: '模板尚未加载，暂不能修改；如长时间未加载，请关闭后点击“刷新模板”',
}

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
  const isBusy = useLate(busyAction !== null)
  const isWaiting = useLate(!isReady)

  // While 'save' runs, its button is busy but not disabled by that, and the other commands are
  // disabled once isBusy holds. Adding a row passes no action, so that button is never busy
  // itself, yet it is locked along with the rest. Non-admins get no command, not even the
  // download.
  const control = (action?: EditorAction, isPossible = true) => ({
    busy: action !== undefined && action === busyAction,
    disabled: !isPossible || !isAdmin || !isReady || (isBusy && action !== busyAction),
  })
  // One element used twice, in the toolbar and in the footer. It asks for neither admin right nor
  // readiness, so a dialog that fails to load can still be left.
  const close = (
    <Button disabled={isBusy} onClick={() => onOpenChange(false)}>
      关闭
    </Button>
  )

  // A click outside must not close the dialog, since typed rows could be lost by a slip. The
  // delete button is drawn only for an owner that passes onDelete.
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
          <Button {...control('download')} icon={Download} busyText="生成中..." onClick={onDownload}>
            模板下载
          </Button>
          <Button {...control('import')} icon={FileUp} busyText="导入中..." onClick={onImport}>
            批量导入
          </Button>
          <Button {...control()} icon={Plus} onClick={onAddRow}>
            新增科目
          </Button>
          <Button {...control('save')} kind="primary" icon={Save} busyText="保存中..." onClick={onSave}>
            {saveText}
          </Button>
          <Button {...control('clear', canClear)} kind="dangerPlain" busyText="清空中..." onClick={onClear}>
            清空模板
          </Button>
          {onDelete && (
            <Button {...control('delete')} kind="dangerPlain" busyText="删除中..." onClick={onDelete}>
              删除模板
            </Button>
          )}
          {close}
        </Toolbar>
        {children}
      </DialogPanel>
    </Root>
  )
}
