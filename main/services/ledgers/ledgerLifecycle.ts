/*
 * Creates a ledger, changes its name, taxpayer number or current period, and swaps its chart for
 * that of another accounting standard. Creation and the swap share one filling step, which seeds
 * subjects, cash-flow items, mappings and carry-forward rules; the swap first checks that the
 * ledger holds no business data and empties the old chart. Names are checked in the same
 * transaction that stores them. Seeding, grants and period moves are left to other modules, which
 * get the same database handle and so write within the same transaction.
 */
import type { DatabaseSync } from 'node:sqlite'
import type { StandardType } from '../../../shared/accountingStandards.ts'
import type { LedgerRow } from '../../../shared/contracts/requests/ledger.ts'
import { nestedTransaction } from '../../database/nestedTransaction.ts'
import {
  seedCashFlowItemsForLedger,
  seedCashFlowMappingsForLedger,
  seedPLCarryForwardRulesForLedger,
  seedSubjectsForLedger,
} from '../../database/seed/index.ts'
import { applyCustomTopLevelSubjectTemplate } from '../templates/applyTopLevelTemplate.ts'
import { grantUserLedgerAccess } from '../users/userLedgerAccess.ts'
import { moveCurrentPeriod } from './currentPeriod.ts'
import { withEntryItemIndexes } from './entryItemIndexes.ts'
import { loadLedger } from './ledgerCatalog.ts'
import { assertLedgerNameAvailable, normalizeLedgerName } from './ledgerNaming.ts'
import { ensurePeriodRow } from './periodRow.ts'

// These run inside the caller's write transaction: a refusal leaves nothing behind.

export interface NewLedger {
  name: string
  standardType: StandardType
  taxpayerIdentificationNumber?: string
  /** "YYYY-MM" */
  startPeriod: string
  operatorUserId: number
  operatorIsAdmin: boolean
}

/** Creates a ledger that is ready for its first voucher. Granting it ends an ordinary user's sessions. */
export function createLedgerWithTemplate(
  db: DatabaseSync,
  input: NewLedger,
): { ledgerId: number; normalizedName: string; customSubjectCount: number } {
  const { standardType, startPeriod } = input
  // The trimmed name is the one that is checked, stored and returned: " Shop " is refused when
  // "Shop" exists, and otherwise becomes "Shop".
  const normalizedName = normalizeLedgerName(input.name)
  assertLedgerNameAvailable(db, normalizedName)
  // Start and current period begin as the same month. An absent taxpayer number is stored as empty
  // text, not as NULL.
  const { lastInsertRowid } = db
    .prepare(
      `INSERT INTO ledgers (name, standard_type, taxpayer_identification_number, start_period, current_period)
       VALUES (?, ?, ?, ?, ?)`,
    )
    .run(
      normalizedName,
      standardType,
      input.taxpayerIdentificationNumber?.trim() ?? '',
      startPeriod,
      startPeriod,
    )
  // The driver types the row id as number or bigint; the rest of the code works with plain
  // numbers.
  const ledgerId = Number(lastInsertRowid)
  const customSubjectCount = fillLedger(db, ledgerId, standardType)
  ensurePeriodRow(db, ledgerId, startPeriod)
  // Administrators reach every ledger without a grant.
  if (!input.operatorIsAdmin) grantUserLedgerAccess(db, input.operatorUserId, ledgerId)
  return { ledgerId, normalizedName, customSubjectCount }
}

/** What is absent stays as it is. An empty taxpayer number clears it. */
export interface LedgerChanges {
  ledgerId: number
  name?: string
  taxpayerIdentificationNumber?: string
  currentPeriod?: string
}

/**
 * Writes just the fields that are given, each with its own statement. A refused name throws before
 * anything is written; a failure in the period move comes after the other updates, so undoing
 * those rests on the caller's transaction.
 */
