/*
 * Shows whether the working period is closed and offers the two opposite actions, closing and
 * reopening. `usePeriodClose` supplies the status, the permission to act and the name of the
 * action under way, and from these the component decides which button can be pressed. Vouchers
 * that are still pending are listed in a notice above the buttons.
 */
import { Lock, LockOpen } from 'lucide-react'
import { type LedgerRow, useLedgerStore } from '../../state/ledgers/ledgerStore.ts'
import {
  Button,
  formatTime,
  MessageLine,
  Notice,
  Page,
  PageHead,
  useFocusReturn,
  useTabPanel,
} from '../../ui/index.ts'
import { buildPendingVoucherMessage, isYearEnd } from './close/closeTexts.ts'
import { usePeriodClose } from './close/usePeriodClose.ts'
import { Fact, Facts } from './Facts.tsx'

/** Closes the working period of the current ledger, or opens it again. */
export function PeriodClose() {
  const ledger = useLedgerStore((state) => state.currentLedger)
  // Only the ledger is in the key, so state is dropped on a change of ledger; a change of period
  // reaches the hook as a new argument instead.
  return <LedgerClose key={ledger?.id} ledger={ledger} />
}

function LedgerClose({ ledger }: { ledger: LedgerRow | null }) {
  const period = useLedgerStore((state) => state.currentPeriod)
  // `sending` is null at rest and otherwise holds 结账 or 反结账, so it tells which of the two buttons
  // is busy.
  const { status, canOperate, sending, message, close, reopen } = usePeriodClose(ledger, period)
  useFocusReturn(sending !== null, useTabPanel())
  // A status that is not there yet counts as not closed, so the page then reads 未结账.
  const isClosed = status?.is_closed === 1
  const pendingVouchers = buildPendingVoucherMessage(status)

  // While an action runs, `sending` alone decides: its own button stays enabled to show the busy
  // text and the other one is disabled. At rest the status decides, so in a closed period with
  // `canOperate` true only 反结账 can be pressed.
  return (
    <Page>
      <PageHead title="结账" note="结账后当前期间凭证将进入冻结状态，若需恢复编辑必须先反结账。" />
      <Facts className="shrink-0 gap-y-2 py-4">
        <Fact label="当前会计期间：">{period || '未选择'}</Fact>
        <Fact label="结账状态：">
          {isClosed ? <span className="text-good">已结账</span> : '未结账'}
          {status?.closed_at && (
            <span className="font-normal text-muted">（{formatTime(status.closed_at)}）</span>
          )}
        </Fact>
        {isYearEnd(period) && (
          <p className="text-muted">年末结账后系统会自动将上一年年末数带入下一年期初数。</p>
        )}
      </Facts>
      {pendingVouchers && (
        <Notice tone="waiting" className="shrink-0">
          <span className="block max-h-52 overflow-y-auto">{pendingVouchers}</span>
        </Notice>
      )}
      <MessageLine className="shrink-0" message={message} />
      <div className="sticky bottom-0 mt-auto flex justify-end gap-2 self-end">
        <Button
          large
          icon={LockOpen}
          disabled={sending ? sending !== '反结账' : !canOperate || !isClosed}
          busy={sending === '反结账'}
          busyText="处理中..."
          onClick={reopen}
        >
          反结账
        </Button>
        <Button
          large
          kind="primary"
          icon={Lock}
          disabled={sending ? sending !== '结账' : !canOperate || isClosed}
          busy={sending === '结账'}
          busyText="处理中..."
          onClick={close}
        >
          {isClosed ? '已结账' : '执行结账'}
        </Button>
      </div>
    </Page>
  )
}
