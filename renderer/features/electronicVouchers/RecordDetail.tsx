/*
 * Renders the pane for one selected record as a controlled form: what is typed comes in through
 * inputs and goes back through onChange, and each button hands its step to onStep. findOpenSteps
 * tells which buttons the record's state and the inputs allow, while a running action or an
 * existing link locks the fields and buttons together. useVoucherLine supplies the text naming the
 * linked voucher, or the one the typed id would reach; it stands near the top once linked, and
 * above the id field before that.
 */
import { useId, useLayoutEffect, useRef } from 'react'
import type { ElectronicVoucherListRow } from '../../../shared/contracts/requests/electronicVoucher.ts'
import { withPoint } from '../../../shared/money.ts'
import { Button, Checkbox, DateField, Field, Notice, TextArea, TextInput, Toolbar } from '../../ui/index.ts'
import { type ExtractForm, findOpenSteps, type RecordInputs, type RecordStep } from './recordInputs.ts'
import type { ScreenAction } from './useElectronicVouchers.ts'
import { useVoucherLine } from './useVoucherLine.ts'

// A voucher's number is often the id of another posted voucher, which would be linked without a word.
const LINK_WARNING = 'ID 不是凭证号：鼠标停在凭证管理或凭证查询的凭证号上可见 ID。关联后不能解除。'

interface RecordDetailProps {
  ledgerId: number
  record: ElectronicVoucherListRow
  inputs: RecordInputs
  running: ScreenAction | null
  /**
   * The change is merged at the top level only, so a changed basis or form has to be passed whole.
   */
  onChange(changed: Partial<RecordInputs>): void
  onStep(step: RecordStep): void
}

/** One document, with its steps in the order in which they are taken. */
export function RecordDetail({ ledgerId, record, inputs, running, onChange, onStep }: RecordDetailProps) {
  const { basis, form } = inputs
  const isLinked = record.linked_voucher_id !== null
  // A run locks the fields as well, so that what was sent cannot drift here from what is shown.
  const isLocked = running !== null || isLinked
  const line = useVoucherLine(ledgerId, record, inputs.voucherId)
  // Two alternative elements carry this id, and isLinked picks one, so aria-describedby finds a
  // single target.
  const lineId = useId()
  const idField = useRef<HTMLInputElement>(null)
  // A line that wraps would push the field out of the pane while the user types in it.
  useLayoutEffect(() => {
    // Limited to a focused id field, because the text also changes after a refresh, when the pane
    // must stay put. With 'nearest' a field in full view does not move.
    if (line.text && document.activeElement === idField.current) bringIntoSight(idField.current)
  }, [line.text])
  const openSteps = findOpenSteps(record, inputs)
  // During "check", that button alone is busy, yet the others are disabled too.
  const buttonFor = (step: RecordStep) => ({
    busy: running === step,
    disabled: isLocked || !openSteps[step],
    onClick: () => onStep(step),
  })
  const fieldFor = (name: keyof ExtractForm) => ({
    value: form[name],
    disabled: isLocked,
    className: 'w-full',
    // The amount alone goes through withPoint as it is typed: the browser test enters "-10。5" and
    // ends with -1050 cents stored.
    onValueChange: (text: string) =>
      onChange({ form: { ...form, [name]: name === 'amount' ? withPoint(text) : text } }),
  })

  return (
    <div className="flex flex-col gap-2.5 px-4 py-3">
      <header>
        <h3 className="font-semibold wrap-anywhere">{record.original_name}</h3>
        <p className="text-note break-all text-muted">SHA-256：{record.sha256}</p>
      </header>
      {/* The link is made at the foot of the pane, from where this line is out of sight. */}
      {isLinked && (
        <p ref={bringIntoSight} id={lineId} className="wrap-anywhere">
          已关联凭证 {line.text}
        </p>
      )}
      {record.last_error && (
        <Notice tone="bad" className="wrap-anywhere">
          最近处理信息：{record.last_error}
        </Notice>
      )}
      <Toolbar>
        <Button {...buttonFor('check')}>检查原件完整性（不代表验真）</Button>
      </Toolbar>
      <Field label="人工核验依据">
        <TextArea
          name="basis"
          aria-label="人工核验依据"
          placeholder="填写实际核验渠道、核验结果及依据；不要填写密码或账号凭据"
          rows={2}
          value={basis.text}
          onValueChange={(text) => onChange({ basis: { ...basis, text } })}
          disabled={isLocked}
        />
      </Field>
      <Checkbox
        checked={basis.isConfirmed}
        onCheckedChange={(isConfirmed) => onChange({ basis: { ...basis, isConfirmed } })}
        disabled={isLocked}
      >
        我已实际核验原件真实性并确认上述依据，知晓这不是系统自动验真
      </Checkbox>
      <Toolbar>
        <Button {...buttonFor('pass')}>记录人工核验通过</Button>
        <Button kind="dangerPlain" {...buttonFor('reject')}>
          记录核验失败
        </Button>
      </Toolbar>

      <h4 className="border-t border-line pt-2.5 font-semibold">人工摘录复核</h4>
      <div className="grid grid-cols-2 gap-x-3 gap-y-2">
        <Field label="来源号码">
          <TextInput name="sourceNumber" {...fieldFor('number')} />
        </Field>
        <Field label="来源日期">
          <DateField strict aria-label="来源日期" {...fieldFor('date')} />
        </Field>
        <Field label="金额（元）">
          <TextInput inputMode="decimal" {...fieldFor('amount')} />
        </Field>
        <Field label="往来名称">
          <TextInput {...fieldFor('counterpart')} />
        </Field>
      </div>
      <Toolbar>
        <Button {...buttonFor('extract')}>保存摘录并检查重复</Button>
        <Button {...buttonFor('prefill')}>打开凭证预填（待复核保存）</Button>
      </Toolbar>
      {!isLinked && (
        <div id={lineId} className="-mb-1.5">
          <p className="text-note text-muted">{LINK_WARNING}</p>
          <p aria-live="polite" className={`min-h-lh wrap-anywhere ${line.isWarning ? 'text-bad' : ''}`}>
            {line.text}
          </p>
        </div>
      )}
      <div className="flex gap-2">
        <TextInput
          ref={idField}
          name="voucherId"
          aria-label="已记账凭证ID"
          placeholder="同账套已记账凭证 ID"
          aria-describedby={lineId}
          inputMode="numeric"
          value={inputs.voucherId}
          onValueChange={(voucherId) => onChange({ voucherId })}
          disabled={isLocked}
          className="flex-1"
        />
        <Button {...buttonFor('link')}>关联已记账凭证</Button>
      </div>
    </div>
  )
}

/**
 * Also serves as a ref callback, which React calls with null on removal. Being one function at
 * module level, it runs when the linked line appears; an inline arrow would be a new ref on every
 * render and scroll each time.
 */
function bringIntoSight(element: HTMLElement | null): void {
  element?.scrollIntoView({ block: 'nearest' })
}
