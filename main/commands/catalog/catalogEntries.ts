/*
 * Holds the commands as plain data. COMMANDS is built once, when the module loads, by one call of
 * command() per entry, which splits the key and fills in whatever the entry leaves out; an entry
 * therefore states just what sets it apart. The one import is a type and is gone at run time, so
 * reading the table loads no command's code. Entries are raw: aliases may still be empty, and
 * catalog.ts fills them in and checks that they differ before the list is handed out.
 */
import type { RequestName } from '../../../shared/contracts/ipc.ts'

/** What the front ends of the command line know of a command without loading it. */
export interface CommandMetadata {
  /**
   * The part of the key before the space. It may hold hyphens, as in audit-log or carry-forward,
   * but no space, since the space is what separates it from the action.
   */
  domain: string
  /**
   * Unique within its domain only: list occurs under ledger, voucher, backup and others. A command
   * is therefore always looked up by both parts together, and catalog.ts joins them again with a
   * space to name it in the help and in errors.
   */
  action: string
  /**
   * Doubles as the alias where the entry gives none, so rewording it then changes what a user can
   * type. For example, voucher save has no alias and answers to 创建凭证, while evoucher verify keeps
   * its alias 更新电子凭证校验结果 however its description reads. Two entries without an alias may not share
   * a description, or the whole list is refused as holding a duplicate. When a description grows
   * into a long explanation, a short alias keeps the command easy to type.
   */
  description: string
  /** As handed out exactly one Chinese text, which can be typed in place of domain and action. */
  aliases: string[]
  /**
   * command() sets this to true for all entries and doesn't take it from the options.
   */
  batchSafe: boolean
  /**
   * True for the commands that act through a window or the desktop: opening the diagnostics
   * folder, opening the print preview and printing. Each of these names an alternative as a domain
   * and action joined by a space, for example print export-pdf for print print. That is a plain
   * string which the compiler doesn't compare with the table, so renaming a command means
   * searching for it here too. A file dialog on the screens' side doesn't count: report export has
   * an assisted request, yet this stays false.
   */
  desktopAssisted: boolean
  /** The commands that do without a desktop what this one needs it for. */
  headlessAlternatives?: string[]
  /**
   * False for auth login alone, which has to run before there is a session. Even settings
   * wallpaper-login-status, which concerns the login page, keeps the default of true.
   */
  requiresSession: boolean
  /**
   * Tells which commands begin or end the session: auth login has 'login', auth logout has
   * 'logout', and the rest keep 'none'. Logging out still requires a session.
   */
  sessionEffect: 'login' | 'logout' | 'none'
  /** The requests with which the screens do the same work. */
  uiMethods: RequestName[]
  /** Requests for the same work, where the desktop first lets the user choose a file or a folder. */
  uiAssistedMethods: RequestName[]
  /**
   * Not the full list of a command's parameters: ledger overview takes a year as well, as its
   * description says, but this type has no name for it. In the table, period never stands without
   * ledgerId, and username and password occur just for auth login. A new kind of hint has to be
   * added to this union before an entry can use it.
   */
  promptHints: ('username' | 'password' | 'ledgerId' | 'period')[]
}

