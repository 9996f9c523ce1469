/*
 * Lists the independent templates as cards, each with its base standard, description, entry count
 * and last save, or a hint when there are none. It keeps no state and hands the whole template
 * back when its button is pressed.
 */
import { STANDARD_LABEL } from '../../../shared/accountingStandards.ts'
import type { IndependentCustomSubjectTemplate } from '../../../shared/contracts/subjectTemplates.ts'
import { Button, formatTime } from '../../ui/index.ts'

export interface IndependentTemplatesProps {
  /**
   * Shown in the order received; nothing is sorted here, so the order is up to the caller. The ids
   * must be unique because they serve as keys.
   */
  templates: readonly IndependentCustomSubjectTemplate[]
  /**
   * Gets the template itself, so the caller can take both its id and its base standard to open the
   * editor.
   */
  onMaintain: (template: IndependentCustomSubjectTemplate) => void
}

/** The templates that stand by themselves, the latest saved first. */
export function IndependentTemplates({ templates, onMaintain }: IndependentTemplatesProps) {
  // A null description reads as not filled in and adds no tooltip. A template without a save time
  // says so, and no date is formatted.
  return (
    <section aria-label="自定义模板" className="flex flex-col gap-3">
      <header className="flex items-baseline gap-3">
        <h3 className="font-semibold">自定义模板</h3>
        <p className="text-note text-muted">独立于系统预设模板保存，可按名称单独维护。</p>
      </header>
      {templates.length === 0 && (
        <p className="rounded-panel border border-line p-7 text-center text-faint">
          还没有独立的自定义模板，点击顶部“自定义模板”可以新建。
        </p>
      )}
      <div className="grid grid-cols-2 gap-3 wide:grid-cols-3">
        {templates.map((template) => (
          <article key={template.id} className="flex flex-col gap-2 rounded-panel border border-edge p-4">
            <h4 className="truncate font-semibold" title={template.templateName}>
              {template.templateName}
            </h4>
            <div className="text-note text-muted">
              <p>基础口径：{STANDARD_LABEL[template.baseStandardType]}</p>
              <p className="line-clamp-2" title={template.templateDescription ?? undefined}>
                模板说明：{template.templateDescription ?? '未填写'}
              </p>
              <p>新增科目数：{template.entryCount}</p>
              <p>最近保存：{template.updatedAt ? formatTime(template.updatedAt) : '未保存'}</p>
            </div>
            <Button className="mt-auto self-start" onClick={() => onMaintain(template)}>
              模板维护
            </Button>
          </article>
        ))}
      </div>
    </section>
  )
}
