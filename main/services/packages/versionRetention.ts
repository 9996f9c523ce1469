/** The newest backup of a ledger stays, and the newest archive of each year. The ids of a family come newest first. */
export function assertHistoricalVersionDeletable(
  recordId: number,
  familyIds: readonly number[],
  label: string,
): void {
  if (!familyIds.includes(recordId)) throw new Error(`${label}记录不存在`)
  if (familyIds[0] === recordId) throw new Error(`请保留最新${label}，仅允许删除旧版本`)
}
