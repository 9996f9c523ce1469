/*
 * Edits the code, name and category of one auxiliary item in local state and saves them through
 * the bridge. The parent owns whether the dialog is open, the message line and what follows a
 * success. Submitting runs `save` as a single named action: it checks the input, sends a create or
 * an update and then hands over to `onSaved`. While that action runs, the dialog can't be closed
 * by the user.
 */
import { type FormEvent, useId, useRef, useState } from 'react'
import type { AuxiliaryItemRow } from '../../../shared/contracts/requests/auxiliary.ts'
import {
  AUXILIARY_CATEGORY_OPTIONS,
  type AuxiliaryCategory,
} from '../../../shared/subjects/auxiliaryCategories.ts'
import { failureText } from '../../state/failures/failureText.ts'
import { useLedgerStore } from '../../state/ledgers/ledgerStore.ts'
import { bridge } from '../../state/requests/bridge.ts'
import { succeeded } from '../../state/requests/replies.ts'
import { useSingleAction } from '../../state/requests/useSingleAction.ts'
import { useUnsaved } from '../../state/workspace/editNotices.ts'
import {
  Button,
  bad,
  DialogPanel,
  Field,
  type Message,
  MessageLine,
  Root,
  Select,
  TextInput,
} from '../../ui/index.ts'

export interface AuxiliaryForm {
  code: string
  name: string
  category: AuxiliaryCategory
}

export interface AuxiliaryDialogProps {
  open: boolean
  onClose: () => void
  /** The item to change; without one the dialog makes a new item. */
  edited: AuxiliaryItemRow | undefined
  /** What the dialog opens with. */
  openedForm: AuxiliaryForm
  message: Message | null
  onMessage: (message: Message | null) => void
  /** Closes the dialog, shows the items anew and tells of the success. */
  onSaved: () => Promise<void>
}

/** Makes an auxiliary item, or changes its code and name. Each opening is a dialog of its own: give it a `key`. */
export function AuxiliaryDialog({
  open,
  onClose,
  edited,
  openedForm,
  message,
  onMessage,
  onSaved,
}: AuxiliaryDialogProps) {
  // The save button stands in the footer, outside the form element; this id ties the two together,
  // so that the button and the Enter key both end in `submit`.
  const formId = useId()
  const codeField = useRef<HTMLInputElement>(null)
  const ledger = useLedgerStore((state) => state.currentLedger)
  // Only the first drawing reads `openedForm`. A later change of the prop leaves the fields as
  // they are, which is why each opening needs a new `key`.
  const [form, setForm] = useState(openedForm)
  const action = useSingleAction<'save'>()
  const isSaving = action.running !== null
  // Compares the text as typed, blanks included: "KH001 " differs from "KH001", and typing the old
  // value again makes the form unchanged.
  const isChanged =
    form.code !== openedForm.code || form.name !== openedForm.name || form.category !== openedForm.category
  // The component can stay mounted after closing, with its typed text still in state, so `open`
  // must be part of the condition.
  useUnsaved('辅助账设置', open && isChanged, isSaving)

  const refuse = (text: string) => onMessage(bad(text))

  function submit(event: FormEvent) {
    // Keeps the browser from sending the form itself, which would load the page anew.
    event.preventDefault()
    action.run('save', save)
  }

  async function save() {
    onMessage(null)
    // Trimmed copies are checked and sent while the fields keep what was typed. A name of blanks
    // only becomes empty and is refused below.
    const code = form.code.trim()
    const name = form.name.trim()
    if (!ledger) return refuse('请先选择账套')
    if (!bridge.isDesktop) return refuse('浏览器预览模式不支持辅助账设置操作')
    if (!code || !name) return refuse('请完整填写辅助账编码和名称')
    try {
      // An update sends only id, code and name, so the category field is locked for an existing
      // item. A new item also needs the ledger and the category.
      const { auxiliary } = bridge.api
      await succeeded(
        edited
          ? auxiliary.update({ id: edited.id, code, name })
          : auxiliary.create({ ledgerId: ledger.id, category: form.category, code, name }),
      )
      // Awaited inside the action, so `save` ends only when the parent has finished its part. The
      // parent closes the dialog itself here, without passing through `close`, which would still
      // refuse.
      await onSaved()
    } catch (error) {
      refuse(failureText(error, '保存辅助账失败'))
    }
  }

  /** What is on its way can't be taken back: its answer still finds the dialog. */
  function close() {
    // The cancel button and the closing by `Root` both come through here, so neither can bypass
    // the check.
    if (!isSaving) onClose()
  }

  return (
    <Root open={open} onOpenChange={(isOpen) => !isOpen && close()}>
      <DialogPanel
        title={edited ? '修改辅助账' : '新增辅助账'}
        initialFocus={codeField}
        footer={
          <>
            <Button onClick={close}>取消</Button>
            <Button type="submit" form={formId} kind="primary" busy={isSaving} busyText="保存中...">
              保存
            </Button>
          </>
        }
      >
        <MessageLine className="-my-2" message={message} />
        <form id={formId} onSubmit={submit} className="flex flex-col gap-4">
          <Field label="所属分类">
            <Select
              value={form.category}
              options={AUXILIARY_CATEGORY_OPTIONS}
              disabled={Boolean(edited)}
              onValueChange={(category) => setForm({ ...form, category })}
            />
          </Field>
          <Field label="辅助账编码">
            <TextInput
              ref={codeField}
              placeholder="例如：KH001"
              value={form.code}
              onValueChange={(code) => setForm({ ...form, code })}
            />
          </Field>
          <Field label="辅助账名称">
            <TextInput
              placeholder="请输入辅助账名称"
              value={form.name}
              onValueChange={(name) => setForm({ ...form, name })}
            />
          </Field>
        </form>
      </DialogPanel>
    </Root>
  )
}
