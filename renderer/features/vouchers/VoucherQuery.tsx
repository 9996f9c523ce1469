/*
 * Searches saved vouchers by date range and summary keyword and opens the one chosen. Each ledger
 * gets its own mounted query with its own store; the form writes filters into that store, runQuery
 * reads them there, and rows, progress and errors come back the same way. Effects bring in filters
 * from the tab's params, move untouched dates along with the calendar, and start a requested query
 * by themselves. They depend on their order: filters are settled before the automatic query runs.
 */
import { Search } from 'lucide-react'
import { type FormEvent, useEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { useLedgerStore } from '../../state/ledgers/ledgerStore.ts'
import { openVoucher } from '../../state/workspace/openVoucher.ts'
import type { WorkspacePageProps } from '../../state/workspace/tabs.ts'
import {
  Button,
  bad,
  DateField,
  Field,
  MessageLine,
  Page,
  PageHead,
  TextInput,
  useLate,
  useOpeningFocus,
  useToday,
} from '../../ui/index.ts'
import {
  getMonthToDate,
  getWholeYear,
  readPresets,
  type VoucherQueryTabParams,
} from './query/queryFilters.ts'
import { createQueryStore, runQuery } from './query/voucherSearch.ts'
import { VoucherTable, voucherColumn } from './VoucherTable.tsx'

type VoucherQueryProps = WorkspacePageProps & VoucherQueryTabParams

/** Finds saved vouchers by date and summary. Another ledger begins it afresh: nothing found before stays. */
export function VoucherQuery({
  title: _title,
  componentType: _type,
  isActive,
  ...params
}: VoucherQueryProps) {
  // Used as the key, so a change of ledger drops the store together with its rows and filters.
  const ledgerId = useLedgerStore((state) => state.currentLedger?.id)
  return <LedgerQuery key={ledgerId} isActive={isActive} params={params} />
}

function LedgerQuery({ isActive, params }: { isActive: boolean; params: VoucherQueryTabParams }) {
  const { autoQuery } = params
  const today = useToday()
  // The initializer runs once per mount, so later renders keep the same store and whatever was
  // typed into it.
  const [store] = useState(() => createQueryStore(readPresets(params, getMonthToDate(today))))
  const { rows, answered, pending, error, dateFrom, dateTo, keyword } = useStore(store)
  // An empty pending text means that no query is running. The button's label changes only when one
  // lasts, while the table is told at once.
  const isLoadingLong = useLate(pending !== '')
  // The params object is built anew whenever the parent renders, so its text is compared instead
  // of its identity.
  const request = JSON.stringify(params)
  // The last request that was queried automatically. It starts empty, which no JSON text of an
  // object equals, so the first request is always taken up.
  const followed = useRef('')
  const keywordField = useRef<HTMLInputElement>(null)
  useOpeningFocus(keywordField)

  // The default range last put forward, kept to tell untouched dates from changed ones.
  const usual = useRef(getMonthToDate(today))
  // Starts with the current request because the store was just created from it; the first run of
  // the effect below thus changes nothing.
  const applied = useRef(request)
  useEffect(() => {
    // Without this guard, any render with a new params object would overwrite the dates and
    // keyword the user has typed.
    if (applied.current !== request) store.setState(readPresets(params, getMonthToDate(today)))
    applied.current = request
  }, [store, request, params, today])
  useEffect(() => {
    // Read from the store rather than from the render, so the effect sees what the one above may
    // have just set and does not run on every edit.
    const { dateFrom, dateTo } = store.getState()
    // When 31 March turns into 1 April, an untouched 1 March to 31 March becomes 1 April to 1
    // April. With the start moved to 1 February, only the end moves on.
    const renewed = getMonthToDate(today)
    // An end that nobody has changed is today's, and such a start goes with it.
    if (dateTo === usual.current.dateTo)
      store.setState(dateFrom === usual.current.dateFrom ? renewed : { dateTo: renewed.dateTo })
    usual.current = renewed
  }, [store, today])
  useEffect(() => {
    // A tab in the background waits until it is shown. The request is noted before the query
    // starts, so returning to the tab does not repeat it.
    if (!autoQuery || !isActive || followed.current === request) return
    followed.current = request
    void runQuery(store)
  }, [store, autoQuery, isActive, request])

  function submit(event: FormEvent) {
    // Keeps the browser from submitting the form itself, which would reload the page.
    event.preventDefault()
    void runQuery(store)
  }

  return (
    <Page>
      <PageHead title="凭证查询" />
      <form onSubmit={submit} className="flex shrink-0 flex-wrap items-center gap-2">
        <Field inline label="从">
          <DateField value={dateFrom} onValueChange={(date) => store.setState({ dateFrom: date })} />
        </Field>
        <Field inline label="到">
          <DateField value={dateTo} onValueChange={(date) => store.setState({ dateTo: date })} />
        </Field>
        <Button
          title="将日期范围切换为本年 1 月 1 日到 12 月 31 日"
          onClick={() => store.setState({ ...getWholeYear(new Date()), error: '' })}
        >
          本年
        </Button>
        <TextInput
          ref={keywordField}
          aria-label="摘要关键字"
          placeholder="摘要关键字（模糊查询）"
          value={keyword}
          onValueChange={(text) => store.setState({ keyword: text })}
          className="w-[240px]"
        />
        <Button type="submit" kind="primary" icon={Search}>
          {isLoadingLong ? '查询中...' : '查询'}
        </Button>
      </form>
      <VoucherTable
        // The answer to another question is read from its beginning.
        key={answered}
        aria-label="查询结果"
        columns={COLUMNS}
        rows={rows}
        loading={pending !== ''}
        empty="暂无数据"
        onOpen={openVoucher}
      />
      <MessageLine message={error ? bad(error) : null} className="shrink-0" />
    </Page>
  )
}

/**
 * Built once for the module, so the table gets the same array on every render.
 */
const COLUMNS = [
  voucherColumn('date', '日期', 127),
  voucherColumn('label', '凭证号', 127),
  voucherColumn('status', '状态', 127),
  voucherColumn('debit', '借方发生额', 190),
  voucherColumn('credit', '贷方发生额', 190),
]
