import type { ComponentType } from 'react'
import { AuxiliarySettings } from '../features/accounts/AuxiliarySettings.tsx'
import { SubjectSettings } from '../features/accounts/SubjectSettings.tsx'
import { AuditLogPage } from '../features/auditLog/AuditLogPage.tsx'
import { AuxiliaryBalance } from '../features/books/AuxiliaryBalance.tsx'
import { AuxiliaryDetail } from '../features/books/AuxiliaryDetail.tsx'
import { DetailLedger } from '../features/books/DetailLedger.tsx'
import { Journal } from '../features/books/Journal.tsx'
import { SubjectBalance } from '../features/books/SubjectBalance.tsx'
import { CashFlowMapping } from '../features/cashFlow/CashFlowMapping.tsx'
import { PeriodClose } from '../features/closing/PeriodClose.tsx'
import { PLCarryForward } from '../features/closing/PLCarryForward.tsx'
import { PLSettle } from '../features/closing/PLSettle.tsx'
import { ElectronicVoucherPage } from '../features/electronicVouchers/ElectronicVoucherPage.tsx'
import { Home } from '../features/home/Home.tsx'
import { InitialBalance } from '../features/initialBalance/InitialBalance.tsx'
import { Backup } from '../features/packages/Backup.tsx'
import { ReportQuery } from '../features/reporting/ReportQuery.tsx'
import { ReportWorkspacePage } from '../features/reporting/ReportWorkspacePage.tsx'
import { TaxTemplatePage } from '../features/reporting/TaxTemplatePage.tsx'
import { MyPreferences } from '../features/settings/MyPreferences.tsx'
import { SystemParams } from '../features/settings/SystemParams.tsx'
import { AccountingStandard } from '../features/standards/AccountingStandard.tsx'
import { UserManagement } from '../features/users/UserManagement.tsx'
import { VoucherEntry } from '../features/vouchers/VoucherEntry.tsx'
import { VoucherList } from '../features/vouchers/VoucherList.tsx'
import { VoucherQuery } from '../features/vouchers/VoucherQuery.tsx'
import type { PageType, WorkspacePageProps } from '../state/workspace/tabs.ts'

/**
 * The page of every kind of tab; one page serves the five statements. They are all there from the start: fetched when
 * first shown, each would be waited for, 300 ms by the rules of React's `Suspense` alone.
 */
export const componentMap: Record<PageType, ComponentType<WorkspacePageProps>> = {
  Home,
  VoucherEntry,
  VoucherList,
  VoucherQuery,
  SubjectSettings,
  AuxiliarySettings,
  InitialBalance,
  CashFlowMapping,
  SystemParams,
  MyPreferences,
  UserManagement,
  AuditLogPage,
  ElectronicVoucherPage,
  AccountingStandard,
  PeriodClose,
  PLCarryForward,
  PLSettle,
  Backup,
  BalanceSheet: ReportWorkspacePage,
  IncomeStatement: ReportWorkspacePage,
  ActivityStatement: ReportWorkspacePage,
  CashFlowStatement: ReportWorkspacePage,
  EquityStatement: ReportWorkspacePage,
  ReportQuery,
  TaxTemplate: TaxTemplatePage,
  SubjectBalance,
  DetailLedger,
  Journal,
  AuxiliaryBalance,
  AuxiliaryDetail,
}
