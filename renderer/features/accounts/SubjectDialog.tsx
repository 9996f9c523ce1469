/*
 * Holds the form for making or changing a subject, checks it and sends it through the bridge. The
 * typed values live here, while the message and the open state belong to the caller. A submit runs
 * through a single action to `save`, which either refuses with a message or hands the form to
 * `onSaved`. `edited` decides between the two uses: which fields can be typed in, which request is
 * sent and which texts are shown.
 */
import { type FormEvent, useId, useMemo, useRef, useState } from 'react'
import { getSubjectCategoryLabel } from '../../../shared/accountingStandards.ts'
import type { SubjectRow } from '../../../shared/contracts/requests/subject.ts'
import { failureText } from '../../state/failures/failureText.ts'
import { useLedgerStore } from '../../state/ledgers/ledgerStore.ts'
import { bridge } from '../../state/requests/bridge.ts'
import { useSingleAction } from '../../state/requests/useSingleAction.ts'
import { useUnsaved } from '../../state/workspace/editNotices.ts'
import {
  Button,
  bad,
  DialogPanel,
  Field,
  type Message,
  MessageLine,
  Notice,
  Root,
  Select,
  TextInput,
} from '../../ui/index.ts'
import { AuxiliaryChoice } from './AuxiliaryChoice.tsx'
import {
  findFormFault,
  isCashSubject,
  isSameSubjectForm,
  type SubjectForm,
  toCreation,
  toUpdate,
} from './subjectForm.ts'
import { describeParent, getBalanceDirectionLabel, listParentOptions } from './subjectTexts.ts'
import type { SubjectChart } from './useSubjectChart.ts'

export interface SubjectDialogProps {
  open: boolean
  onClose: () => void
  chart: SubjectChart
  /** The subject to change; without one the dialog makes a new subject. */
  edited: SubjectRow | undefined
  /** What the dialog opens with. */
  openedForm: SubjectForm
  message: Message | null
  onMessage: (message: Message | null) => void
  /** Closes the dialog, shows the subjects anew and tells of the success. */
  onSaved: (form: SubjectForm) => Promise<void>
}

/**
 * Passes over inputs that can't be typed in. When a custom subject is changed, its parent and code
 * are read-only, so the name is the first match.
 */
const FIRST_EDITABLE = 'input:not([readonly], [aria-hidden="true"])'

/** Such a field is only to be read, and the Tab key skips it. */
const READ_ONLY = { readOnly: true, tabIndex: -1 }

