import { invalid, refusal } from '../../runtime/commandError.ts'
import { sqliteErrorCode } from '../../runtime/sqliteErrors.ts'
import { findLedger } from '../../services/ledgers/ledgerCatalog.ts'
import { assertPeriodWritable } from '../../services/ledgers/periodState.ts'
import type { CommandContext } from '../framework/types.ts'

/** Vouchers are written in the ledger's current period alone, as long as it is open. Answers that period. */
export function ensureVoucherPeriod(
  { db }: Pick<CommandContext, 'db'>,
  ledgerId: number,
  dateOrPeriod: string,
  mode: 'date' | 'period',
): { period: string } {
  const period = mode === 'date' ? dateOrPeriod.slice(0, 7) : dateOrPeriod
  const ledger = findLedger(db, ledgerId)
  if (!ledger) throw refusal('NOT_FOUND', '账套不存在', { ledgerId })
  const currentPeriod = ledger.current_period.trim() || null
  const details = {
    ledgerId,
    currentPeriod,
    requestedPeriod: period,
    ...(mode === 'date' && { voucherDate: dateOrPeriod }),
  }
  if (!currentPeriod) throw invalid('账套当前会计期间未设置，无法保存或整理凭证', details)
  if (period !== currentPeriod) {
    const subject = mode === 'date' ? '凭证日期所属期间' : '凭证会计期间'
    throw invalid(`${subject}（${period}）与当前会计期间（${currentPeriod}）不一致`, details)
  }
  requireOpenPeriod({ db }, ledgerId, period, details)
  return { period }
}

/** The vouchers of a closed period are settled: none comes in, and none is edited out of it. */
export function requireOpenPeriod(
  { db }: Pick<CommandContext, 'db'>,
  ledgerId: number,
  period: string,
  details: Record<string, unknown>,
): void {
  try {
    assertPeriodWritable(db, ledgerId, period)
  } catch (error) {
    // Books that cannot be read are no fault of what was typed.
    if (sqliteErrorCode(error)) throw error
    throw invalid((error as Error).message, details)
  }
}
