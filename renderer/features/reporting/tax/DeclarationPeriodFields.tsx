/*
 * Renders the row of controls that picks a tax declaration's type and period. It keeps no state of
 * its own: the form comes in as a prop, and a control hands onChange a patch with just the field
 * it changed, so the owner has to merge that into the rest. The declaration type decides what
 * stands beside the year: a month list, a quarter list, or neither for an annual declaration.
 */
import { Button, Field, Select, TextInput, Toolbar } from '../../../ui/index.ts'
import { type DeclarationForm, declarationLabels } from './declarationForm.ts'

/**
 * Values count from 1 while the array index counts from 0, so they can be compared with form.month
 * and form.quarter: a count of 4 gives the values 1 to 4, the last one labelled "第 4 季度".
 */
const listOptions = (count: number, describe: (value: number) => string) =>
  Array.from({ length: count }, (_, index) => ({ value: index + 1, label: describe(index + 1) }))

/**
 * The order here is the order of the buttons. The literal types let an entry index
 * declarationLabels and go into a patch unchanged.
 */
const TYPES = ['monthly', 'quarterly', 'annual'] as const
const MONTHS = listOptions(12, (month) => `${month} 月`)
const QUARTERS = listOptions(4, (quarter) => `第 ${quarter} 季度`)

interface Props {
  form: DeclarationForm
  disabled: boolean
  onChange(fields: Partial<DeclarationForm>): void
}

export function DeclarationPeriodFields({ form, disabled, onChange }: Props) {
  return (
    <Toolbar className="gap-x-4!">
      <div className="flex gap-2">
        {TYPES.map((declarationType) => (
          <Button
            key={declarationType}
            aria-pressed={declarationType === form.declarationType}
            className="aria-pressed:border-ink! aria-pressed:bg-ink! aria-pressed:text-sheet!"
            disabled={disabled}
            onClick={() => onChange({ declarationType })}
          >
            {declarationLabels[declarationType]}
          </Button>
        ))}
      </div>
      <Field inline label="年度">
        <TextInput
          type="number"
          min={1900}
          max={9999}
          className="w-[90px]"
          value={form.year}
          disabled={disabled}
          onValueChange={(year) => onChange({ year })}
        />
      </Field>
      {form.declarationType === 'monthly' && (
        <Field inline label="月份">
          <Select
            className="w-[120px]"
            value={form.month}
            options={MONTHS}
            disabled={disabled}
            onValueChange={(month) => onChange({ month })}
          />
        </Field>
      )}
      {form.declarationType === 'quarterly' && (
        <Field inline label="季度">
          <Select
            className="w-[120px]"
            value={form.quarter}
            options={QUARTERS}
            disabled={disabled}
            onValueChange={(quarter) => onChange({ quarter })}
          />
        </Field>
      )}
    </Toolbar>
  )
}