/** Makes a subject below another, or changes one. Each opening is a dialog of its own: give it a `key`. */
export function SubjectDialog({
  open,
  onClose,
  chart,
  edited,
  openedForm,
  message,
  onMessage,
  onSaved,
}: SubjectDialogProps) {
  const { subjectByCode, customItems } = chart
  const ledgerId = useLedgerStore((state) => state.currentLedger?.id)
  // The save button sits in the footer, outside the form element. This id ties it to the form, so
  // that pressing it submits just as Enter in a field does.
  const formId = useId()
  const codeField = useRef<HTMLInputElement>(null)
  // `openedForm` counts on the first render alone; later values are ignored. That is why another
  // opening needs another `key`: without it the fields would keep what was typed before.
  const [form, setForm] = useState(openedForm)
  const action = useSingleAction<'save'>()
  const isSaving = action.running !== null
  // The dialog can stay mounted after it has closed. Without the check of `open`, typed text that
  // was given up would still count as unsaved.
  useUnsaved('会计科目设置', open && !isSameSubjectForm(form, openedForm), isSaving, FIRST_EDITABLE)

  // Looked up anew on each render, so it follows the choice in ParentChoice. It is undefined when
  // the chart has no subject of that code.
  const parent = subjectByCode.get(form.parentCode)
  const isSystem = edited?.is_system === 1

  const refuse = (text: string) => onMessage(bad(text))

  // Without `preventDefault` the browser would submit the form itself and load the page again.
  function submit(event: FormEvent) {
    event.preventDefault()
    action.run('save', save)
  }

  // The old message goes first, so a second try doesn't show the fault of the first. The checks
  // then run from the ledger to the bridge to the form, and the first that fails ends the save
  // before anything is sent.
  async function save() {
    onMessage(null)
    if (ledgerId === undefined) return refuse('请先选择账套')
    if (!bridge.isDesktop) return refuse('浏览器预览模式不支持账套设置操作')
    const fault = findFormFault(form, edited, customItems.length > 0)
    if (fault) return refuse(fault)
    try {
      // Read after the check of `isDesktop`, so the preview in a browser has already been turned
      // away.
      const { subject } = bridge.api
      // A new subject needs the ledger id to say where it belongs; a change is built from the form
      // and the subject as it was.
      const reply = edited
        ? await subject.update(toUpdate(form, edited, parent))
        : await subject.create(toCreation(form, ledgerId, parent))
      // A request can fail in two ways: by a reply without `success`, handled here, or by
      // throwing, handled in the catch. Both leave the dialog open with the typed values.
      if (reply.success) await onSaved(form)
      else refuse(failureText(reply, edited ? '修改科目失败' : '新增科目失败'))
    } catch (error) {
      refuse(failureText(error, '保存科目失败'))
    }
  }

  /** What is on its way can't be taken back: its answer still finds the dialog. */
  function close() {
    if (!isSaving) onClose()
  }

  return (
    <Root open={open} onOpenChange={(isOpen) => !isOpen && close()}>
      <DialogPanel
        title={edited ? '编辑会计科目' : '新增会计科目'}
        size="large"
        // Hangs from the top: the boxes stay under the pointer when the custom items unfold below them.
        className="mt-18! max-h-[calc(100vh-96px)]!"
        initialFocus={edited ? undefined : codeField}
        footer={
          <>
            <MessageLine className="mr-auto self-center" message={message} />
            <Button onClick={close}>取消</Button>
            <Button type="submit" form={formId} kind="primary" busy={isSaving} busyText="保存中...">
              保存
            </Button>
          </>
        }
      >
        <form id={formId} onSubmit={submit} className="flex flex-col gap-4">
          {edited ? (
            <ReadOnly label="上级科目" value={describeParent(edited.parent_code, subjectByCode)} />
          ) : (
            <ParentChoice chart={chart} form={form} onChange={setForm} parent={parent} />
          )}
          <div className="grid grid-cols-2 gap-4">
            <Field label="科目编码">
              <TextInput
                ref={codeField}
                placeholder="例如：112201"
                {...(edited && READ_ONLY)}
                value={form.code}
                onValueChange={(code) => setForm({ ...form, code })}
              />
            </Field>
            <Field label="科目名称">
              <TextInput
                placeholder="请输入科目名称"
                {...(isSystem && READ_ONLY)}
                value={form.name}
                onValueChange={(name) => setForm({ ...form, name })}
              />
            </Field>
          </div>
          <AuxiliaryChoice
            form={form}
            onChange={setForm}
            customItems={customItems}
            isCashFlowForced={isCashSubject(parent)}
          />
        </form>
        {isSystem && <Notice tone="neutral">当前为系统科目，本次修改只会保存辅助项和现金流量配置。</Notice>}
      </DialogPanel>
    </Root>
  )
}

interface ParentChoiceProps {
  chart: SubjectChart
  form: SubjectForm
  onChange: (form: SubjectForm) => void
  parent: SubjectRow | undefined
}

/** The subject above the new one, and what the new one takes from it. */
function ParentChoice({ chart, form, onChange, parent }: ParentChoiceProps) {
  const { subjects, standard } = chart
  // The form changes with each typed letter and renders this again. The options hang on the
  // subjects and the standard, so typing doesn't rebuild them.
  const options = useMemo(() => listParentOptions(subjects, standard), [subjects, standard])
  return (
    <div className="grid grid-cols-4 gap-4">
      <Field label="上级科目" className="col-span-2">
        <Select
          value={form.parentCode}
          options={options}
          onValueChange={(parentCode) => onChange({ ...form, parentCode })}
        />
      </Field>
      <ReadOnly
        label="继承类别"
        value={parent ? getSubjectCategoryLabel(standard ?? '', parent.category) : '-'}
      />
      <ReadOnly label="继承方向" value={parent ? getBalanceDirectionLabel(parent.balance_direction) : '-'} />
    </div>
  )
}

/**
 * Shows a value in the same frame as the fields around it. It takes no change handler, as the
 * value comes from elsewhere.
 */
function ReadOnly({ label, value }: { label: string; value: string }) {
  return (
    <Field label={label}>
      <TextInput {...READ_ONLY} value={value} />
    </Field>
  )
}
