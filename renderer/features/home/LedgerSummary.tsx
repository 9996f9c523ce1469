/*
 * Shows the name of a ledger beside three facts about it, as pairs of label and value. It takes
 * only three fields of the ledger, so both the store's row and the one in a fetched overview fit.
 */
import type { LedgerYearOverview } from '../../../shared/contracts/requests/ledger.ts'

interface LedgerSummaryProps {
  ledger: Pick<LedgerYearOverview['ledger'], 'name' | 'standard_type' | 'start_period'>
  period: string
}

export function LedgerSummary({ ledger, period }: LedgerSummaryProps) {
  // Any standard other than 'npo' is shown as 企业会计准则, a new one included, until it gets a case
  // here. The labels also serve as React keys, so they must differ.
  const facts = [
    ['会计制度', ledger.standard_type === 'npo' ? '民间非营利组织会计制度' : '企业会计准则'],
    ['启用期间', ledger.start_period],
    ['当前账期', period],
  ]
  return (
    <section
      aria-label="当前账套摘要"
      className="flex shrink-0 items-center justify-between gap-6 rounded-panel border border-line bg-ground px-[18px] py-3"
    >
      <div className="min-w-0">
        <p className="text-note text-muted">当前账套</p>
        <p title={ledger.name} className="truncate text-[16px] leading-6 font-semibold">
          {ledger.name}
        </p>
      </div>
      <dl className="flex shrink-0 gap-6 wide:gap-10">
        {facts.map(([label, value]) => (
          <div key={label}>
            <dt className="text-note text-muted">{label}</dt>
            <dd className="font-semibold">{value}</dd>
          </div>
        ))}
      </dl>
    </section>
  )
}
