/*
 * Asks for a reason and an approval mark before postings are reversed. The dialog keeps no state:
 * each field reports its change to the parent, which owns the form and passes it back. While the
 * request is being submitted, the fields and the closing buttons are disabled.
 */
import { useUnsaved } from '../../../state/workspace/editNotices.ts'
import {
  Button,
  DialogPanel,
  Field,
  type Message,
  MessageLine,
  Root,
  TextArea,
  TextInput,
} from '../../../ui/index.ts'
import type { ReverseBookkeepForm } from './listState.ts'

export interface ReverseBookkeepDialogProps {
  form: ReverseBookkeepForm
  voucherCount: number
  message: Message | null
  /**
   * Gets just the field that changed, so the parent has to merge it into the form.
   */
  onChange: (changes: Partial<ReverseBookkeepForm>) => void
  onClose: () => void
  onSubmit: () => void
}

/**
 * Shared by the text area's name and the selector given to useUnsaved; the two must match for the
 * field to be found.
 */
const REASON = 'reverse-bookkeep-reason'

/** Why, and with whose consent, a posting is taken back. Only its buttons close it. */
export function ReverseBookkeepDialog({ form, message, onChange, ...props }: ReverseBookkeepDialogProps) {
  const { open, reason, approvalTag, submitting } = form
  // The hook runs while the dialog is closed too, so open is part of the condition: text left in a
  // closed form doesn't count as unsaved. A single space in either field does.
  useUnsaved(
    '凭证管理 · 反记账申请',
    open && (reason !== '' || approvalTag !== ''),
    submitting,
    `[name="${REASON}"]`,
  )
  return (
    <Root open={open}>
      <DialogPanel
        title="反记账"
        description={`已选 ${props.voucherCount} 张已记账凭证。请填写反记账原因和审批标记，系统将写入操作日志。`}
        actions={
          <Button disabled={submitting} onClick={props.onClose}>
            关闭
          </Button>
        }
        footer={
          <>
            <Button disabled={submitting} onClick={props.onClose}>
              取消
            </Button>
            <Button kind="primary" busy={submitting} busyText="提交中..." onClick={props.onSubmit}>
              确认反记账
            </Button>
          </>
        }
      >
        <Field label="反记账原因">
          <TextArea
            name={REASON}
            value={reason}
            disabled={submitting}
            placeholder="请输入本次反记账的业务原因"
            onValueChange={(value) => onChange({ reason: value })}
            className="resize-y!"
          />
        </Field>
        <Field label="审批标记">
          <TextInput
            value={approvalTag}
            disabled={submitting}
            placeholder="例如：负责人同意 / 工单号 / 审批单号"
            onValueChange={(value) => onChange({ approvalTag: value })}
          />
        </Field>
        <MessageLine message={message} />
      </DialogPanel>
    </Root>
  )
}