/** All commands of the command line, in the order in which the help lists them. */
export const COMMANDS: readonly CommandMetadata[] = [
  command('auth login', '登录当前 CLI 会话', {
    aliases: ['登录'],
    requiresSession: false,
    sessionEffect: 'login',
    uiMethods: ['auth:login'],
    promptHints: ['username', 'password'],
  }),
  command('auth logout', '退出当前 CLI 会话', {
    aliases: ['退出登录'],
    sessionEffect: 'logout',
    uiMethods: ['auth:logout'],
  }),
  command('auth whoami', '查看当前登录用户', { aliases: ['我是谁'] }),
  command('auth list-users', '列出全部用户', { uiMethods: ['auth:listUsers'] }),
  command('auth create-user', '创建用户', { uiMethods: ['auth:createUser'] }),
  command('auth update-user', '更新用户', { uiMethods: ['auth:updateUser'] }),
  command('auth delete-user', '删除用户', { uiMethods: ['auth:deleteUser'] }),
  command(
    'audit-log list',
    '查询操作日志（管理员；支持状态、operationId、带时区时间范围与cursor；limit默认200、最多1000）',
    { uiMethods: ['auditLog:list'] },
  ),
  command(
    'audit-log export',
    '限量导出操作日志（管理员；返回hasMore/nextCursor，使用filters.cursor继续导出后续页）',
    { uiMethods: ['auditLog:export'] },
  ),
  command('ledger list', '查看账套列表', { aliases: ['账套列表'], uiMethods: ['ledger:list'] }),
  command('ledger create', '创建账套', { uiMethods: ['ledger:create'] }),
  command('ledger update', '更新账套', { uiMethods: ['ledger:update'] }),
  command('ledger delete', '删除账套；缺少已校验备份或档案时需传 riskAcknowledged=true 明确确认风险', {
    uiMethods: ['ledger:delete'],
    promptHints: ['ledgerId'],
  }),
  command('ledger risk', '获取账套删除风险快照', {
    uiMethods: ['ledger:deletionRisk'],
    promptHints: ['ledgerId'],
  }),
  command('ledger overview', '查看账套年度概览（--ledgerId、--year；有效凭证张数与每月结账状态）', {
    aliases: ['账套年度概览'],
    uiMethods: ['ledger:yearOverview'],
    promptHints: ['ledgerId'],
  }),
  command('ledger periods', '查看账套期间列表', {
    aliases: ['期间列表'],
    uiMethods: ['ledger:periods'],
    promptHints: ['ledgerId'],
  }),
  command('ledger templates', '列出标准账套模板', { uiMethods: ['ledger:standardTemplates'] }),
  command('ledger apply-template', '应用账套标准模板', {
    uiMethods: ['ledger:applyStandardTemplate'],
    promptHints: ['ledgerId'],
  }),
  command('subject list', '查看科目列表', { uiMethods: ['subject:list'], promptHints: ['ledgerId'] }),
  command('subject search', '搜索末级科目', { uiMethods: ['subject:search'], promptHints: ['ledgerId'] }),
  command('subject create', '创建科目', { uiMethods: ['subject:create'] }),
  command('subject update', '更新科目', { uiMethods: ['subject:update'] }),
  command('subject delete', '删除科目', { uiMethods: ['subject:delete'] }),
  command('auxiliary list', '查看辅助项', {
    uiMethods: ['auxiliary:list', 'auxiliary:listByCategory'],
    promptHints: ['ledgerId'],
  }),
  command('auxiliary create', '创建辅助项', { uiMethods: ['auxiliary:create'] }),
  command('auxiliary update', '更新辅助项', { uiMethods: ['auxiliary:update'] }),
  command('auxiliary delete', '删除辅助项', { uiMethods: ['auxiliary:delete'] }),
  command('cashflow items', '查看现金流量项目', { uiMethods: ['cashFlow:items'], promptHints: ['ledgerId'] }),
  command('cashflow list', '查看现金流量映射规则', {
    uiMethods: ['cashFlow:mappings'],
    promptHints: ['ledgerId'],
  }),
  command('cashflow create', '创建现金流量映射规则', { uiMethods: ['cashFlow:createMapping'] }),
  command('cashflow update', '更新现金流量映射规则', { uiMethods: ['cashFlow:updateMapping'] }),
  command('cashflow delete', '删除现金流量映射规则', { uiMethods: ['cashFlow:deleteMapping'] }),
  command('voucher next-number', '获取下一个凭证号；已删除凭证不占用新号', {
    uiMethods: ['voucher:nextNumber'],
    promptHints: ['ledgerId', 'period'],
  }),
  command('voucher save', '创建凭证', { uiMethods: ['voucher:save'] }),
  command('voucher update', '更新凭证', { uiMethods: ['voucher:update'] }),
  command('voucher export-edit-payload', '导出凭证编辑载荷', { aliases: ['导出凭证编辑载荷'] }),
  command('voucher list', '查询凭证列表；默认隐藏已删除凭证，status=all 可包含已删除', {
    aliases: ['凭证列表'],
    uiMethods: ['voucher:list'],
    promptHints: ['ledgerId'],
  }),
  command('voucher entries', '查询凭证明细', { uiMethods: ['voucher:entries'] }),
  command('voucher swap', '交换凭证位置', { uiMethods: ['voucher:swapPositions'] }),
  command('voucher renumber', '整理有效凭证号；已删除凭证保留历史编号', {
    aliases: ['整理凭证号'],
    uiMethods: ['voucher:renumber'],
    promptHints: ['ledgerId', 'period'],
  }),
  command('voucher batch', '批量处理凭证', { uiMethods: ['voucher:batchAction'] }),
  command('initial-balance list', '查询期初余额', {
    uiMethods: ['initialBalance:list'],
    promptHints: ['ledgerId', 'period'],
  }),
  command('initial-balance save', '保存期初余额', { uiMethods: ['initialBalance:save'] }),
  command('period status', '查看期间状态', {
    aliases: ['期间状态'],
    uiMethods: ['period:status'],
    promptHints: ['ledgerId', 'period'],
  }),
  command('period close', '结账', { uiMethods: ['period:close'] }),
  command('period reopen', '反结账', { uiMethods: ['period:reopen'] }),
  command('carry-forward rules', '查看损益结转规则', {
    uiMethods: ['carryForward:rules'],
    promptHints: ['ledgerId'],
  }),
  command('carry-forward save', '保存损益结转规则', { uiMethods: ['carryForward:saveRules'] }),
  command('carry-forward preview', '预览损益结转凭证', {
    uiMethods: ['carryForward:preview'],
    promptHints: ['ledgerId', 'period'],
  }),
  command('carry-forward execute', '执行损益结转', {
    uiMethods: ['carryForward:execute'],
    promptHints: ['ledgerId', 'period'],
  }),
  command('report list', '查询报表快照列表', {
    aliases: ['报表列表'],
    uiMethods: ['report:list'],
    promptHints: ['ledgerId'],
  }),
  command('report detail', '查询报表快照详情', { uiMethods: ['report:detail'] }),
  command('report generate', '生成报表快照', { uiMethods: ['report:generate'] }),
  command('report delete', '删除报表快照', { uiMethods: ['report:delete'] }),
  command('report export', '导出报表快照；PDF 与 HTML 版式同源', { uiAssistedMethods: ['report:export'] }),
  command('report export-batch', '批量导出报表快照；PDF 与 HTML 版式同源', {
    uiAssistedMethods: ['report:batchExport'],
  }),
  command('report export-tax-template', '导出民非税务申报 Excel 模板', {
    aliases: ['税务模板导出'],
    uiMethods: ['report:exportTaxTemplate'],
    uiAssistedMethods: ['report:chooseTaxTemplateDirectory'],
    promptHints: ['ledgerId'],
  }),
  command('book subject-balances', '查询科目余额表', {
    aliases: ['科目余额表'],
    uiMethods: ['book:subjectBalances'],
    promptHints: ['ledgerId', 'period'],
  }),
  command('book detail-ledger', '查询明细账', { uiMethods: ['book:detailLedger'] }),
  command('book journal', '查询序时账', { uiMethods: ['book:journal'] }),
  command('book aux-balances', '查询辅助余额表', { uiMethods: ['book:auxiliaryBalances'] }),
  command('book aux-detail', '查询辅助明细账', { uiMethods: ['book:auxiliaryDetail'] }),
  command('book export', '导出账簿查询结果', { uiAssistedMethods: ['book:export'] }),
  command('backup create', '创建账套备份包', {
    uiAssistedMethods: ['backup:create'],
    promptHints: ['ledgerId'],
  }),
  command('backup list', '查询备份包列表', { uiMethods: ['backup:list'], promptHints: ['ledgerId'] }),
  command('backup validate', '校验备份包', { uiMethods: ['backup:validate'] }),
  command('backup import', '导入账套备份包为新账套', { uiAssistedMethods: ['backup:import'] }),
  command('backup delete', '删除备份包记录或实体', { uiMethods: ['backup:delete'] }),
  command('backup restore', '恢复整库备份', { uiAssistedMethods: ['backup:restore'] }),
  command('archive export', '导出电子会计档案', {
    uiAssistedMethods: ['archive:export'],
    promptHints: ['ledgerId'],
  }),
  command('archive list', '查询档案导出记录', { uiMethods: ['archive:list'], promptHints: ['ledgerId'] }),
  command('archive validate', '校验档案导出包', { uiMethods: ['archive:validate'] }),
  command('archive delete', '删除档案导出记录或实体', { uiMethods: ['archive:delete'] }),
  command('archive manifest', '查看档案导出清单', { uiMethods: ['archive:manifest'] }),
  command('evoucher import', '导入电子凭证原件', {
    uiMethods: ['electronicVoucher:import'],
    promptHints: ['ledgerId'],
  }),
  command('evoucher list', '查询电子凭证记录', {
    uiMethods: ['electronicVoucher:list'],
    promptHints: ['ledgerId'],
  }),
  command('evoucher verify', '检查原件完整性或记录有明确依据的人工核验（非自动验真）', {
    aliases: ['更新电子凭证校验结果'],
    uiMethods: ['electronicVoucher:verify'],
  }),
  command('evoucher parse', '保存已核验电子凭证的人工摘录复核数据', {
    aliases: ['解析电子凭证结构化数据'],
    uiMethods: ['electronicVoucher:parse'],
  }),
  command('evoucher convert', '生成电子凭证预填数据（保存成功后才关联入账）', {
    aliases: ['将电子凭证转换为凭证草稿'],
    uiMethods: ['electronicVoucher:convert'],
  }),
  command('evoucher link', '将已核验且复核完成的电子凭证关联同账套已记账凭证', {
    aliases: ['关联电子凭证'],
    uiMethods: ['electronicVoucher:link'],
  }),
  command('settings system-get', '读取系统参数', { uiMethods: ['settings:systemParams'] }),
  command('settings system-set', '设置系统参数', { uiMethods: ['settings:setSystemParam'] }),
  command('settings runtime-defaults-get', '读取运行时默认值', { uiMethods: ['settings:runtimeDefaults'] }),
  command('settings preferences-get', '读取当前用户偏好', { uiMethods: ['settings:preferences'] }),
  command('settings preferences-set', '更新当前用户偏好', { uiMethods: ['settings:setPreferences'] }),
  command('settings diagnostics-status', '读取诊断日志状态', { uiMethods: ['settings:errorLogStatus'] }),
  command('settings diagnostics-set-dir', '设置诊断日志目录', {
    uiAssistedMethods: ['settings:chooseDiagnosticsLogDirectory'],
  }),
  command('settings diagnostics-reset-dir', '恢复默认诊断日志目录', {
    uiMethods: ['settings:restoreDiagnosticsLogDirectory'],
  }),
  command('settings diagnostics-export', '导出诊断日志', {
    uiAssistedMethods: ['settings:exportDiagnosticsLogs'],
  }),
  command('settings diagnostics-open-dir', '打开诊断日志目录', {
    desktopAssisted: true,
    headlessAlternatives: ['settings diagnostics-status'],
    uiMethods: ['settings:openErrorLogDirectory'],
  }),
  command('settings wallpaper-status', '读取当前用户壁纸状态', { uiMethods: ['settings:wallpaper'] }),
  command('settings wallpaper-login-status', '读取登录页壁纸状态', {
    uiMethods: ['settings:loginWallpaper'],
  }),
  command('settings wallpaper-analyze', '分析壁纸源文件并生成建议视口', {
    uiAssistedMethods: ['settings:chooseWallpaper'],
  }),
  command('settings wallpaper-apply', '裁切并应用当前用户壁纸', {
    uiMethods: ['settings:applyWallpaperCrop'],
  }),
  command('settings wallpaper-restore', '恢复默认壁纸', { uiMethods: ['settings:restoreDefaultWallpaper'] }),
  command('settings subject-template-get', '读取一级科目模板', { uiMethods: ['settings:subjectTemplate'] }),
  command('settings subject-template-reference', '读取一级科目模板参考数据', {
    uiMethods: ['settings:subjectTemplateReference'],
  }),
  command('settings subject-template-parse-import', '解析一级科目模板导入文件', {
    uiAssistedMethods: ['settings:parseTemplateImport'],
  }),
  command('settings subject-template-save', '保存一级科目模板', {
    uiMethods: ['settings:saveSubjectTemplate'],
  }),
  command('settings subject-template-import', '导入一级科目模板', {
    uiAssistedMethods: ['settings:importSubjectTemplate'],
  }),
  command('settings subject-template-download', '导出一级科目模板 Excel', {
    uiAssistedMethods: ['settings:downloadTemplateWorkbook'],
  }),
  command('settings subject-template-clear', '清空一级科目模板', {
    uiMethods: ['settings:clearSubjectTemplate'],
  }),
  command('settings custom-template-list', '列出独立自定义模板', { uiMethods: ['settings:customTemplates'] }),
  command('settings custom-template-get', '读取独立自定义模板详情', {
    uiMethods: ['settings:customTemplate'],
  }),
  command('settings custom-template-save', '保存独立自定义模板', {
    uiMethods: ['settings:saveCustomTemplate'],
  }),
  command('settings custom-template-import', '导入并保存独立自定义模板'),
  command('settings custom-template-clear-entries', '清空独立自定义模板条目', {
    uiMethods: ['settings:clearCustomTemplateEntries'],
  }),
  command('settings custom-template-delete', '删除独立自定义模板', {
    uiMethods: ['settings:deleteCustomTemplate'],
  }),
  command('print prepare', '创建打印任务', { uiMethods: ['print:prepare'] }),
  command('print status', '查询打印任务状态', { uiMethods: ['print:status'] }),
  command('print model', '读取打印预览模型', { uiMethods: ['print:previewModel'] }),
  command('print update-settings', '更新打印预览设置', { uiMethods: ['print:updatePreviewSettings'] }),
  command('print open-preview', '打开打印预览窗口', {
    desktopAssisted: true,
    headlessAlternatives: ['print export-html'],
    uiMethods: ['print:openPreview'],
  }),
  command('print print', '执行系统打印', {
    desktopAssisted: true,
    headlessAlternatives: ['print export-pdf'],
    uiMethods: ['print:print'],
  }),
  command('print export-html', '导出完整打印预览 HTML', { aliases: ['导出预览HTML'] }),
  command('print export-pdf', '导出打印版 PDF', { uiAssistedMethods: ['print:exportPdf'] }),
  command('print dispose', '释放打印任务', { uiMethods: ['print:dispose'] }),
]

