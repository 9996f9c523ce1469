/*
 * Lets the user take in an original file by its path, choose a record from the list and work on it
 * in the detail panel. LedgerDocuments gets state and actions from one call of
 * useElectronicVouchers and hands them down; what the user does in the list and the detail goes
 * back through the functions of that hook. While an action runs, the path field, both buttons and
 * the list are switched off.
 */
import { FileInput, RefreshCw } from 'lucide-react'
import { type SubmitEvent, useRef } from 'react'
import { useLedgerStore } from '../../state/ledgers/ledgerStore.ts'
import { useAuthStore } from '../../state/user/authStore.ts'
import {
  Button,
  EmptyState,
  MessageLine,
  Page,
  PageHead,
  TextInput,
  useFocusReturn,
  useOpeningFocus,
} from '../../ui/index.ts'
import { RecordDetail } from './RecordDetail.tsx'
import { RecordList } from './RecordList.tsx'
import { useElectronicVouchers } from './useElectronicVouchers.ts'

const INTRODUCTION =
  '原件接收 → 核验 → 人工摘录复核 → 去重 → 预填或关联 → 留痕。 当前 PDF 仅支持完整性检查和有依据的人工核验，不提供自动验签、税务验真或 OCR；其他格式保留待核验。'

/** Invoices and bank documents on their way into the books. Another user or ledger begins the screen afresh. */
export function ElectronicVoucherPage() {
  // Picks out the id alone, so other changes to the ledger record don't draw the page again.
  const ledgerId = useLedgerStore((state) => state.currentLedger?.id)
  const userId = useAuthStore((state) => state.user?.id)
  // Stands after both store hooks, since React needs the same hooks on each render. The hooks that
  // need a ledger are in LedgerDocuments, which is mounted only with an id.
  if (ledgerId === undefined) return <EmptyState className="h-full">请先选择账套</EmptyState>
  // User 3 in ledger 7 gives the key '3:7'. When either part changes, React drops the component
  // with its state and mounts a new one, so nothing typed or chosen carries over. The colon keeps
  // user 1 with ledger 23 apart from user 12 with ledger 3.
  return <LedgerDocuments key={`${userId}:${ledgerId}`} ledgerId={ledgerId} />
}

function LedgerDocuments({ ledgerId }: { ledgerId: number }) {
  const screen = useElectronicVouchers(ledgerId)
  // inputs.selection is the key of the detail panel: a new value builds the panel afresh, along
  // with its scroll position and the state inside it.
  const { record, inputs, path, running } = screen
  const isBusy = running !== null
  // Serves both focus hooks. One gets the ref itself, the other a function that reads it when
  // called, because current is null until the field is mounted.
  const pathField = useRef<HTMLInputElement>(null)
  // A read that finds the record booked switches its controls off, too.
  const rememberFocus = useFocusReturn(isBusy || screen.isLoading, () => pathField.current)
  useOpeningFocus(pathField)

  function submit(event: SubmitEvent) {
    // Without this the browser would send the form itself and load the page anew.
    event.preventDefault()
    // The same test as on the submit button, so a path of blanks isn't received. The path isn't
    // passed along, as the hook holds it already.
    if (path.trim()) screen.receive()
  }

  return (
    <Page onFocus={rememberFocus}>
      <PageHead title="电子凭证" note={INTRODUCTION} />
      <div className="flex shrink-0 flex-col gap-2">
        <form className="flex items-center gap-2" onSubmit={submit}>
          <TextInput
            ref={pathField}
            name="sourcePath"
            aria-label="原件绝对路径"
            placeholder="原件绝对路径（支持 Windows 或 /mnt/盘符 路径）"
            value={path}
            onValueChange={screen.setPath}
            disabled={isBusy}
            className="flex-1"
          />
          <Button
            type="submit"
            kind="primary"
            icon={FileInput}
            busy={running === 'receive'}
            disabled={isBusy || !path.trim()}
          >
            接收原件
          </Button>
          <Button icon={RefreshCw} busy={running === 'refresh'} disabled={isBusy} onClick={screen.refresh}>
            刷新
          </Button>
        </form>
        <MessageLine className="wrap-anywhere" message={screen.message} />
      </div>
      <div className="@container min-h-0 flex-1">
        <div className="grid h-full grid-rows-2 gap-3 @3xl:grid-cols-[minmax(0,9fr)_minmax(0,10fr)] @3xl:grid-rows-1">
          <RecordList
            records={screen.records}
            selectedId={record?.id ?? null}
            disabled={isBusy}
            onSelect={screen.select}
          />
          <div key={inputs?.selection} className="min-h-0 overflow-y-auto rounded-panel border border-edge">
            {record && inputs ? (
              <RecordDetail
                ledgerId={ledgerId}
                record={record}
                inputs={inputs}
                running={running}
                onChange={screen.changeInputs}
                onStep={screen.runStep}
              />
            ) : (
              <EmptyState className="h-full">请选择原件记录</EmptyState>
            )}
          </div>
        </div>
      </div>
    </Page>
  )
}
