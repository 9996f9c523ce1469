/*
 * Declares the workspace's modules, menu entries and start pages as fixed tables and works out
 * which of the menus a user is offered. A module or an entry may name the permission it needs, and
 * one check decides on both levels. For a submenu the module's own visibility comes first, then
 * the choice of its table, which for reports depends on the accounting standard, then the filter
 * on each entry. Start pages are found by id alone.
 */
import type { StandardType } from '../../../shared/accountingStandards.ts'
import type { PermissionKey, UserPermissions } from '../../../shared/contracts/permissions.ts'
import type { PageType, TabDescriptor } from './tabs.ts'

export type ModuleId =
  'home' | 'ledger-settings' | 'accounting' | 'ledger-query' | 'reports' | 'system-settings'

export interface MainModule {
  id: ModuleId
  label: string
  requiredPermission?: PermissionKey
}

export interface MenuEntry {
  /** Becomes the id of the tab that the entry opens. */
  id: string
  title: string
  componentType: PageType
  requiredPermission?: PermissionKey
  /**
   * Comes on top of `requiredPermission`, and both must pass. A permission cannot stand in for it:
   * a user with `system_settings` still misses the operation log.
   */
  adminOnly?: true
}

type MenuUser = { isAdmin: boolean; permissions: UserPermissions } | null

export const MAIN_MODULES: readonly MainModule[] = [
  { id: 'home', label: '首页' },
  { id: 'ledger-settings', label: '账套设置', requiredPermission: 'ledger_settings' },
  { id: 'accounting', label: '账务处理' },
  { id: 'ledger-query', label: '账簿查询' },
  { id: 'reports', label: '报表输出' },
  { id: 'system-settings', label: '系统设置', requiredPermission: 'system_settings' },
]

/**
 * The key type leaves out reports, whose entries depend on the standard. The calls of `entry` run
 * while this module loads; that works because a function declaration is hoisted, whereas a `const`
 * arrow at the bottom would throw here.
 */
export const BASE_MODULE_SUB_MENUS: Record<Exclude<ModuleId, 'reports'>, readonly MenuEntry[]> = {
  home: [],
  'ledger-settings': [
    entry('subject-settings', '会计科目设置', 'SubjectSettings', 'ledger_settings'),
    entry('auxiliary-settings', '辅助账设置', 'AuxiliarySettings', 'ledger_settings'),
    entry('initial-balance', '期初数录入', 'InitialBalance', 'ledger_settings'),
    entry('cashflow-mapping', '现金流量匹配设置', 'CashFlowMapping', 'ledger_settings'),
    entry('pl-carryforward', '期末损益结转设置', 'PLCarryForward', 'ledger_settings'),
    entry('backup', '账套备份', 'Backup', 'ledger_settings'),
  ],
  accounting: [
    entry('electronic-voucher', '电子凭证', 'ElectronicVoucherPage', 'voucher_entry'),
    entry('voucher-entry', '凭证录入', 'VoucherEntry'),
    entry('voucher-list', '凭证管理', 'VoucherList'),
    entry('voucher-query', '凭证查询', 'VoucherQuery'),
    entry('pl-settle', '期末损益结转', 'PLSettle'),
    entry('period-close', '结账', 'PeriodClose'),
  ],
  'ledger-query': [
    entry('subject-balance', '科目余额表', 'SubjectBalance'),
    entry('detail-ledger', '科目明细账', 'DetailLedger'),
    entry('journal', '序时账', 'Journal'),
    entry('auxiliary-balance', '辅助余额表', 'AuxiliaryBalance'),
    entry('auxiliary-detail', '辅助明细账', 'AuxiliaryDetail'),
  ],
  'system-settings': [
    { ...entry('audit-log', '操作日志', 'AuditLogPage'), adminOnly: true },
    entry('system-params', '系统参数设置', 'SystemParams', 'system_settings'),
    entry('user-management', '账号管理', 'UserManagement', 'system_settings'),
    entry('accounting-standard', '会计准则设置', 'AccountingStandard', 'system_settings'),
  ],
}

