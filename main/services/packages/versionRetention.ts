/** The newest backup or archive record of a ledger stays. The ids of its family come newest first. */
export function assertHistoricalVersionDeletable(
  recordId: number,
  familyIds: readonly number[],
  label: string,
): void {
  if (!familyIds.includes(recordId)) throw new Error(`${label}记录不存在`)
  if (familyIds[0] === recordId) throw new Error(`请保留最新${label}，仅允许删除旧版本`)
}
