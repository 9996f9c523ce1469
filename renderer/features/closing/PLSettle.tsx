/*
 * Previews the closing entries for the chosen ledger and period and has them written on request.
 * The outer component collects ledger, period and the choice about unposted vouchers into one
 * scope, and `useSettlement` turns that scope into the preview, the messages and the two actions.
 * Executing is possible only when a finished preview allows it.
 */
import { RefreshCw } from 'lucide-react'
import { useLedgerStore } from '../../state/ledgers/ledgerStore.ts'
import { useLedgerState } from '../../state/ledgers/useLedgerState.ts'
import {
  BusyState,
  Button,
  Checkbox,
  MessageLine,
  Notice,
  Page,
  PageHead,
  useFocusReturn,
  useLate,
  useTabPanel,
} from '../../ui/index.ts'
import { SettleSummary } from './settle/SettleSummary.tsx'
import { ExistingVouchers, PreviewEntries } from './settle/SettleTables.tsx'
import { type SettlementScope, useSettlement } from './settle/useSettlement.ts'

/** Shows the voucher that carries the working period's profit and loss forward, and writes it. */
export function PLSettle() {
  const ledger = useLedgerStore((state) => state.currentLedger)
  const period = useLedgerStore((state) => state.currentPeriod)
  // Kept above the keyed component, so a remount for another period does not by itself reset the
  // box.
  const [includeUnpostedVouchers, setIncludeUnposted] = useLedgerState(false)
  // Another ledger or period starts with fresh state, so a preview is not carried over to a period
  // it does not belong to. The box is left out of the key: ticking it changes the scope but keeps
  // the component and its focus.
  return (
    <Settlement
      key={`${ledger?.id} ${period}`}
      scope={{ ledger, period, includeUnpostedVouchers }}
      onIncludeUnposted={setIncludeUnposted}
    />
  )
}

interface SettlementProps {
  scope: SettlementScope
  onIncludeUnposted: (isIncluded: boolean) => void
}

function Settlement({ scope, onIncludeUnposted }: SettlementProps) {
  const { ledger, period, includeUnpostedVouchers } = scope
  // `canLoad` governs the box and the refresh button, while the execute button depends on the
  // preview's own `canExecute`.
  const { preview, message, canLoad, isLoading, isExecuting, reload, execute } = useSettlement(scope)
  // Covers both kinds of work, since either can disable the control that has the focus.
  useFocusReturn(isLoading || isExecuting, useTabPanel())
  // A box that is switched off loses the focus: a quick load leaves it on.
  const isSlow = useLate(isLoading)

  // The large busy display appears only while there is no preview yet; during later loads an
  // existing preview stays in view and its table is told of the loading. A missing preview counts
  // as not executable, and a running execution keeps its button enabled to show the busy text.
  return (
    <Page>
      <PageHead
        title="期末损益结转"
        note="默认仅统计当前会计期间内已记账且非结转凭证；勾选“未记账凭证”后，扩大到当前期间全部状态的非结转凭证。"
        actions={
          <>
            <Checkbox
              className="mr-2"
              checked={includeUnpostedVouchers}
              disabled={!canLoad || isSlow || isExecuting}
              onCheckedChange={onIncludeUnposted}
            >
              未记账凭证
            </Checkbox>
            <Button
              icon={RefreshCw}
              disabled={!canLoad || isExecuting}
              busy={isLoading && !isExecuting}
              busyText="刷新中..."
              onClick={reload}
            >
              刷新预览
            </Button>
            <Button
              kind="primary"
              disabled={!isExecuting && (isLoading || !preview?.canExecute)}
              busy={isExecuting}
              busyText="执行中..."
              onClick={execute}
            >
              执行结转
            </Button>
          </>
        }
      />
      {!(ledger && period) && <Notice tone="neutral">请先选择账套和会计期间。</Notice>}
      <MessageLine className="-my-2 shrink-0" message={message} />
      {!preview && isLoading && <BusyState />}
      {ledger && preview && (
        <>
          <SettleSummary
            ledgerName={ledger.name}
            preview={preview}
            includesUnposted={includeUnpostedVouchers}
          />
          {preview.existingVouchers.length > 0 && <ExistingVouchers vouchers={preview.existingVouchers} />}
          <PreviewEntries preview={preview} isLoading={isLoading} />
        </>
      )}
    </Page>
  )
}
