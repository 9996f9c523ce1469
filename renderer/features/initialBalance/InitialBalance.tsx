import { RefreshCw, Save, Search } from 'lucide-react'
import { useEffect, useEffectEvent, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import type { LedgerRow } from '../../../shared/contracts/requests/ledger.ts'
import { useLedgerStore } from '../../state/ledgers/ledgerStore.ts'
import { bridge } from '../../state/requests/bridge.ts'
import { useEditNotices } from '../../state/workspace/editNotices.ts'
import type { WorkspacePageProps } from '../../state/workspace/tabs.ts'
import {
  askToDiscard,
  Button,
  MessageLine,
  Page,
  PageHead,
  TextInput,
  useLate,
  usePageCommands,
} from '../../ui/index.ts'
import { OpeningGrid, type OpeningGridHandle } from './OpeningGrid.tsx'
import { OpeningTotalsLine } from './OpeningTotalsLine.tsx'
import { computeTargetPeriod, leavesTargetPeriod } from './openingPeriod.ts'
import { findFirstChange, findInvalidRow, openSheet } from './openingSheet.ts'
import { useOpeningSheet } from './useOpeningSheet.ts'

const EMPTY_SHEET = openSheet([])

/** The amounts with which the books of the current ledger begin, or those with which a later year does. */
export function InitialBalance({ isActive }: WorkspacePageProps) {
  const ledger = useLedgerStore((state) => state.currentLedger)
  const currentPeriod = useLedgerStore((state) => state.currentPeriod)
  const period = computeTargetPeriod(ledger?.start_period ?? '', currentPeriod)
  return (
    <OpeningBalances key={`${ledger?.id} ${period}`} ledger={ledger} period={period} isActive={isActive} />
  )
}

interface OpeningBalancesProps {
  ledger: LedgerRow | null
  period: string
  isActive: boolean
}

function OpeningBalances({ ledger, period, isActive }: OpeningBalancesProps) {
  const { sheet, work, message, type, refresh, save } = useOpeningSheet(ledger, period)
  const [keyword, setKeyword] = useState('')
  const search = useRef<HTMLInputElement>(null)
  const grid = useRef<OpeningGridHandle>(null)
  const { rows, totals } = sheet ?? EMPTY_SHEET
  const firstChange = useMemo(() => findFirstChange(sheet ?? EMPTY_SHEET), [sheet])
  const isSlow = useLate(work !== null)
  const isSaving = work === 'saving'
  const isLoaded = sheet !== null

  const label = `期初数录入 · ${period}`
  useEditNotices(
    firstChange || isSaving
      ? [
          {
            label,
            saving: isSaving,
            selector: '[data-first-change] input',
            reveal: () => setKeyword(''),
            isLostIn: (next) => ledger !== null && leavesTargetPeriod(ledger.start_period, period, next),
          },
        ]
      : [],
  )

  // From a line in the middle, the search and the button are hundreds of Tab keys away.
  const page = usePageCommands({ s: saveOrCorrect, f: () => search.current?.select() })

  // Whoever comes to the page to key in amounts can begin: with the first key after the amounts are there, or, when
  // they came while another page was in front, after the page has been given the focus.
  const begin = useEffectEvent(() => {
    const focused = document.activeElement
    const isFree = focused?.role === 'tabpanel' && focused.contains(page.current)
    if (isLoaded && isActive && isFree) grid.current?.enter()
  })
  useLayoutEffect(() => {
    if (isLoaded) begin()
  }, [isLoaded])
  useEffect(() => {
    if (isActive) begin()
  }, [isActive])

  async function refreshUnlessTyped() {
    if (work) return
    if (await askToDiscard(firstChange ? [label] : [], ['刷新'])) await refresh()
  }

  function saveOrCorrect() {
    save()
    const invalid = sheet && findInvalidRow(sheet)
    if (!invalid) return
    // It may stand hundreds of lines away, or be hidden by the search.
    flushSync(() => setKeyword(''))
    grid.current?.enter(invalid.code)
  }

  return (
    <Page ref={page}>
      <PageHead
        title="期初数录入"
        actions={
          <>
            <TextInput
              ref={search}
              icon={Search}
              aria-label="搜索科目"
              aria-keyshortcuts="Control+F"
              placeholder="搜索科目编码或名称"
              className="w-[220px]"
              value={keyword}
              onValueChange={setKeyword}
              onKeyDown={(event) => event.key === 'Enter' && grid.current?.enter()}
            />
            <Button
              icon={RefreshCw}
              disabled={isSlow && isSaving}
              busy={work === 'loading'}
              onClick={refreshUnlessTyped}
            >
              刷新
            </Button>
            <Button
              kind="primary"
              icon={Save}
              title="保存（Ctrl+S）"
              aria-keyshortcuts="Control+S"
              disabled={!ledger || !bridge.isDesktop || (isSlow && !isSaving)}
              busy={isSaving}
              busyText="保存中..."
              onClick={saveOrCorrect}
            >
              保存
            </Button>
          </>
        }
      />
      <p className="flex items-baseline gap-3">
        <span>
          期初期间：<strong className="font-semibold">{period || '未选择'}</strong>
        </span>
        <span className="text-note text-muted">
          {ledger && period === ledger.start_period
            ? `首年期初以启用年月 ${period} 为准`
            : '后续年度期初统一按当年 1 月录入'}
        </span>
      </p>
      <OpeningGrid
        ref={grid}
        rows={rows}
        keyword={keyword}
        firstChange={firstChange}
        isLoading={work === 'loading'}
        // What is typed before fresh rows arrive would vanish with the old ones.
        isReadOnly={work !== null}
        onType={type}
        // Whoever takes the subjects from a list types a code, the amount, and the next code.
        onEnd={() => search.current?.select()}
        totals={<OpeningTotalsLine totals={totals} />}
      />
      <MessageLine message={message} />
    </Page>
  )
}
