/*
 * Brings together the handler groups of the application, so that startup needs a single call to
 * make them all available. Each group registers its own requests on the services it is given, and
 * nothing is returned or passed from one group to the next. A new group is answered only once its
 * register function is called here.
 */
import { registerArchiveHandlers } from './archiveHandlers.ts'
import { registerAuditLogHandlers } from './auditLogHandlers.ts'
import { registerAuthHandlers } from './authHandlers.ts'
import { registerAuxiliaryHandlers } from './auxiliaryHandlers.ts'
import { registerBackupHandlers } from './backupHandlers.ts'
import { registerBookQueryHandlers } from './bookHandlers.ts'
import { registerPLCarryForwardHandlers } from './carryForwardHandlers.ts'
import { registerCashFlowHandlers } from './cashFlowHandlers.ts'
import { registerDiagnosticsHandlers } from './diagnosticsHandlers.ts'
import { registerElectronicVoucherHandlers } from './electronicVoucherHandlers.ts'
import { registerInitialBalanceHandlers } from './initialBalanceHandlers.ts'
import type { IpcServices } from './ipcServices.ts'
import { registerLedgerHandlers } from './ledgerHandlers.ts'
import { registerPeriodHandlers } from './periodHandlers.ts'
import { registerPrintHandlers } from './printHandlers.ts'
import { registerReportingHandlers } from './reportHandlers.ts'
import { registerSettingsHandlers } from './settingsHandlers.ts'
import { registerSubjectHandlers } from './subjectHandlers.ts'
import { registerVoucherHandlers } from './voucherHandlers.ts'

/** Answers everything that the windows ask. */
export function registerIpcHandlers(services: IpcServices): void {
  // All groups receive the same services object, so they work with the same database access,
  // dialogs and window sessions.
  registerAuthHandlers(services)
  registerLedgerHandlers(services)
  registerSubjectHandlers(services)
  registerAuxiliaryHandlers(services)
  registerSettingsHandlers(services)
  registerVoucherHandlers(services)
  registerCashFlowHandlers(services)
  registerInitialBalanceHandlers(services)
  registerPeriodHandlers(services)
  registerPLCarryForwardHandlers(services)
  registerAuditLogHandlers(services)
  registerBackupHandlers(services)
  registerArchiveHandlers(services)
  registerElectronicVoucherHandlers(services)
  registerReportingHandlers(services)
  registerBookQueryHandlers(services)
  // Previews use these handlers as well as main windows; the event of each request tells them
  // apart, so nothing is registered per window.
  registerPrintHandlers(services)
  registerDiagnosticsHandlers(services)
}
