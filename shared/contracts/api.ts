import type { RequestGroup, RequestOperation } from './ipc.ts'
import type { ArchiveRequests } from './requests/archive.ts'
import type { AuditLogRequests } from './requests/auditLog.ts'
import type { AuthRequests } from './requests/auth.ts'
import type { AuxiliaryRequests } from './requests/auxiliary.ts'
import type { BackupRequests } from './requests/backup.ts'
import type { BookRequests } from './requests/book.ts'
import type { CarryForwardRequests } from './requests/carryForward.ts'
import type { CashFlowRequests } from './requests/cashFlow.ts'
import type { ElectronicVoucherRequests } from './requests/electronicVoucher.ts'
import type { InitialBalanceRequests } from './requests/initialBalance.ts'
import type { LedgerRequests } from './requests/ledger.ts'
import type { PeriodRequests } from './requests/period.ts'
import type { PrintRequests } from './requests/print.ts'
import type { ReportRequests } from './requests/report.ts'
import type { SettingsRequests } from './requests/settings.ts'
import type { SubjectRequests } from './requests/subject.ts'
import type { VoucherRequests } from './requests/voucher.ts'

type Operation = (...args: never[]) => Promise<unknown>

/** Refuses at compile time, in the line that joins a group, operations that are not exactly those of the catalogue. */
type Exactly<
  Group extends RequestGroup,
  Operations extends Record<RequestOperation<Group>, Operation> & Catalogued<Group, Operations>,
> = Operations

/** No operation is a text: the compiler shows this one where a name is missing from the catalogue. */
type Catalogued<Group extends RequestGroup, Operations> = {
  [Name in keyof Operations]: Name extends RequestOperation<Group>
    ? Operation
    : `Add '${Name & string}' to the names of '${Group}' in ipc.ts`
}

/**
 * The request object of the main window, as its screens see it. Each feature describes its operations in
 * `requests/<group>.ts`: positional arguments in, the reply out; a refused reading request rejects.
 */
export interface Api {
  auth: Exactly<'auth', AuthRequests>
  ledger: Exactly<'ledger', LedgerRequests>
  subject: Exactly<'subject', SubjectRequests>
  auxiliary: Exactly<'auxiliary', AuxiliaryRequests>
  cashFlow: Exactly<'cashFlow', CashFlowRequests>
  carryForward: Exactly<'carryForward', CarryForwardRequests>
  voucher: Exactly<'voucher', VoucherRequests>
  initialBalance: Exactly<'initialBalance', InitialBalanceRequests>
  period: Exactly<'period', PeriodRequests>
  settings: Exactly<'settings', SettingsRequests>
  auditLog: Exactly<'auditLog', AuditLogRequests>
  backup: Exactly<'backup', BackupRequests>
  archive: Exactly<'archive', ArchiveRequests>
  electronicVoucher: Exactly<'electronicVoucher', ElectronicVoucherRequests>
  report: Exactly<'report', ReportRequests>
  print: Exactly<'print', PrintRequests>
  book: Exactly<'book', BookRequests>
}
