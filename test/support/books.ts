import type { Command, CommandContext } from '../../main/commands/framework/types.ts'
import { createLedgerCommand } from '../../main/commands/ledgers/ledgerCommands.ts'
import { voucherBatchActionCommand } from '../../main/commands/vouchers/voucherBatchCommands.ts'
import { createVoucherCommand } from '../../main/commands/vouchers/voucherCommands.ts'
import { findLedger } from '../../main/services/ledgers/ledgerCatalog.ts'
import type { StandardType } from '../../shared/accountingStandards.ts'
import type { SavedVoucher, SaveVoucherPayload } from '../../shared/contracts/requests/voucher.ts'

// Books as the application itself would have made them: everything goes through the commands.

/** The data of a command that must succeed. */
export async function runCommand<Data>(
  context: CommandContext,
  command: Command<Data>,
  payload?: unknown,
): Promise<Data> {
  const result = await command(context, payload)
  if (result.status === 'error') throw new Error(`${result.error.code} ${result.error.message}`)
  return result.data
}

/**
 * A new ledger, ready for vouchers; answers its id. Give an administrator's context: any other user would be
 * signed out by the creation. For an ordinary user make the ledger first and then
 * `createTestContext({ db, ledgerIds: [ledgerId] })`.
 */
export async function createTestLedger(
  context: CommandContext,
  { name, standard = 'enterprise', startPeriod = '2026-01' }: Partial<TestLedger> = {},
): Promise<number> {
  const { id } = await runCommand(context, createLedgerCommand, {
    name: name ?? nextName(context),
    standardType: standard,
    startPeriod,
  })
  return id
}

interface TestLedger {
  name: string
  standard: StandardType
  startPeriod: string
}

/**
 * A new voucher. Each entry is a subject code with an amount in yuan, credits negative:
 * `[['1122', 12.5], ['6001', -12.5]]`. What is absent takes something that every new ledger can store.
 */
export async function saveTestVoucher(
  context: CommandContext,
  ledgerId: number,
  {
    date,
    entries = [
      ['1122', 100],
      ['2202', -100],
    ],
    summary = '测试',
    status = 0,
    ...fields
  }: Partial<TestVoucher> = {},
): Promise<SavedVoucher> {
  const saved = await runCommand(context, createVoucherCommand, {
    ledgerId,
    voucherDate: date ?? `${findLedger(context.db, ledgerId)?.current_period}-01`,
    description: summary,
    entries: entries.map(([subjectCode, yuan]) => ({
      subjectCode,
      [yuan > 0 ? 'debitAmount' : 'creditAmount']: Math.abs(yuan),
    })),
    ...fields,
  })
  for (const action of ['audit', 'bookkeep'].slice(0, status)) {
    await runCommand(context, voucherBatchActionCommand, { action, voucherIds: [saved.voucherId] })
  }
  return { ...saved, status: status || saved.status }
}

interface TestVoucher
  extends Pick<
    SaveVoucherPayload,
    'voucherWord' | 'isCarryForward' | 'sourceRecordId' | 'sourceFingerprint'
  > {
  /** In the ledger's current period; its first day when absent. */
  date: string
  entries: [subjectCode: string, yuan: number][]
  /** Every entry gets this summary. */
  summary: string
  /** 1 audits the voucher, 2 posts it too. */
  status: 0 | 1 | 2
}

function nextName({ db }: CommandContext): string {
  const { lastId } = db.prepare('SELECT COALESCE(MAX(id), 0) AS lastId FROM ledgers').get() as {
    lastId: number
  }
  return `客户 ${lastId + 1}`
}
