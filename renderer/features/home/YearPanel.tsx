/*
 * Shows one year as a grid of month cards, with buttons to turn to another year. The panel holds
 * no state: a chosen year goes up through onYearChange, and the months or an error come back as
 * props. An error takes the place of the whole grid and offers a retry; with neither months nor
 * error, empty cards stand in under a busy note.
 */
import { ChevronLeft, ChevronRight, RotateCw } from 'lucide-react'
import type { LedgerMonth } from '../../../shared/contracts/requests/ledger.ts'
import { Badge, type BadgeTone, BusyState, Button, classes, IconButton, Notice } from '../../ui/index.ts'

interface YearPanelProps {
  /**
   * The year on show, which the user may have turned away from periodYear.
   */
  year: number
  /** The year of the period in work. */
  periodYear: number
  /**
   * Takes the year to show, not a step forward or back.
   */
  onYearChange: (year: number) => void
  /**
   * Compared as a whole string with the period of each month to find the current card, so in
   * another year than its own no card is marked.
   */
  period: string
  /** Absent until the months have been read. */
  months?: LedgerMonth[]
  /**
   * Wins over months when both are given.
   */
  error?: string
  onRetry: () => void
}

/** How far each month of a year is. */
export function YearPanel(props: YearPanelProps) {
  const { period, months, error, onRetry } = props
  // Derived rather than passed in, so a failed read ends the waiting just as the months do, and a
  // retry starts it again once the parent has dropped the error.
  const isLoading = !months && !error
  return (
    <section aria-label="月度结账与凭证概览" aria-busy={isLoading} className="flex shrink-0 flex-col gap-3">
      <header className="flex items-center gap-2">
        <h3 className="shrink-0 font-semibold">月度概览</h3>
        <p className="min-w-0 flex-1 text-note text-muted">
          每月凭证张数包含未审核、已审核和已记账凭证，不含已删除凭证及未保存草稿。
        </p>
        <YearButtons {...props} />
      </header>
      {error ? (
        <Notice
          tone="bad"
          className="self-start"
          action={
            <Button icon={RotateCw} onClick={onRetry}>
              重试
            </Button>
          }
        >
          {error}
        </Notice>
      ) : (
        <div className="relative grid grid-cols-6 gap-2 wide:gap-2.5">
          {months
            ? months.map((month, index) => (
                <MonthCard
                  key={month.period}
                  month={month}
                  position={index + 1}
                  isCurrent={month.period === period}
                />
              ))
            : EMPTY_YEAR.map((place) => <div key={place} className={CARD_CLASSES} aria-hidden />)}
          {isLoading && (
            <BusyState className="absolute top-1/2 left-1/2 -translate-1/2 rounded-control bg-sheet px-3! py-1.5! empty:hidden">
              正在加载账套概览…
            </BusyState>
          )}
        </div>
      )}
    </section>
  )
}

/**
 * Keeps the year between 1 and 9999, the range that four digits can show; year 987 reads as 0987.
 * The last button leads back to the year of the period and is disabled while that year is on show.
 */
function YearButtons({ year, periodYear, onYearChange }: YearPanelProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset draws a frame of its own
    <div role="group" aria-label="查看年份" className="flex shrink-0 items-center gap-2">
      <IconButton
        kind="plain"
        icon={ChevronLeft}
        repeats
        label="上一年"
        disabled={year <= 1}
        onClick={() => onYearChange(year - 1)}
      />
      <span aria-live="polite" className="min-w-16 text-center font-semibold">
        {String(year).padStart(4, '0')} 年
      </span>
      <IconButton
        kind="plain"
        icon={ChevronRight}
        repeats
        label="下一年"
        disabled={year >= 9999}
        onClick={() => onYearChange(year + 1)}
      />
      <Button disabled={year === periodYear} onClick={() => onYearChange(periodYear)}>
        当前账期年
      </Button>
    </div>
  )
}

function MonthCard({
  month,
  position,
  isCurrent,
}: {
  month: LedgerMonth
  /**
   * Counted from the place in the list and not read from the period, so the months must come in
   * order, beginning with January.
   */
  position: number
  isCurrent: boolean
}) {
  // Each status needs its entry in STATES; the Record type makes the compiler ask for one when a
  // status is added.
  const { label, tone } = STATES[month.status]
  return (
    <article
      aria-label={`${month.period} 月度概览`}
      data-status={month.status}
      data-current={isCurrent}
      className={classes(
        CARD_CLASSES,
        month.status === 'not_started' && 'bg-ground!',
        isCurrent && 'border-accent shadow-[inset_0_0_0_1px_var(--color-accent)]',
      )}
    >
      <header className="flex items-center justify-between">
        <h4 className="font-semibold">{position} 月</h4>
        {isCurrent && <Badge tone="current">当前账期</Badge>}
      </header>
      <Badge tone={tone}>{label}</Badge>
      <p className="text-muted">
        <strong className={classes('text-[16px]', month.voucherCount ? 'text-ink' : 'text-faint')}>
          {month.voucherCount.toLocaleString('zh-CN')}
        </strong>{' '}
        张凭证
      </p>
    </article>
  )
}

const STATES: Record<LedgerMonth['status'], { label: string; tone: BadgeTone }> = {
  not_started: { label: '未启用', tone: 'neutral' },
  open: { label: '未结账', tone: 'neutral' },
  closed: { label: '已结账', tone: 'good' },
}

/**
 * The numbers 0 to 11, used as keys for the twelve empty cards.
 */
const EMPTY_YEAR = Array.from({ length: 12 }, (_, index) => index)

/**
 * Shared by the empty cards and the real ones, so that the grid keeps its height when the months
 * arrive. MonthCard overrides bg-sheet with an important bg-ground for months not started.
 */
const CARD_CLASSES =
  'flex h-[98px] flex-col items-start gap-1.5 rounded-panel border border-line bg-sheet px-3 py-2.5 [&>header]:h-[22px] [&>header]:w-full'
