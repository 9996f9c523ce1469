/*
 * Checks the wording of package cards, the file sizes, and the choice of archive years and
 * versions. The card table lays each row's few fields over one set of defaults and compares the
 * title and the mode label together. The later tests run the list helpers on plain arrays, so no
 * request is made.
 */
import { expect, test } from 'vitest'
import type { BackupPackageRow } from '../../../shared/contracts/requests/backup.ts'
import { getArchiveYearOptions, listNewestVersions, pickArchiveYear } from './packageLists.ts'
import {
  formatFileSize,
  getArchivePackageName,
  getBackupCardTitle,
  getBackupPackageModeLabel,
} from './packageTexts.ts'

const LEGACY = { package_type: 'system_db_snapshot_legacy' } as const

// The first two rows tell a path with a folder from a bare file name: the folder names the card if
// there is one, else the file does.
test.each<[Partial<BackupPackageRow>, string, string]>([
  [{ backup_path: 'D:\\备份\\甲_备份\\甲.db' }, '甲_备份', '账套当前状态备份'],
  [{ backup_path: '甲.db', package_schema_version: '2.0' }, '甲.db', '账套级备份包'],
  [{ backup_path: ' ' }, '未命名包件', '账套当前状态备份'],
  [{ fiscal_year: '2024' }, '历史备份', '账套当前状态备份'],
  [{ ...LEGACY, backup_period: '2024-03' }, '2024年03月', '历史整库备份（legacy）'],
  [LEGACY, '历史备份', '历史整库备份（legacy）'],
])('the card of %o', (fields, title, mode) => {
  const backup = {
    package_type: 'ledger_backup',
    package_schema_version: '2.1',
    ...fields,
  } as BackupPackageRow
  expect([getBackupCardTitle(backup), getBackupPackageModeLabel(backup)]).toEqual([title, mode])
})

test('names and sizes', () => {
  expect(getArchivePackageName({ export_path: '/a/甲_2025_档案包/' })).toBe('甲_2025_档案包')
  // 1023 is the last size shown in bytes, 1536 / 1024 gives 1.5, and 1048576 is the first size
  // shown in MB.
  expect([1023, 1536, 1048576].map(formatFileSize)).toEqual(['1023 B', '1.5 KB', '1.00 MB'])
})

test('years with a closed month are offered, the newest first', () => {
  const closed = ['2024-11', '2024-12', '2025-01'].map((period) => ({ period, is_closed: 1 as const }))
  const years = getArchiveYearOptions([...closed, { period: '2026-01', is_closed: 0 }])
  expect(years).toEqual(['2025', '2024'])
  expect([
    pickArchiveYear(years, '2024'),
    pickArchiveYear(years, '2023'),
    pickArchiveYear([], '2024'),
  ]).toEqual(['2024', '2025', ''])
})

test('each year keeps its newest archive', () => {
  const archives = ['2025 new', '2024 new', '2025 old', '2023 only', '2024 old']
  // The rows come back in the order in which their keys first turn up from the oldest end, here
  // 2024, 2023, 2025, so they are sorted before the comparison.
  expect(listNewestVersions(archives, (archive) => archive.slice(0, 4)).sort()).toEqual([
    '2023 only',
    '2024 new',
    '2025 new',
  ])
})
