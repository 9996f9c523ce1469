/*
 * Draws the two sums in the same columns as the amounts above and, when they differ, a note in the
 * free columns to the left. The sums are bigint cents, so the comparison with 0n is exact and
 * needs no tolerance.
 */
import { amountText, classes } from '../../ui/index.ts'
import { GRID_COLUMNS } from './gridColumns.ts'
import type { OpeningTotals } from './openingSheet.ts'

/** The sums under their columns, and by how much they differ. */
export function OpeningTotalsLine({ totals: { debitCents, creditCents } }: { totals: OpeningTotals }) {
  // The sign serves only the test; the note shows the size. Debits of 500n and credits of 800n
  // give -300n, shown as 300n cents.
  const difference = debitCents - creditCents
  return (
    <div
      className={classes(
        GRID_COLUMNS,
        'h-10 items-center border-t border-edge bg-ground whitespace-nowrap *:px-2.5',
        difference !== 0n && 'text-bad',
      )}
    >
      <Total label="借方合计：" cents={debitCents} className="col-start-4" />
      <Total label="贷方合计：" cents={creditCents} className="col-start-5" />
      {difference !== 0n && (
        <p className="col-span-3 col-start-1 row-start-1 text-right font-semibold">
          借贷不平
          <span className="ml-2 font-normal">
            差额 {amountText(difference < 0n ? -difference : difference)}
          </span>
        </p>
      )}
    </div>
  )
}

/**
 * Each total names its row itself, as the note does, because the note comes last in the markup but
 * belongs in the first columns of the same row.
 */
function Total({ label, cents, className }: { label: string; cents: bigint; className: string }) {
  return (
    <p className={classes('row-start-1 flex justify-between gap-2', className)}>
      {/* Of a very long sum the digits stay. */}
      <span className="truncate">{label}</span>
      <span className="font-semibold">{amountText(cents)}</span>
    </p>
  )
}
