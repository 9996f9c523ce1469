/*
 * Draws the bar above the tabs, where the user changes ledger and accounting period, opens the
 * preferences and signs out. Ledger and period are read from the ledger store, and changes go out
 * through `switchLedger` and `switchPeriod`. If a change of period is refused, the reason appears
 * as a notice under the bar.
 */
import type { UserOutput } from '../../shared/contracts/requests/auth.ts'
import { LedgerActions } from '../features/ledgers/LedgerActions.tsx'
import { describeLedger } from '../state/ledgers/ledgerChoice.ts'
import { useLedgerStore } from '../state/ledgers/ledgerStore.ts'
import { hasPermissionAccess } from '../state/workspace/modules.ts'
import { useUIStore } from '../state/workspace/uiStore.ts'
import { Button, MonthField, Notice, Select, switchLedger } from '../ui/index.ts'
import { signOut } from './signOut.ts'
import { usePeriodSwitch } from './usePeriodSwitch.ts'

/**
 * Value of the entry 未选择. It must not equal the id of a real ledger, as both share one list of
 * options.
 */
const NO_LEDGER = 0

/**
 * The ledger select is there for every user, but the ledger actions need access to
 * `ledger_settings`. The sign-out button shows the real name, then the username, then 当前用户; an
 * empty text counts as missing.
 */
export function Header({ user }: { user: UserOutput }) {
  const currentPeriod = useLedgerStore((state) => state.currentPeriod)
  const openTab = useUIStore((state) => state.openTab)
  // The field shows the period of the store, not the one just picked, and `refusal` is drawn for
  // as long as it holds a text.
  const { switchPeriod, refusal } = usePeriodSwitch(user)
  return (
    <>
      <header className="flex h-12 shrink-0 items-center gap-2 border-b border-line px-2 select-none wide:px-3">
        <h1 className="sr-only">Zelk Accounting 主界面</h1>
        {/* biome-ignore lint/a11y/useSemanticElements: a fieldset draws a frame of its own */}
        <div role="group" aria-label="账套切换" className="flex min-w-0 items-center gap-1 wide:gap-2">
          <span className="shrink-0 text-muted">账套：</span>
          <LedgerSelect />
          {hasPermissionAccess(user, 'ledger_settings') && (
            // In a small window the words alone have room.
            <div className="flex shrink-0 items-center max-wide:[&_button]:px-1.5 max-wide:[&_svg]:hidden">
              <LedgerActions />
            </div>
          )}
        </div>
        <span className="h-5 w-px shrink-0 bg-line" />
        {/* biome-ignore lint/a11y/useSemanticElements: as above */}
        <div
          role="group"
          aria-label="会计期间切换"
          className="flex shrink-0 items-center gap-1 wide:gap-2 wide:px-1"
        >
          <span className="text-muted">会计期间：</span>
          <MonthField
            aria-label="选择会计期间"
            actsAtOnce
            value={currentPeriod}
            onValueChange={switchPeriod}
          />
        </div>
        <div className="ml-auto flex shrink-0 items-center">
          <Button
            kind="quiet"
            className="max-wide:px-2"
            onClick={() =>
              openTab({ id: 'my-preferences', title: '我的偏好', componentType: 'MyPreferences' })
            }
          >
            我的偏好
          </Button>
          <Button kind="quiet" className="max-wide:px-2" onClick={signOut}>
            <span className="flex whitespace-pre">
              <span className="max-w-[100px] truncate wide:max-w-[180px]">
                {user.realName || user.username || '当前用户'}
              </span>
              {' | 退出登录'}
            </span>
          </Button>
        </div>
      </header>
      {refusal && (
        <Notice tone="waiting" className="shrink-0 rounded-none! border-b border-line">
          {refusal}
        </Notice>
      )}
    </>
  )
}

/**
 * Subscribes to the ledgers itself, so the header need not pass them down.
 */
function LedgerSelect() {
  const ledgers = useLedgerStore((state) => state.ledgers)
  const currentLedger = useLedgerStore((state) => state.currentLedger)
  const options = ledgers.map((ledger) => ({ value: ledger.id, label: describeLedger(ledger) }))
  // The entry 未选择 is put first even when there are no ledgers, so a missing current ledger still
  // has an option to match.
  return (
    <Select
      aria-label="选择账套"
      actsAtOnce
      className="w-[232px] min-w-[140px] shrink wide:w-[300px]"
      value={currentLedger?.id ?? NO_LEDGER}
      options={[{ value: NO_LEDGER, label: '未选择' }, ...options]}
      onValueChange={switchLedger}
    />
  )
}
