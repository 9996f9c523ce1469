/*
 * Draws the form of one mapping rule and keeps no state of its own. Each choice passes a whole new
 * form up through `onChange`, and the caller hands it back as `form`; checking and sending are
 * left to `onSave`. The subject and item lists are built from the ledger's rows and begin with an
 * entry that stands for no choice, while the direction has no such entry.
 */
import { useMemo } from 'react'
import { describeCoded } from '../../state/subjects/describeCoded.ts'
import {
  Button,
  DialogPanel,
  Field,
  type Message,
  Notice,
  Root,
  Select,
  type SelectOption,
} from '../../ui/index.ts'
import type { CashFlowMappingForm } from './mappingForm.ts'
import type { MappingRows } from './mappingRequests.ts'
import { DIRECTION_OPTIONS } from './mappingTexts.ts'

export interface MappingDialogProps {
  open: boolean
  title: string
  rows: MappingRows
  form: CashFlowMappingForm
  /**
   * Gets a copy of the form with one field replaced, so the previous form object stays unchanged
   * for comparison.
   */
  onChange: (form: CashFlowMappingForm) => void
  message: Message | null
  /**
   * Affects only the save button; cancelling stays possible while a save runs.
   */
  isSaving: boolean
  /**
   * Called by the cancel button and also when the dialog itself asks to be closed.
   */
  onClose: () => void
  onSave: () => void
}

/** Four choices make a rule. */
export function MappingDialog({
  open,
  title,
  rows: { subjects, items },
  form,
  onChange,
  message,
  isSaving,
  onClose,
  onSave,
}: MappingDialogProps) {
  // Only subjects flagged with 1 are offered. The list is remembered because each choice renders
  // the dialog again, while the subjects stay the same.
  const cashSubjects = useMemo(
    () =>
      listChoices(
        '请选择现金流科目',
        subjects.filter(({ is_cash_flow }) => is_cash_flow === 1),
      ),
    [subjects],
  )
  // Not filtered: a cash subject can be a counterpart too.
  const counterparts = useMemo(() => listChoices('请选择对方科目', subjects), [subjects])
  // The list uses 0 for no choice where the form uses null. The select below turns null into 0 on
  // the way in and 0 into null on the way out, so id 7 stays 7 and the first entry becomes null.
  // An item must therefore never have the id 0.
  const itemOptions = useMemo(
    () => [
      { value: 0, label: '请选择现金流量项目' },
      ...items.map((item) => ({ value: item.id, label: describeCoded(item) })),
    ],
    [items],
  )

  // Only requests to close are passed on; opening is decided by the `open` property alone.
  return (
    <Root open={open} onOpenChange={(isOpen) => !isOpen && onClose()}>
      <DialogPanel
        title={title}
        // Grows upwards: a message moves neither the choices nor the buttons.
        className="mb-[calc(50vh-230px)]!"
        footer={
          <>
            <Button onClick={onClose}>取消</Button>
            <Button kind="primary" busy={isSaving} busyText="保存中..." onClick={onSave}>
              保存
            </Button>
          </>
        }
      >
        {message && <Notice tone={message.tone}>{message.text}</Notice>}
        <Field label="现金流科目">
          <Select
            value={form.subjectCode}
            options={cashSubjects}
            // A subject that is no cash subject any more is no choice, but still the rule's.
            placeholder={form.subjectCode}
            onValueChange={(subjectCode) => onChange({ ...form, subjectCode })}
          />
        </Field>
        <Field label="对方科目（精确编码）">
          <Select
            value={form.counterpartSubjectCode}
            options={counterparts}
            placeholder={form.counterpartSubjectCode}
            onValueChange={(counterpartSubjectCode) => onChange({ ...form, counterpartSubjectCode })}
          />
        </Field>
        <Field label="收/付方向">
          <Select
            value={form.entryDirection}
            options={DIRECTION_OPTIONS}
            onValueChange={(entryDirection) => onChange({ ...form, entryDirection })}
          />
        </Field>
        <Field label="现金流量项目">
          <Select
            value={form.cashFlowItemId ?? 0}
            options={itemOptions}
            onValueChange={(id) => onChange({ ...form, cashFlowItemId: id || null })}
          />
        </Field>
        <p className="text-note text-muted">
          规则说明：仅按“对方科目精确编码”匹配；若一条现金流分录对应多个对方科目且命中多个项目，系统会要求人工分配。
        </p>
      </DialogPanel>
    </Root>
  )
}

/**
 * The empty code equals the one in an empty form, so a new rule shows the `none` text, and picking
 * that entry makes the form incomplete again.
 */
function listChoices(
  none: string,
  subjects: readonly { code: string; name: string }[],
): SelectOption<string>[] {
  return [
    { value: '', label: none },
    ...subjects.map((subject) => ({ value: subject.code, label: describeCoded(subject) })),
  ]
}
