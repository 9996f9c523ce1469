/*
 * Renders the filters of a book and the buttons that run its query. Values come from the session's
 * store and go back through setFilters; submitting the form or pressing the full-screen button
 * calls executeQuery. The book itself supplies the subject controls and decides whether the
 * balance filters appear.
 */
import { Search } from 'lucide-react'
import type { FormEvent, ReactNode } from 'react'
import { useStore } from 'zustand'
import { getPeriodDateRange } from '../../../../shared/periods.ts'
import { useLedgerStore } from '../../../state/ledgers/ledgerStore.ts'
import { Button, Checkbox, DateField, Field, useLate } from '../../../ui/index.ts'
import type { BookRow } from './book.ts'
import type { BookSession } from './bookSession.ts'
import { ScaledFilterRow } from './ScaledFilterRow.tsx'

/** Changing a filter asks for nothing: only the buttons do. */
export function BookFilterForm<Row extends BookRow>({
  session: { book, store, setFilters, executeQuery },
  outputButtons,
}: {
  session: BookSession<Row>
  outputButtons: ReactNode
}) {
  const { filters, lists, pending } = useStore(store)
  const isLoadingLong = useLate(pending !== '')
  // There may be no current period; the month button is then disabled and takeMonth leaves the
  // dates alone.
  const month = getPeriodDateRange(useLedgerStore((state) => state.currentPeriod))

  function submit(event: FormEvent) {
    // Without this the browser would submit the form itself and load the page anew. Enter in a
    // date field comes through here as well, as a plain query; the full-screen button passes true
    // instead.
    event.preventDefault()
    void executeQuery()
  }

  function takeMonth() {
    // Both ends are set in one call, so no state arises with the new start beside the old end. The
    // message is cleared too, as it may be about the dates just replaced.
    if (month) setFilters({ startDate: month.min, endDate: month.max })
    store.setState({ message: null })
  }

  return (
    <form onSubmit={submit} className="shrink-0">
      <ScaledFilterRow>
        <Field inline label="从">
          <DateField
            strict
            value={filters.startDate}
            onValueChange={(startDate) => setFilters({ startDate })}
          />
        </Field>
        <Field inline label="到">
          <DateField strict value={filters.endDate} onValueChange={(endDate) => setFilters({ endDate })} />
        </Field>
        <Button type="submit" kind="primary" icon={Search}>
          {isLoadingLong ? '查询中...' : '查询'}
        </Button>
        {book.hasBalanceFilters && (
          <Button disabled={!month} onClick={takeMonth}>
            本月
          </Button>
        )}
        <Button onClick={() => executeQuery(true)}>{isLoadingLong ? '查询中...' : '全屏查看'}</Button>
        {outputButtons}
      </ScaledFilterRow>
      <ScaledFilterRow>
        <book.Choices filters={filters} lists={lists} onChange={setFilters} />
      </ScaledFilterRow>
      <ScaledFilterRow>
        <Checkbox
          checked={filters.includeUnpostedVouchers}
          onCheckedChange={(includeUnpostedVouchers) => setFilters({ includeUnpostedVouchers })}
        >
          未记账凭证
        </Checkbox>
        {book.hasBalanceFilters && (
          <Checkbox
            checked={filters.includeZeroBalance}
            onCheckedChange={(includeZeroBalance) => setFilters({ includeZeroBalance })}
          >
            显示无余额科目
          </Checkbox>
        )}
      </ScaledFilterRow>
    </form>
  )
}
