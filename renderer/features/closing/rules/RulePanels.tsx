/*
 * Draws three panels: facts about the ledger and its chart, the note on allowed targets, and a
 * select with a button that puts one target into all rules. The choice is held here until the
 * button hands it to onApplyToAll; changing the rules is the caller's work. Wording that depends
 * on the accounting standard comes from getRuleTexts.
 */
import { useState } from 'react'
import type { CarryForwardChart } from '../../../../shared/subjects/carryForwardChart.ts'
import { Button, Select } from '../../../ui/index.ts'
import { Fact, Facts } from '../Facts.tsx'
import { listTargetOptions } from './RuleTable.tsx'
import { getRuleTexts } from './ruleTexts.ts'

interface RulePanelsProps {
  ledgerName: string
  chart: CarryForwardChart
  /**
   * Comes from the caller, while the number of sources is read from the chart, so the two figures
   * can differ.
   */
  savedCount: number
  disabled: boolean
  /** It is called with the empty text when no target is chosen. */
  onApplyToAll: (target: string) => void
}

/** The ledger, its targets, and one target for all rules at once. */
export function RulePanels({ ledgerName, chart, savedCount, disabled, onApplyToAll }: RulePanelsProps) {
  const texts = getRuleTexts(chart.standardType)
  // A choice lasts until the chart is read again.
  const [batch, setBatch] = useState({ chart, target: '' })
  // The choice is stored with the chart it was made for, and charts are compared as objects, not
  // by content. After 3101 was chosen, a new chart object makes this '' in the very same render,
  // so no effect is needed to reset the state and a code from the former chart isn't passed on.
  const batchTarget = batch.chart === chart ? batch.target : ''
  return (
    <div className="grid shrink-0 grid-cols-[5fr_4fr_6fr] gap-3">
      <Facts>
        <Fact label="当前账套：">{ledgerName}</Fact>
        <Fact label="账套类型：">{texts.ledgerType}</Fact>
        <Fact label={`${texts.source}：`}>{chart.sources.size}</Fact>
        <Fact label="已保存规则：">{savedCount}</Fact>
      </Facts>
      <Facts>
        <Fact label="可选结转目标：">{chart.targets.size}</Fact>
        <p className="text-note text-muted">{texts.targetNote}</p>
      </Facts>
      <Facts>
        <p className="text-note text-muted">批量应用同一目标科目时，可先选择科目再一键写入全部规则。</p>
        <div className="flex min-w-0 gap-2">
          <Select
            aria-label="批量目标科目"
            className="min-w-0 flex-1"
            value={batchTarget}
            options={listTargetOptions(chart, '请选择批量目标科目')}
            disabled={disabled || chart.targets.size === 0}
            onValueChange={(target) => setBatch({ chart, target })}
          />
          <Button disabled={disabled || chart.sources.size === 0} onClick={() => onApplyToAll(batchTarget)}>
            应用到全部
          </Button>
        </div>
      </Facts>
    </div>
  )
}
