/*
 * Shows one subject in a dialog as a list of labels and values, without a way to change it. The
 * caller decides whether the dialog is open and which subject it shows; the chart turns the
 * subject's category and parent code into readable text.
 */
import type { ReactNode } from 'react'
import { getSubjectCategoryLabel } from '../../../shared/accountingStandards.ts'
import type { SubjectRow } from '../../../shared/contracts/requests/subject.ts'
import { Badge, Button, DialogPanel, Notice, Root } from '../../ui/index.ts'
import { describeParent, getAuxiliaryDisplayItems, getBalanceDirectionLabel } from './subjectTexts.ts'
import type { SubjectChart } from './useSubjectChart.ts'

export interface SubjectDetailsProps {
  open: boolean
  onClose: () => void
  /**
   * May be undefined while the dialog is open, for instance when its id is no longer in the chart;
   * a line asking for a choice then takes the place of the list.
   */
  subject: SubjectRow | undefined
  chart: SubjectChart
}

/** All that is known of one subject, to read. */
export function SubjectDetails({ open, onClose, subject, chart }: SubjectDetailsProps) {
  // Root reports opening as well as closing. Just the closing is passed on, since opening is
  // settled by the caller's `open`.
  return (
    <Root open={open} onOpenChange={(isOpen) => !isOpen && onClose()}>
      <DialogPanel title="科目详情" footer={<Button onClick={onClose}>关闭</Button>}>
        {subject ? (
          <>
            <dl className="grid grid-cols-2 gap-x-4 gap-y-3.5">
              <Detail label="科目编码">{subject.code}</Detail>
              <Detail label="科目名称">{subject.name}</Detail>
              <Detail label="科目类别">
                {getSubjectCategoryLabel(chart.standard ?? '', subject.category)}
              </Detail>
              <Detail label="余额方向">{getBalanceDirectionLabel(subject.balance_direction)}</Detail>
              <Detail label="科目属性">{subject.is_system === 1 ? '系统科目' : '自定义科目'}</Detail>
              <Detail label="上级科目">{describeParent(subject.parent_code, chart.subjectByCode)}</Detail>
              <Detail label="辅助项">
                <AuxiliaryChips subject={subject} />
              </Detail>
              <Detail label="现金流量科目">{subject.is_cash_flow === 1 ? '是' : '否'}</Detail>
            </dl>
            {subject.is_system === 1 && (
              <Notice tone="neutral">
                系统科目遵循当前会计准则模板，编码和名称不可修改；本页仍可为其配置辅助项和现金流量标记。
              </Notice>
            )}
          </>
        ) : (
          <p className="text-muted">请选择科目查看详情</p>
        )}
      </DialogPanel>
    </Root>
  )
}

/**
 * Has to stand inside the `dl`, where the `div` keeps a label and its value together as one cell
 * of the grid.
 */
function Detail({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="min-w-0">
      <dt className="text-note text-muted">{label}</dt>
      <dd className="mt-0.5 wrap-anywhere">{children}</dd>
    </div>
  )
}

function AuxiliaryChips({ subject }: { subject: SubjectRow }) {
  const items = getAuxiliaryDisplayItems(subject)
  // Without items a plain text is returned, so the row doesn't stay blank.
  if (items.length === 0) return '未启用辅助项'
  return (
    <span className="flex flex-wrap gap-1">
      {items.map(({ key, label }) => (
        <Badge key={key}>{label}</Badge>
      ))}
    </span>
  )
}