/** Most commands need a signed-in user, work without a window and leave the session as it is. */
function command(
  key: `${string} ${string}`,
  description: string,
  {
    aliases = [],
    desktopAssisted = false,
    headlessAlternatives,
    requiresSession = true,
    sessionEffect = 'none',
    uiMethods = [],
    uiAssistedMethods = [],
    promptHints = [],
  }: Partial<CommandMetadata> = {},
): CommandMetadata {
  // 'ledger apply-template' becomes 'ledger' and 'apply-template'. The key's type promises at
  // least one space, which is what the cast rests on, but it also accepts a second one: 'a b c'
  // would compile and silently lose 'c', so multi-word actions are written with hyphens. As a
  // function declaration this is hoisted, which lets COMMANDS above call it while the module is
  // still loading; a const arrow function in this place would throw.
  const [domain, action] = key.split(' ') as [string, string]
  // The default arrays are created anew on each call, so no two entries share one. Spreading
  // undefined adds nothing, so an entry without alternatives lacks that key altogether instead of
  // holding undefined; an empty array would be kept. For example, command('book journal', …)
  // yields no alias, a required session, no session effect and the single request book:journal.
  // Domain, action and description come from the key and the second argument, even though the
  // options' type would also admit them.
  return {
    domain,
    action,
    description,
    aliases,
    batchSafe: true,
    desktopAssisted,
    ...(headlessAlternatives && { headlessAlternatives }),
    requiresSession,
    sessionEffect,
    uiMethods,
    uiAssistedMethods,
    promptHints,
  }
}
