import type { ComponentType } from 'react'
import type { WorkspacePageProps } from '../state/tabs.ts'

type Page = ComponentType<WorkspacePageProps>

/**
 * Each page lies in a feature's folder, in a file that bears its name and exports it. They are all there from the
 * start: fetched when first shown, each would be waited for, 300 ms by the rules of React's `Suspense` alone.
 */
const PAGE_FILES = import.meta.glob<Record<string, Page>>(
  '../features/*/{Home,VoucherEntry,VoucherList,VoucherQuery,SubjectSettings,AuxiliarySettings,InitialBalance,CashFlowMapping,SystemParams,MyPreferences,UserManagement,AuditLogPage,ElectronicVoucherPage,AccountingStandard,PeriodClose,PLCarryForward,PLSettle,Backup,ReportWorkspacePage,ReportQuery,TaxTemplatePage,SubjectBalance,DetailLedger,Journal,AuxiliaryBalance,AuxiliaryDetail,LedgerActions}.tsx',
  { eager: true },
)

const PAGES: Record<string, Page | undefined> = Object.fromEntries(
  Object.entries(PAGE_FILES).map(([file, exported]) => {
    const name = file.slice(file.lastIndexOf('/') + 1, -'.tsx'.length)
    return [name, exported[name]]
  }),
)

const { ReportWorkspacePage, TaxTemplatePage, LedgerActions: Actions, ...pages } = PAGES

/** The page of every kind of tab. One page serves the five statements. */
export const componentMap: Record<string, Page | undefined> = {
  ...pages,
  BalanceSheet: ReportWorkspacePage,
  IncomeStatement: ReportWorkspacePage,
  ActivityStatement: ReportWorkspacePage,
  CashFlowStatement: ReportWorkspacePage,
  EquityStatement: ReportWorkspacePage,
  TaxTemplate: TaxTemplatePage,
}

/** The buttons that create and delete ledgers, with their dialogs. They stand in the header. */
export const LedgerActions = Actions as ComponentType | undefined
