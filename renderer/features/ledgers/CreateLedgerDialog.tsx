import { type FormEvent, useEffect, useEffectEvent, useId, useRef } from 'react'
import { STANDARD_LABEL, STANDARD_TYPES } from '../../../shared/accountingStandards.ts'
import { useUIStore } from '../../state/workspace/uiStore.ts'
import { Button, DialogPanel, Field, MonthField, Root, Select, TextInput } from '../../ui/index.ts'
import { type LedgerCreation, NAME_FIELD } from './useLedgerCreation.ts'

const STANDARDS = STANDARD_TYPES.map((value) => ({ value, label: STANDARD_LABEL[value] }))

/** Only its buttons close it: what is typed is not lost to a stray key or click. */
export function CreateLedgerDialog({ creation }: { creation: LedgerCreation }) {
  const { form, change, isPending, isSaving, cancel, submit } = creation
  const formId = useId()
  const isShown = useUIStore((state) => state.ledgerDialog === 'create') && isPending
  const nameField = useFocusWhenShown(isShown, form.name)

  function confirm(event: FormEvent) {
    event.preventDefault()
    submit()
  }

  return (
    <Root open={isShown} disablePointerDismissal>
      <DialogPanel
        title="新建账套"
        initialFocus={nameField}
        footer={
          <>
            <Button onClick={cancel}>取消</Button>
            <Button type="submit" form={formId} kind="primary" busy={isSaving}>
              确认创建
            </Button>
          </>
        }
      >
        <form id={formId} onSubmit={confirm} className="flex flex-col gap-4">
          <Field label="账套名称">
            <TextInput
              ref={nameField}
              name={NAME_FIELD}
              placeholder="例如：示例科技有限公司"
              value={form.name}
              onValueChange={(name) => change({ name })}
            />
          </Field>
          <Field label="启用年月 (YYYY-MM)">
            <MonthField
              strict
              className="w-full"
              value={form.startPeriod}
              onValueChange={(startPeriod) => change({ startPeriod })}
              // Enter finishes the month. It must not create a ledger with the one that stood there before.
              onKeyDown={(event) => event.key === 'Enter' && event.preventDefault()}
            />
          </Field>
          <Field label="纳税人识别号/统一社会信用代码">
            <TextInput
              placeholder="民非税务模板导出时使用"
              value={form.taxpayerIdentificationNumber}
              onValueChange={(taxpayerIdentificationNumber) => change({ taxpayerIdentificationNumber })}
            />
          </Field>
          <Field label="准则模板">
            <Select
              className="w-full"
              value={form.standardType}
              options={STANDARDS}
              onValueChange={(standardType) => change({ standardType })}
            />
          </Field>
        </form>
      </DialogPanel>
    </Root>
  )
}

/** The window may have been left for another; two frames later the dialog stands and can take the focus. */
function useFocusWhenShown(isShown: boolean, name: string) {
  const field = useRef<HTMLInputElement>(null)
  const readName = useEffectEvent(() => name)
  useEffect(() => {
    if (!isShown) return
    const shownName = readName()
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(() => {
        window.focus()
        // On a busy machine the user may be in the next field by now.
        const { activeElement } = document
        if (activeElement !== field.current && field.current?.form?.contains(activeElement)) return
        // Who types at once has begun: picked now, the first letters would make way for the next.
        if (field.current?.value === shownName) field.current.select()
        field.current?.focus()
      })
    })
    return () => cancelAnimationFrame(frame)
  }, [isShown])
  return field
}
