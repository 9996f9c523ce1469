/*
 * Shows the rule table in a large dialog whose height follows the window. The props that steer the
 * dialog are taken out here, and the rest, which are the chart, the targets, the disabled flag and
 * onChange, go to the table as they are. The dialog keeps no copy of its own: a choice leaves
 * through onChange as a new map and shows once the caller passes that map in again.
 */
import type { CarryForwardChart } from '../../../../shared/subjects/carryForwardChart.ts'
import { Button, DialogPanel, Root } from '../../../ui/index.ts'
import { RuleTable } from './RuleTable.tsx'
import type { Targets } from './ruleDraft.ts'

interface RuleEditorProps {
  open: boolean
  chart: CarryForwardChart
  targets: Targets
  disabled: boolean
  onChange: (targets: Targets) => void
  /**
   * Runs for the cancel button and when the dialog itself reports that it is closing; a report of
   * opening is ignored.
   */
  onClose: () => void
  /**
   * Runs for the primary button. It doesn't call onClose as well, so closing after applying is up
   * to the caller.
   */
  onApply: () => void
}

/** The rules with the whole height of the window, in a copy that reaches the page only when it is applied. */
export function RuleEditor({ open, onClose, onApply, ...table }: RuleEditorProps) {
  return (
    <Root open={open} onOpenChange={(isOpen) => !isOpen && onClose()}>
      <DialogPanel
        size="large"
        className="h-[calc(100vh-48px)]!"
        title="期末结转规则自定义编辑"
        description="在独立交互框中逐个维护每个末级损益科目的期末结转规则。点击“应用到页面草稿”后，再回到主页面使用“保存规则”统一提交到账套。"
        footer={
          <>
            <Button onClick={onClose}>取消</Button>
            <Button kind="primary" onClick={onApply}>
              应用到页面草稿
            </Button>
          </>
        }
      >
        <RuleTable
          aria-label="自定义结转规则"
          titles={{ target: '期末结转目标', state: '状态' }}
          {...table}
        />
      </DialogPanel>
    </Root>
  )
}
