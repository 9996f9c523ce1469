/*
 * Shows the form from which a statement is generated, and opens the stored result in a dialog. The
 * tab's component type is turned into a report type, which decides the month fields and whether
 * last year's amounts can be chosen. The workspace hook owns the form, the requests and the
 * result; the page only passes on changes and clicks. Export and preview stay disabled until there
 * is a result.
 */
import { useLedgerStore } from '../../state/ledgers/ledgerStore.ts'
import type { WorkspacePageProps } from '../../state/workspace/tabs.ts'
import {
  Button,
  Checkbox,
  EmptyState,
  Field,
  MessageLine,
  MonthField,
  Page,
  PageHead,
  Toolbar,
} from '../../ui/index.ts'
import { OutputButtons } from './OutputButtons.tsx'
import { ReportDetailDialog } from './ReportDetailDialog.tsx'
import { getReportTypeByComponent } from './reportTypes.ts'
import { useReportWorkspace } from './useReportWorkspace.ts'

/**
 * The first word of each pair is a key of the workspace's form: it reads the field's value and
 * names the field that a change sets. It must therefore match the form exactly.
 */
const ONE_MONTH = {
  fields: [['month', '报表月份']],
  hint: '按月份生成静态报表；实际取数截至所选月份最后一天。生成后会弹出独立报表查看框。',
} as const

const RANGE = {
  fields: [
    ['startPeriod', '起始月份'],
    ['endPeriod', '结束月份'],
  ],
  hint: '按起始月份和结束月份生成动态报表；实际取数范围为起始月份 1 日至结束月份最后 1 日。生成后会弹出独立报表查看框。',
} as const

/** Generates and stores the statement that its tab is named after. */
export function ReportWorkspacePage({ title, componentType }: WorkspacePageProps) {
  // The ledger's id and the component type together make the key below, so a change of either one
  // starts with a fresh form and no result.
  const ledgerId = useLedgerStore((state) => state.currentLedger?.id)
  // Each ledger gets a screen of its own: an answer for the one before finds nobody to show it.
  return <LedgerWorkspace key={`${ledgerId} ${componentType}`} title={title} componentType={componentType} />
}

function LedgerWorkspace({ title, componentType }: Pick<WorkspacePageProps, 'title' | 'componentType'>) {
  const ledger = useLedgerStore((state) => state.currentLedger)
  const period = useLedgerStore((state) => state.currentPeriod)
  // A component type that is not recognised can give null here. The page still draws, and
  // planGeneration is where a null type is refused.
  const reportType = getReportTypeByComponent(componentType)
  const workspace = useReportWorkspace({ reportType, ledgerId: ledger?.id, period })
  const { form, detail, change, exportingFormat } = workspace
  // Only the balance sheet is drawn up as of one month. Every other type, null included, gets the
  // two fields of a range.
  const months = reportType === 'balance_sheet' ? ONE_MONTH : RANGE

  // The preview is switched off here during an export, because OutputButtons by itself disables
  // only the other format. The count is 1 or 0, so the batch wording never appears on this page.
  // The hint below the message stays in place after generating, since the result is shown in the
  // dialog.
  return (
    <Page>
      <PageHead
        title={title}
        note={
          <>
            {`当前账套：${ledger?.name ?? '未选择'} | 会计期间：${period || '未选择'}`}
            <br />
            点击“生成并保存”后，会把当前期间的报表快照写入报表查询清单，便于后续筛选和复核。
          </>
        }
      />
      <Toolbar className="gap-x-4!">
        {months.fields.map(([field, label]) => (
          <Field key={field} inline label={label}>
            <MonthField value={form[field]} onValueChange={(month) => change({ [field]: month })} />
          </Field>
        ))}
        <Checkbox
          checked={form.includeUnposted}
          onCheckedChange={(includeUnposted) => change({ includeUnposted })}
        >
          未记账凭证
        </Checkbox>
        {reportType === 'cashflow_statement' && (
          <Checkbox
            checked={form.showCashflowPreviousAmount}
            onCheckedChange={(showCashflowPreviousAmount) => change({ showCashflowPreviousAmount })}
          >
            显示上年金额
          </Checkbox>
        )}
      </Toolbar>
      <p className="text-note text-muted">
        默认仅统计已记账凭证。刚保存但未记账的凭证如果需要立即体现在报表里，请勾选“未记账凭证”，或先去“凭证管理”完成记账。
      </p>
      <Toolbar>
        <Button
          kind="primary"
          busy={workspace.isGenerating}
          busyText="生成中..."
          onClick={workspace.generate}
        >
          生成并保存
        </Button>
        <OutputButtons
          count={detail ? 1 : 0}
          exportingFormat={exportingFormat}
          isPreviewDisabled={exportingFormat !== null}
          onPreview={workspace.preview}
          onExport={workspace.exportAs}
        />
      </Toolbar>
      <MessageLine className="shrink-0 wrap-anywhere" message={workspace.message} />
      <EmptyState className="flex-1 rounded-panel border border-line">{months.hint}</EmptyState>
      {detail && (
        <ReportDetailDialog
          open={workspace.isDetailOpen}
          subtitle="生成报表后弹出的独立查看框"
          detail={detail}
          renderOptions={workspace.renderOptions}
          onClose={workspace.closeDetail}
        />
      )}
    </Page>
  )
}
