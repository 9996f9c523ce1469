/*
 * Lists the carry-forward rules with a select for the target and a badge for the state of each.
 * The targets map is the single source of the rows: it becomes an array of pairs, and a choice
 * makes a changed copy of the map that goes out through onChange. The badge is worked out from the
 * chart and the target while drawing, so it can't lag behind a choice. The option list is also
 * exported for selects outside the table.
 */
import { memo, useMemo } from 'react'
import { type CarryForwardChart, formatSubjectLabel } from '../../../../shared/subjects/carryForwardChart.ts'
import {
  Badge,
  type BadgeTone,
  type Column,
  DataTable,
  Select,
  type SelectOption,
} from '../../../ui/index.ts'
import { getRuleState, type RuleState, type Targets } from './ruleDraft.ts'
import { getRuleTexts } from './ruleTexts.ts'

interface RuleTableProps {
  'aria-label': string
  /** The titles of the second and the third column. */
  titles: { target: string; state: string }
  chart: CarryForwardChart
  targets: Targets
  /**
   * Receives the whole new map, not just the changed pair; the map passed in stays as it was.
   */
  onChange: (targets: Targets) => void
  disabled: boolean
  loading?: boolean
}

/**
 * An entry of the targets map. The target is '' where none is chosen.
 */
type Rule = [source: string, target: string]

/**
 * Typed as a Record over RuleState, so a state added there doesn't compile until it has a badge
 * here.
 */
const STATES: Record<RuleState, { tone: BadgeTone; text: string }> = {
  missing: { tone: 'bad', text: '待配置' },
  invalid: { tone: 'waiting', text: '目标失效，需重选' },
  set: { tone: 'good', text: '已配置' },
}

/** A row for each source, with the choice of its target. */
export function RuleTable({ titles, chart, targets, onChange, disabled, ...rest }: RuleTableProps) {
  const caption = getRuleTexts(chart.standardType).source
  // Keeps the order of the map. The array is built again when the map is another object, so a map
  // changed in place would leave old rows on the screen.
  const rules = useMemo(() => [...targets], [targets])
  // Built once per chart and shared by the rows; a new array for each row would defeat the memo of
  // TargetChoice.
  const options = useMemo(() => listTargetOptions(chart, '请选择结转目标科目'), [chart])
  const labelOf = ([source]: Rule) => formatSubjectLabel(chart, source)

  function renderChoice([source]: Rule) {
    // The object is new on each call, but its fields are spread into separate props, which memo
    // compares one by one. Without that, each call would count as a change.
    return <TargetChoice {...{ source, title: titles.target, chart, targets, options, onChange, disabled }} />
  }

  function renderState([, target]: Rule) {
    const { tone, text } = STATES[getRuleState(chart, target)]
    return <Badge tone={tone}>{text}</Badge>
  }

  const columns: Column<Rule>[] = [
    { key: 'source', title: caption, render: labelOf, fullText: labelOf },
    { key: 'target', title: titles.target, render: renderChoice },
    { key: 'state', title: titles.state, width: 150, render: renderState },
  ]
  return (
    <DataTable
      {...rest}
      columns={columns}
      rows={rules}
      rowKey={([source]) => source}
      rowHeight={40}
      empty={`当前账套暂无可配置的${caption}。`}
    />
  )
}

interface TargetChoiceProps extends Pick<RuleTableProps, 'chart' | 'targets' | 'onChange' | 'disabled'> {
  source: string
  title: string
  options: SelectOption<string>[]
}

/** A choice is not drawn again while the table scrolls. */
const TargetChoice = memo(
  ({ source, title, chart, targets, options, onChange, disabled }: TargetChoiceProps) => {
    const target = targets.get(source) ?? ''
    // A target that the chart no longer offers still needs an entry, or the select would have a
    // value without an option. It goes in at index 1: with the options ['', 3101] and the target
    // 9, the list becomes ['', 9, 3101]. The shared array isn't touched, as toSpliced returns a
    // copy.
    const invalidOption = { value: target, label: `[无效] ${target}（请重新选择）` }
    return (
      <Select
        aria-label={`${formatSubjectLabel(chart, source)} ${title}`}
        className="w-full"
        value={target}
        options={getRuleState(chart, target) === 'invalid' ? options.toSpliced(1, 0, invalidOption) : options}
        disabled={disabled}
        onValueChange={(chosen) => onChange(new Map(targets).set(source, chosen))}
      />
    )
  },
)

/** Every target, behind the entry that stands for none. */
export function listTargetOptions(chart: CarryForwardChart, none: string): SelectOption<string>[] {
  const targets = [...chart.targets.keys()].map((code) => ({
    value: code,
    label: formatSubjectLabel(chart, code),
  }))
  // The value '' is the same mark for "no target" that the targets map uses, so choosing this
  // entry puts the rule back to missing.
  return [{ value: '', label: none }, ...targets]
}