/**
 * A new member of StandardType fails to compile until it has its own list here.
 */
export const REPORT_SUB_MENUS: Record<StandardType, readonly MenuEntry[]> = {
  enterprise: [
    entry('report-query', '报表查询', 'ReportQuery'),
    entry('balance-sheet', '资产负债表', 'BalanceSheet'),
    entry('income-statement', '利润表', 'IncomeStatement'),
    entry('cashflow-statement', '现金流量表', 'CashFlowStatement'),
    entry('equity-statement', '所有者权益变动表', 'EquityStatement'),
  ],
  npo: [
    entry('report-query', '报表查询', 'ReportQuery'),
    entry('tax-template', '税务模板', 'TaxTemplate'),
    entry('balance-sheet', '资产负债表', 'BalanceSheet'),
    entry('activity-statement', '业务活动表', 'ActivityStatement'),
    entry('cashflow-statement', '现金流量表', 'CashFlowStatement'),
  ],
}

/** The pages that can open after signing in; home is the fallback. */
export const HOME_TAB_PRESETS: readonly [TabDescriptor, ...TabDescriptor[]] = [
  { id: 'home', title: '首页', componentType: 'Home' },
  { id: 'voucher-entry', title: '凭证录入', componentType: 'VoucherEntry' },
  { id: 'voucher-list', title: '凭证管理', componentType: 'VoucherList' },
  { id: 'voucher-query', title: '凭证查询', componentType: 'VoucherQuery' },
  { id: 'subject-balance', title: '科目余额表', componentType: 'SubjectBalance' },
  { id: 'report-query', title: '报表查询', componentType: 'ReportQuery' },
]

/** Decides what is offered; every request is authorised again by the main process. */
export function hasPermissionAccess(user: MenuUser, permission?: PermissionKey): boolean {
  // Where no permission is required, even a null user passes. Otherwise an administrator passes
  // whatever the record holds, and others need exactly true. With `{}` the key `voucher_entry`
  // gives undefined, so the electronic vouchers are hidden, while the voucher list, which names no
  // permission, stays.
  return !permission || user?.isAdmin === true || user?.permissions[permission] === true
}

export function getVisibleMainModules(user: MenuUser): MainModule[] {
  return MAIN_MODULES.filter((module) => hasPermissionAccess(user, module.requiredPermission))
}

export function getModuleSubMenus(
  module: ModuleId,
  standard: StandardType = 'enterprise',
): readonly MenuEntry[] {
  // An undefined standard has become enterprise by now; outside reports it has no effect. The
  // comparison also narrows the type, since the second table has no reports key.
  return module === 'reports' ? REPORT_SUB_MENUS[standard] : BASE_MODULE_SUB_MENUS[module]
}

export function getVisibleModuleSubMenus(
  module: ModuleId,
  standard: StandardType | undefined,
  user: MenuUser,
): MenuEntry[] {
  // A hidden module yields nothing, so an entry added to it without a permission of its own stays
  // hidden too.
  if (!getVisibleMainModules(user).some(({ id }) => id === module)) return []
  return getModuleSubMenus(module, standard).filter(
    (item) =>
      (!item.adminOnly || user?.isAdmin === true) && hasPermissionAccess(user, item.requiredPermission),
  )
}

export function getHomeTabPreset(key: string): TabDescriptor | undefined {
  // Being a menu entry is not enough: `journal` is one but no preset, so it gives undefined.
  return HOME_TAB_PRESETS.find(({ id }) => id === key)
}

/** The page that opens after signing in. */
export function resolveStartupTabPreset(key?: string): TabDescriptor {
  // A missing key becomes home at the first `??`. An empty or unknown key passes it unchanged,
  // matches no id and ends at the first preset, which the tuple type guarantees to exist.
  return getHomeTabPreset(key ?? 'home') ?? HOME_TAB_PRESETS[0]
}

function entry(
  id: string,
  title: string,
  componentType: PageType,
  requiredPermission?: PermissionKey,
): MenuEntry {
  return { id, title, componentType, requiredPermission }
}
