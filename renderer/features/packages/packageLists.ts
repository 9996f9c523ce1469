import type { ArchiveExportRow } from '../../../shared/contracts/requests/archive.ts'
import type { BackupPackageRow } from '../../../shared/contracts/requests/backup.ts'
import type { PeriodRow } from '../../../shared/contracts/requests/ledger.ts'
import { bridge } from '../../state/requests/bridge.ts'

/** What the screen shows of a ledger, each list newest first. */
export interface PackageLists {
  backups: BackupPackageRow[]
  archives: ArchiveExportRow[]
  archiveYears: string[]
}

export const NO_LISTS: PackageLists = { backups: [], archives: [], archiveYears: [] }

export async function readPackageLists(ledgerId: number): Promise<PackageLists> {
  const [backups, archives, periods] = await Promise.all([
    bridge.api.backup.list(ledgerId),
    bridge.api.archive.list(ledgerId),
    bridge.api.ledger.periods(ledgerId),
  ])
  return { backups, archives, archiveYears: getArchiveYearOptions(periods) }
}

/** A year can be archived as soon as one of its months is closed. */
export function getArchiveYearOptions(periods: Pick<PeriodRow, 'period' | 'is_closed'>[]): string[] {
  const years = periods.filter(({ is_closed }) => is_closed === 1).map(({ period }) => period.slice(0, 4))
  return [...new Set(years)].filter((year) => /^\d{4}$/.test(year)).sort((first, second) => +second - +first)
}

/** The user's choice for as long as it is offered, else the newest year; empty when there is none. */
export function pickArchiveYear(options: string[], chosen: string): string {
  return options.includes(chosen) ? chosen : pickDefaultArchiveYear(options)
}

function pickDefaultArchiveYear(options: string[]): string {
  return options[0] ?? ''
}

/** The newest record of each key. The records come newest first. */
export function listNewestVersions<Row>(rows: Row[], versionKey: (row: Row) => string): Row[] {
  return [...new Map(rows.toReversed().map((row) => [versionKey(row), row])).values()]
}
