/*
 * Draws the home page for the ledger in use, or a request to choose one when there is none. User,
 * ledger, period, shown year and a count of refreshes are joined into a key, and useYearOverview
 * passes on only an answer whose key still matches. That answer feeds the summary and the year
 * panel; until it arrives, the summary falls back to the ledger from the store.
 */
import { RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { useLedgerStore } from '../../state/ledgers/ledgerStore.ts'
import { useAuthStore } from '../../state/user/authStore.ts'
import { Button, EmptyState, localDate, Page, PageHead } from '../../ui/index.ts'
import { LedgerSummary } from './LedgerSummary.tsx'
import { Shortcuts } from './Shortcuts.tsx'
import { toPeriodYear, useShownYear } from './shownYear.ts'
import { useYearOverview } from './useYearOverview.ts'
import { YearPanel } from './YearPanel.tsx'

/** The first page that most users see: their ledger, the ways into the daily work, and how far each month is. */
export function Home({ isActive = true }: { isActive?: boolean }) {
  const ledger = useLedgerStore((state) => state.currentLedger)
  const currentPeriod = useLedgerStore((state) => state.currentPeriod)
  const userId = useAuthStore((state) => state.user?.id)
  const [refreshes, setRefreshes] = useState(0)
  const refresh = () => setRefreshes(refreshes + 1)

  // Without either period this is '', for which toPeriodYear takes the year of today.
  const period = currentPeriod || ledger?.current_period || ''
  const periodYear = toPeriodYear(period, localDate())
  // Another user, ledger or period year brings the shown year back to that of the period; another
  // month of the same year leaves the user's choice alone.
  const context = [userId, ledger?.id, periodYear].join()
  const [year, setYear] = useShownYear(context, periodYear)
  // The count of refreshes is not part of the request. It only makes the key new, so that the same
  // year is read again.
  const key = [context, period, year, refreshes].join()
  const { overview, error, isLoading } = useYearOverview({ ledger, year, key, isActive })

  return (
    <Page aria-label="账套首页">
      <PageHead
        caption="账套概览"
        title="首页"
        actions={
          <Button icon={RefreshCw} disabled={!ledger} busy={isLoading} busyText="刷新中…" onClick={refresh}>
            刷新
          </Button>
        }
      />
      {ledger ? (
        <>
          <LedgerSummary ledger={overview?.ledger ?? ledger} period={period} />
          <Shortcuts />
          <YearPanel
            year={year}
            periodYear={periodYear}
            onYearChange={setYear}
            period={period}
            months={overview?.months}
            error={error}
            onRetry={refresh}
          />
        </>
      ) : (
        <EmptyState className="flex-1">
          <span role="status" className="text-muted">
            请先选择账套；如暂无账套，请由有权限的用户新建或授权账套。
          </span>
        </EmptyState>
      )}
    </Page>
  )
}