export function updateLedgerConfiguration(
  db: DatabaseSync,
  { ledgerId, name, taxpayerIdentificationNumber, currentPeriod }: LedgerChanges,
): void {
  if (name !== undefined) {
    // The ledger's own id is left out of the search, so saving an unchanged name is no conflict.
    // The check trims for itself, which is why the raw name can go in here while the update below
    // has to trim again.
    assertLedgerNameAvailable(db, name, ledgerId)
    db.prepare('UPDATE ledgers SET name = ? WHERE id = ?').run(normalizeLedgerName(name), ledgerId)
  }
  if (taxpayerIdentificationNumber !== undefined) {
    db.prepare('UPDATE ledgers SET taxpayer_identification_number = ? WHERE id = ?').run(
      taxpayerIdentificationNumber.trim(),
      ledgerId,
    )
  }
  // A period before the ledger's start also moves the start and its opening balances: with a start
  // of 2024-03, choosing 2023-11 makes 2023-11 the start as well.
  if (currentPeriod !== undefined) moveCurrentPeriod(db, ledgerId, currentPeriod)
}

/** Gives a ledger without business data the chart of a standard, in place of all its subjects and rules. */
export function applyLedgerStandardTemplate(
  db: DatabaseSync,
  { ledgerId, standardType }: { ledgerId: number; standardType: StandardType },
): { updatedLedger: LedgerRow; subjectCount: number; customSubjectCount: number } {
  // Called for its refusal alone. An unknown id has no vouchers or balances, so it would pass the
  // next check and go on to the seeding.
  loadLedger(db, ledgerId)
  if (hasBusinessData(db, ledgerId)) throw new Error('账套已有业务数据，暂不允许切换会计准则模板')
  // Emptying, the new standard and the refill succeed or fail together; a failed seeding must not
  // leave the ledger with half a chart.
  const customSubjectCount = nestedTransaction(db, () => {
    emptyChart(db, ledgerId)
    db.prepare('UPDATE ledgers SET standard_type = ? WHERE id = ?').run(standardType, ledgerId)
    return fillLedger(db, ledgerId, standardType)
  })
  // Counted after the refill, so subjects from the custom template are included. The ledger is
  // read again too, since its row now carries the new standard.
  const { subjectCount } = db
    .prepare('SELECT COUNT(*) AS subjectCount FROM subjects WHERE ledger_id = ?')
    .get(ledgerId) as { subjectCount: number }
  return { updatedLedger: loadLedger(db, ledgerId), subjectCount, customSubjectCount }
}

/** The order matters: rules are made for the subjects and items that are there. */
function fillLedger(db: DatabaseSync, ledgerId: number, standardType: StandardType): number {
  seedSubjectsForLedger(db, ledgerId, standardType)
  const customSubjectCount = applyCustomTopLevelSubjectTemplate(db, ledgerId, standardType)
  seedCashFlowItemsForLedger(db, ledgerId)
  seedCashFlowMappingsForLedger(db, ledgerId, standardType)
  seedPLCarryForwardRulesForLedger(db, ledgerId, standardType)
  return customSubjectCount
}

/** The cash-flow items that users have added stay. */
function emptyChart(db: DatabaseSync, ledgerId: number): void {
  // Mappings go before the items and subjects, and rules before the subjects, so that nothing
  // still refers to a row when it is deleted.
  db.prepare('DELETE FROM cash_flow_mappings WHERE ledger_id = ?').run(ledgerId)
  // Although this ledger has no vouchers, SQLite would search the entries of the other ledgers for
  // each deleted item; the temporary indexes spare that.
  withEntryItemIndexes(db, () =>
    db.prepare('DELETE FROM cash_flow_items WHERE ledger_id = ? AND is_system = 1').run(ledgerId),
  )
  db.prepare('DELETE FROM pl_carry_forward_rules WHERE ledger_id = ?').run(ledgerId)
  db.prepare('DELETE FROM subjects WHERE ledger_id = ?').run(ledgerId)
}

/** Deleted vouchers count: they can be restored. */
function hasBusinessData(db: DatabaseSync, ledgerId: number): boolean {
  // Balance rows in which both amounts are zero don't count as data: 0/0 lets the standard change,
  // 0/500 blocks it.
  const found = db
    .prepare(
      `SELECT EXISTS (SELECT 1 FROM vouchers WHERE ledger_id = :ledgerId) OR EXISTS (
         SELECT 1 FROM initial_balances
         WHERE ledger_id = :ledgerId AND (debit_amount <> 0 OR credit_amount <> 0)
       ) AS found`,
    )
    .get({ ledgerId })
  return found?.found === 1
}
