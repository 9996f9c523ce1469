/*
 * Draws the part of the subject form that picks auxiliary categories, single custom items and the
 * cash-flow mark. It holds no state: the form comes in as a prop, and each click hands `onChange`
 * a function that makes the next form from the last one. The list of custom items appears only
 * while the custom category is chosen, and is a memoized component so that other changes to the
 * form leave it alone.
 */
import { memo } from 'react'
import type { AuxiliaryItemRow } from '../../../shared/contracts/requests/auxiliary.ts'
import { AUXILIARY_CATEGORY_OPTIONS } from '../../../shared/subjects/auxiliaryCategories.ts'
import { Checkbox, Panel } from '../../ui/index.ts'
import { type SubjectForm, toggleAuxiliaryCategory, toggleCustomAuxiliaryItem } from './subjectForm.ts'

export interface AuxiliaryChoiceProps {
  form: SubjectForm
  /**
   * Takes a function and not a finished form, so that two changes made before the next drawing
   * build on each other instead of the second undoing the first.
   */
  onChange: (change: (form: SubjectForm) => SubjectForm) => void
  customItems: AuxiliaryItemRow[]
  isCashFlowForced: boolean
}

/** What a subject is broken down by, and whether its entries carry cash-flow items. */
export function AuxiliaryChoice({ form, onChange, customItems, isCashFlowForced }: AuxiliaryChoiceProps) {
  // Without items the custom category can't be switched, and a hint says where to make some.
  const hasCustomItems = customItems.length > 0
  // A forced cash-flow mark is only shown as ticked and locked; `form.isCashFlow` keeps its own
  // value, which shows again once the force ends.
  return (
    <Panel title="辅助项配置">
      <div className="flex flex-col gap-3">
        <p className="text-note text-muted">新建和修改科目时都可以增加或减少辅助项，支持多选。</p>
        {/* In one line, so that a change of the parent moves nothing. */}
        <div className="flex items-center gap-3 border-b border-line pb-3">
          <Checkbox
            checked={form.isCashFlow || isCashFlowForced}
            disabled={isCashFlowForced}
            onCheckedChange={(isCashFlow) => onChange((last) => ({ ...last, isCashFlow }))}
          >
            现金流量科目
          </Checkbox>
          {isCashFlowForced && (
            <p className="text-note text-muted">
              上级科目已标记为现金流量科目，当前科目必须同步标记为现金流量科目。
            </p>
          )}
        </div>
        <div className="flex flex-wrap gap-x-6 gap-y-2">
          {AUXILIARY_CATEGORY_OPTIONS.map(({ value, label }) => (
            <Checkbox
              key={value}
              checked={form.auxiliaryCategories.includes(value)}
              disabled={value === 'custom' && !hasCustomItems}
              onCheckedChange={() => onChange((last) => toggleAuxiliaryCategory(last, value))}
            >
              {label}
            </Checkbox>
          ))}
        </div>
        {!hasCustomItems && (
          <p className="text-note text-waiting">自定义辅助项暂无明细，请先在辅助项模块维护后再启用。</p>
        )}
        {form.auxiliaryCategories.includes('custom') && (
          <CustomItemChoice items={customItems} chosenIds={form.customAuxiliaryItemIds} onChange={onChange} />
        )}
      </div>
    </Panel>
  )
}

interface CustomItemChoiceProps {
  items: AuxiliaryItemRow[]
  /**
   * Compared by reference, as `memo` does with each prop. Ticking the cash-flow box copies the
   * form but keeps this very array, so the list isn't drawn again; a copy made on each drawing
   * would lose that.
   */
  chosenIds: number[]
  /**
   * Has to stay the same function between drawings too, or `memo` saves nothing.
   */
  onChange: AuxiliaryChoiceProps['onChange']
}

/** Drawn anew only when its own choice changes: a ledger may have hundreds of custom items. */
const CustomItemChoice = memo(function CustomItemChoice({
  items,
  chosenIds,
  onChange,
}: CustomItemChoiceProps) {
  return (
    <fieldset>
      <legend className="mb-1 text-note text-muted">自定义明细</legend>
      <div className="grid max-h-32 grid-cols-3 gap-x-4 gap-y-2 overflow-y-auto rounded-control border border-line p-3">
        {items.length === 0 && <p className="text-faint">暂无自定义明细</p>}
        {items.map(({ id, name }) => (
          <Checkbox
            key={id}
            checked={chosenIds.includes(id)}
            onCheckedChange={() => onChange((last) => toggleCustomAuxiliaryItem(last, id))}
          >
            {name}
          </Checkbox>
        ))}
      </div>
    </fieldset>
  )
})
