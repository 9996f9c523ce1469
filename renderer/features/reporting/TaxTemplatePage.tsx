/*
 * Lets the user edit and save the taxpayer number of the current ledger, choose a period and a
 * folder, and export the tax template. The declaration hook holds the form and names the one
 * running task, from which the page works out what is busy or disabled. Export is open to
 * non-profit ledgers only, while the number can be saved for other ledgers too.
 */
import { FolderOpen } from 'lucide-react'
import { useRef } from 'react'
import { useLedgerStore } from '../../state/ledgers/ledgerStore.ts'
import { useUnsaved } from '../../state/workspace/editNotices.ts'
import type { WorkspacePageProps } from '../../state/workspace/tabs.ts'
import {
  Button,
  EmptyState,
  Field,
  MessageLine,
  Page,
  PageHead,
  TextInput,
  Toolbar,
  useFocusReturn,
} from '../../ui/index.ts'
import { DeclarationPeriodFields } from './tax/DeclarationPeriodFields.tsx'
import { useTaxDeclaration } from './tax/useTaxDeclaration.ts'

/**
 * Used both as the input's id and in the selector given to useUnsaved, so the two cannot drift
 * apart.
 */
const NUMBER_FIELD_ID = 'taxpayer-number'

/** Keeps a ledger's taxpayer number, and exports a non-profit's filled declaration form. */
export function TaxTemplatePage({ title }: WorkspacePageProps) {
  const ledger = useLedgerStore((state) => state.currentLedger)
  const period = useLedgerStore((state) => state.currentPeriod)
  const declaration = useTaxDeclaration(ledger, period)
  const { form, running, isChanged } = declaration
  const isBusy = running !== null
  const isNonProfit = ledger?.standard_type === 'npo'
  // While saving, the button shows busy and is not disabled as well. Otherwise it needs a ledger,
  // a changed number and no other task: with running at 'choose' it is disabled, and with null and
  // a changed number it is enabled.
  const cannotSave = running !== 'save' && (isBusy || !ledger || !isChanged)
  // A changed number is reported as unsaved only for a non-profit ledger. The call stands outside
  // any condition, as hooks must, and the condition goes in as a value.
  useUnsaved('税务模板 · 纳税人识别号', isNonProfit && isChanged, isBusy, `#${NUMBER_FIELD_ID}`)

  const numberField = useRef<HTMLInputElement>(null)
  // The number field is disabled during a task, and a disabled control cannot hold the focus. The
  // field is passed as a function because the ref is still null on the first render.
  const rememberFocus = useFocusReturn(isBusy, () => numberField.current)

  // The page catches focus from all its controls, since React's onFocus bubbles. The export button
  // shows busy during any task, whereas the save and folder buttons do so only during their own.
  return (
    <Page onFocus={rememberFocus}>
      <PageHead
        title={title}
        note={`当前账套：${ledger?.name ?? '未选择'} | 会计期间：${period || '未选择'}`}
      />
      <Toolbar>
        <Field inline label="纳税人识别号/统一社会信用代码">
          <TextInput
            ref={numberField}
            id={NUMBER_FIELD_ID}
            className="w-[260px]"
            value={declaration.typedNumber}
            disabled={isBusy || !ledger}
            onValueChange={declaration.setTypedNumber}
          />
        </Field>
        <Button busy={running === 'save'} disabled={cannotSave} onClick={declaration.save}>
          保存纳税人识别号
        </Button>
      </Toolbar>
      <DeclarationPeriodFields form={form} disabled={isBusy} onChange={declaration.change} />
      <div className="flex shrink-0 items-center gap-3 rounded-panel border border-line bg-ground px-3 py-2">
        <div className="min-w-0 flex-1">
          <p className="text-note text-muted">输出目录</p>
          <p className="wrap-anywhere">{form.directoryPath || '使用上次选择的目录'}</p>
        </div>
        <Button
          icon={FolderOpen}
          busy={running === 'choose'}
          disabled={isBusy && running !== 'choose'}
          onClick={declaration.chooseDirectory}
        >
          选择目录
        </Button>
      </div>
      <Toolbar>
        <Button
          kind="primary"
          busy={isBusy}
          busyText="处理中..."
          disabled={!isNonProfit}
          onClick={declaration.exportTemplate}
        >
          导出税务模板
        </Button>
      </Toolbar>
      <MessageLine className="shrink-0 wrap-anywhere" message={declaration.message} />
      <EmptyState className="flex-1 rounded-panel border border-line">
        {isNonProfit ? '导出文件保留税务模板原有表式。' : '请切换到民间非营利组织账套。'}
      </EmptyState>
    </Page>
  )
}
