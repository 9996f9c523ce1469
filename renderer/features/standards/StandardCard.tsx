/*
 * Draws the card of one standard: the size of its system chart, the custom first-level subjects,
 * notes, and the buttons to apply or maintain it. All state comes from the parent, and both
 * buttons only call back.
 */
import { STANDARD_LABEL, type StandardType } from '../../../shared/accountingStandards.ts'
import type {
  CustomTopLevelSubjectTemplate,
  StandardTemplateSummary,
} from '../../../shared/contracts/subjectTemplates.ts'
import { Badge, Button } from '../../ui/index.ts'
import { STANDARD_DESCRIPTION, TEMPLATE_HIGHLIGHTS } from './standardTexts.ts'

export interface StandardCardProps {
  standardType: StandardType
  /**
   * Undefined when the parent finds no summary for this standard; the two system figures then show
   * '-'.
   */
  summary: StandardTemplateSummary | undefined
  template: CustomTopLevelSubjectTemplate
  isCurrent: boolean
  /**
   * Without a ledger there is nothing to apply a standard to, so that button is disabled.
   * Maintaining does not depend on it.
   */
  hasLedger: boolean
  /** The standard to which a ledger is being moved. */
  applying: StandardType | null
  onApply: () => void
  onMaintain: () => void
}

/** One of the two standards: how large its chart is, and what the agency has added to it. */
export function StandardCard({
  standardType,
  summary,
  template,
  isCurrent,
  hasLedger,
  applying,
  onApply,
  onMaintain,
}: StandardCardProps) {
  const { updatedAt, entryCount } = template
  // Tells the card being applied from the other. If `applying` is 'npo', the npo card is busy and
  // the enterprise card is disabled, so a second move cannot start from there.
  const isApplying = applying === standardType
  // `??` replaces only a missing value, so a count of 0 is shown as 0. The titles serve as keys
  // below and must differ from each other.
  const figures = [
    ['系统科目总数', summary?.subjectCount ?? '-'],
    ['系统一级科目数', summary?.topLevelCount ?? '-'],
    ['自定义一级科目', entryCount],
    ['最近导入', updatedAt ? new Date(updatedAt).toLocaleDateString('zh-CN') : '未导入'],
  ]
  return (
    <section
      aria-label={STANDARD_LABEL[standardType]}
      className="flex flex-col gap-3 rounded-panel border border-edge p-4"
    >
      <header>
        <div className="flex h-[22px] items-center justify-between gap-2">
          <h3 className="truncate font-semibold">{STANDARD_LABEL[standardType]}</h3>
          {isCurrent && <Badge tone="current">当前使用</Badge>}
        </div>
        <p className="text-note text-muted">{STANDARD_DESCRIPTION[standardType]}</p>
      </header>
      <dl className="grid grid-cols-4 gap-2">
        {figures.map(([title, value]) => (
          <div key={title}>
            <dt className="text-note whitespace-nowrap text-muted">{title}</dt>
            <dd className="text-[16px] leading-6 font-semibold">{value}</dd>
          </div>
        ))}
      </dl>
      <ul className="text-muted">
        {[...TEMPLATE_HIGHLIGHTS[standardType], '自定义一级科目模板仅影响新建账套与空账套模板重建'].map(
          (line) => (
            <li key={line}>• {line}</li>
          ),
        )}
      </ul>
      <div className="mt-auto flex gap-2">
        <Button
          disabled={!hasLedger || isCurrent || (applying !== null && !isApplying)}
          busy={isApplying}
          busyText="应用中..."
          onClick={onApply}
        >
          {isCurrent ? '当前已应用' : '应用此模板'}
        </Button>
        <Button onClick={onMaintain}>模板维护</Button>
      </div>
    </section>
  )
}
