/*
 * Holds the search fields of the audit log as typed text and hands them over on submit or reset;
 * typing alone starts no query. Each field takes its value and change handler from one shared
 * helper, so the form state stays a single object. Nothing is validated here: ids and times go out
 * as strings, and readFilters parses them later.
 */
import { Search } from 'lucide-react'
import { type FormEvent, useState } from 'react'
import { AUDIT_LOG_STATES } from '../../../shared/contracts/auditLog.ts'
import { useLedgerStore } from '../../state/ledgers/ledgerStore.ts'
import { Button, Field, Select, TextInput } from '../../ui/index.ts'
import { type AuditLogForm, EMPTY_FORM } from './auditLogQuery.ts'
import { STATE_LABELS } from './auditLogText.ts'
import { LocalTimeField } from './LocalTimeField.tsx'

/**
 * The empty value stands for any state: readFilters turns it into undefined. The const assertion
 * keeps its type at '' so that it fits the status of the form.
 */
const STATES = [
  { value: '' as const, label: '全部' },
  ...AUDIT_LOG_STATES.map((state) => ({ value: state, label: STATE_LABELS[state] })),
]

interface AuditLogFilterFormProps {
  disabled: boolean
  /**
   * Receives the raw form, so the receiver must be ready for ids or times that cannot be read.
   */
  onSearch: (form: AuditLogForm) => void
}

export function AuditLogFilterForm({ disabled, onSearch }: AuditLogFilterFormProps) {
  const ledgers = useLedgerStore((state) => state.ledgers)
  const [form, setForm] = useState(EMPTY_FORM)

  /** What a field and a value of the form have in common. */
  function bind<Name extends keyof AuditLogForm>(name: Name) {
    // Spread into a field, this ties it to one key of the form; the generic name keeps the value
    // type of that key, such as the narrower one of status.
    return {
      disabled,
      value: form[name],
      // Builds on the last state rather than on the rendered form, so two changes before the next
      // render do not undo each other.
      onValueChange: (value: AuditLogForm[Name]) => setForm((last) => ({ ...last, [name]: value })),
    }
  }

  function submit(event: FormEvent) {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault()
    onSearch(form)
  }

  function reset() {
    setForm(EMPTY_FORM)
    // Passes the constant, because form still holds the old values until the next render.
    onSearch(EMPTY_FORM)
  }

  return (
    <form
      onSubmit={submit}
      onReset={reset}
      className="grid shrink-0 grid-cols-[1fr_100px_178px_178px_1fr] items-end gap-2"
    >
      <Field label="账套">
        <Select
          {...bind('ledgerId')}
          options={[
            { value: '', label: '全部（含已删除账套）' },
            ...ledgers.map(({ id, name }) => ({ value: String(id), label: `${name}（${id}）` })),
          ]}
        />
      </Field>
      <Field label="操作人 ID">
        <TextInput {...bind('userId')} inputMode="numeric" />
      </Field>
      <Field label="模块">
        <TextInput {...bind('module')} maxLength={200} />
      </Field>
      <Field label="动作类型">
        <TextInput {...bind('action')} maxLength={200} />
      </Field>
      <Field label="operationId">
        <TextInput {...bind('operationId')} maxLength={200} />
      </Field>
      <Field label="关键词（操作人、原因、摘要）">
        <TextInput {...bind('keyword')} maxLength={200} />
      </Field>
      <Field label="结果状态">
        <Select {...bind('status')} options={STATES} />
      </Field>
      <LocalTimeField {...bind('startTime')} label="开始时间" usualTime="00:00" />
      <LocalTimeField {...bind('endTime')} label="结束时间" usualTime="23:59" />
      <div className="flex gap-2">
        <Button type="submit" kind="primary" icon={Search} disabled={disabled}>
          查询
        </Button>
        <Button type="reset" disabled={disabled}>
          重置
        </Button>
      </div>
    </form>
  )
}
