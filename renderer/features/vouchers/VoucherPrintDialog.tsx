/*
 * Asks for the paper layout before a print preview is opened. The dialog is fully controlled: the
 * choices, progress and message come in as props, and each change goes back through a callback, so
 * the caller keeps the state and does the printing. While submitting is set, the fields and both
 * closing buttons are disabled and the confirm button shows that it is busy.
 */
import { useRef } from 'react'
import {
  Button,
  DialogPanel,
  Field,
  type Message,
  MessageLine,
  Root,
  Select,
  TextInput,
} from '../../ui/index.ts'

export type VoucherPrintLayout = 'single' | 'double'

export interface VoucherPrintDialogProps {
  open: boolean
  /**
   * Appears only in the description; the dialog does not act on the number.
   */
  voucherCount: number
  layout: VoucherPrintLayout
  /** Between the two vouchers of a page, as typed. */
  doubleGapPx: string
  /** The preview is being prepared. */
  submitting: boolean
  /** Why there is no preview yet. */
  message?: Message | null
  /**
   * Shared by 关闭 and 取消, so the caller cannot tell which of the two was pressed.
   */
  onClose: () => void
  onConfirm: () => void
  onLayoutChange: (layout: VoucherPrintLayout) => void
  /**
   * Passes on the text as typed. The field's 0 to 500 are input hints; nothing here parses or
   * clamps the value, so that is left to the caller.
   */
  onGapChange: (gap: string) => void
}

/**
 * The const assertion keeps the values as the literals 'single' and 'double'; as plain strings
 * they would not fit VoucherPrintLayout.
 */
const LAYOUTS = [
  { value: 'single', label: '单张整页' },
  { value: 'double', label: 'A4 一页两张（上下结构）' },
] as const

/** How vouchers go onto paper. Only its buttons close it. */
export function VoucherPrintDialog(props: VoucherPrintDialogProps) {
  const { layout, submitting, onClose } = props
  // Handed to the panel as its initial focus, so the keyboard starts on the confirm button and the
  // usual layout can be accepted at once.
  const confirm = useRef<HTMLButtonElement>(null)
  return (
    <Root open={props.open}>
      <DialogPanel
        title="凭证打印设置"
        description={`当前将打印 ${props.voucherCount} 张凭证。支持单张整页和 A4 一页两张（上下结构）两种版式。`}
        initialFocus={confirm}
        actions={
          <Button disabled={submitting} onClick={onClose}>
            关闭
          </Button>
        }
        footer={
          <>
            <Button disabled={submitting} onClick={onClose}>
              取消
            </Button>
            <Button
              ref={confirm}
              kind="primary"
              busy={submitting}
              busyText="生成中..."
              onClick={props.onConfirm}
            >
              打开打印预览
            </Button>
          </>
        }
      >
        <Field label="打印版式">
          <Select
            value={layout}
            options={LAYOUTS}
            disabled={submitting}
            onValueChange={props.onLayoutChange}
          />
        </Field>
        {layout === 'double' && (
          <Field label="上下间距（像素）">
            <TextInput
              type="number"
              min={0}
              max={500}
              value={props.doubleGapPx}
              disabled={submitting}
              onValueChange={props.onGapChange}
            />
          </Field>
        )}
        {props.message && <MessageLine message={props.message} />}
      </DialogPanel>
    </Root>
  )
}
