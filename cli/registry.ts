/*
 * Maps each domain and action of the command line to a handler. A constant for each command module
 * wraps a dynamic import in a function, and the table calls these constants with the name of a
 * command, so the handlers are built while this module loads but the imports wait until their
 * function is called. The constants must therefore stand above the table that uses them. The three
 * session commands take their own way through session, and some entries pass NO_PAYLOAD as a
 * second argument.
 */
import { type CliHandler, commandsOf, NO_PAYLOAD } from './commandHandlers.ts'

// One line for each module of commands: the names of its commands stand in the table below.
const users = commandsOf(() => import('../main/commands/users/authCommands.ts'))
/**
 * Serves the whole audit-log domain. The rights test expects both of its commands to be refused to
 * anybody but an administrator.
 */
const auditLog = commandsOf(() => import('../main/commands/logs/auditLogCommands.ts'))
/**
 * Serves the subject-template and custom-template actions, which stand under settings. The ledger
 * actions templates and apply-template have similar names but come from ledgers.
 */
const templates = commandsOf(() => import('../main/commands/templates/templateCommands.ts'))
/**
 * Serves the whole ledger domain. Only list and templates are registered with NO_PAYLOAD.
 */
const ledgers = commandsOf(() => import('../main/commands/ledgers/ledgerCommands.ts'))
/**
 * One module for two domains, subject and auxiliary. Their actions have the same names except for
 * search, which only subject has, so an entry must name the right command: subject list is
 * listSubjectsCommand, auxiliary list is listAuxiliaryItemsCommand.
 */
const accounts = commandsOf(() => import('../main/commands/accounts/accountCommands.ts'))
/**
 * In the cashflow domain, items and list are different things: items calls the command for cash
 * flow items, while list, create, update and delete call those for mappings.
 */
const cashFlow = commandsOf(() => import('../main/commands/accounts/cashFlowCommands.ts'))
/**
 * Serves the queries of the book domain; book export is bound to bookExport.
 */
const books = commandsOf(() => import('../main/commands/books/bookCommands.ts'))
/**
 * Has a module of its own for a single entry, so that running a query does not by itself ask for
 * the export module.
 */
const bookExport = commandsOf(() => import('../main/commands/books/bookExportCommands.ts'))
/**
 * The voucher domain is spread over four modules. In this one, save is bound to
 * createVoucherCommand, and update has its own command.
 */
const vouchers = commandsOf(() => import('../main/commands/vouchers/voucherCommands.ts'))
/**
 * Holds the reading side of vouchers. The rights test lets list and entries pass without a special
 * right, but export-edit-payload needs voucher_entry like the commands that write.
 */
const voucherLists = commandsOf(() => import('../main/commands/vouchers/voucherListCommands.ts'))
/**
 * Serves voucher batch alone, which the rights test also puts under voucher_entry.
 */
const voucherBatches = commandsOf(() => import('../main/commands/vouchers/voucherBatchCommands.ts'))
/**
 * Serves swap and renumber, which change numbers or positions of vouchers that exist; next-number
 * comes from vouchers.
 */
const voucherNumbers = commandsOf(() => import('../main/commands/vouchers/voucherNumberCommands.ts'))
/**
 * Lies in the accounts folder but serves a domain of its own, initial-balance. Both of its
 * commands need ledger_settings, even the one that only lists.
 */
const initialBalances = commandsOf(() => import('../main/commands/accounts/initialBalanceCommands.ts'))
/**
 * Serves both period and carry-forward. Their rights differ within the module: close, reopen and
 * execute need bookkeeping, carry-forward save needs ledger_settings, and status, rules and
 * preview need nothing beyond a session and the ledger.
 */
const periods = commandsOf(() => import('../main/commands/closing/periodCommands.ts'))
/**
 * The settings domain is put together from four modules: this one, diagnostics, wallpapers and
 * templates. Their actions share one object, so the prefixes, such as system- here, keep the keys
 * apart; a repeated key would be an error.
 */
const settings = commandsOf(() => import('../main/commands/settings/settingsCommands.ts'))
/**
 * Only set-dir and export are registered without NO_PAYLOAD. The catalog marks open-dir as needing
 * the desktop, and its test expects an alternative that does not.
 */
const diagnostics = commandsOf(() => import('../main/commands/settings/diagnosticsCommands.ts'))
/**
 * Has two status commands, one for the wallpaper and one for that of the login screen. None of its
 * actions asks for a special right in the rights test, unlike the system and diagnostics ones.
 */
const wallpapers = commandsOf(() => import('../main/commands/settings/wallpaperCommands.ts'))
/**
 * Serves list, detail, generate and delete of the report domain; the three exports come from the
 * next two modules that name reports or tax.
 */
const reports = commandsOf(() => import('../main/commands/reporting/reportingCommands.ts'))
/**
 * One report or a batch of them: export and export-batch are separate commands, not one with a
 * switch.
 */
const reportExports = commandsOf(() => import('../main/commands/reporting/reportExportCommands.ts'))
/**
 * Serves the whole print domain. The rights test first runs prepare and lays its result over the
 * payload for the other commands. Only open-preview and print are marked as needing the desktop.
 */
const printing = commandsOf(() => import('../main/commands/printing/printCommands.ts'))
/**
 * Serves report export-tax-template alone.
 */
const taxTemplate = commandsOf(() => import('../main/commands/reporting/taxTemplateCommand.ts'))
/**
 * Serves create, list, validate and delete; import and restore of the same domain have modules of
 * their own.
 */
const backups = commandsOf(() => import('../main/commands/packages/backupCommands.ts'))
/**
 * Needs ledger_settings like the other backup commands, apart from restore.
 */
const backupImport = commandsOf(() => import('../main/commands/packages/backupImportCommand.ts'))
/**
 * The one backup command that is for administrators only, as the rights test expects.
 */
const backupRestore = commandsOf(() => import('../main/commands/packages/backupRestoreCommand.ts'))
/**
 * Serves the whole archive domain, reading the manifest included.
 */
const archives = commandsOf(() => import('../main/commands/packages/archiveCommands.ts'))
/**
 * Serves the evoucher domain except for import.
 */
const electronicVouchers = commandsOf(
  () => import('../main/commands/electronicVouchers/electronicVoucherCommands.ts'),
)
/**
 * Serves evoucher import alone, so the other evoucher commands do not ask for this module through
 * their own constant.
 */
const electronicVoucherImport = commandsOf(
  () => import('../main/commands/electronicVouchers/electronicVoucherImportCommand.ts'),
)

/** The handler of every command, by domain and action, in the order of the short help. */
export const REGISTRY: Record<string, Record<string, CliHandler>> = {
  auth: {
    login: session('login'),
    logout: session('logout'),
    whoami: session('whoami'),
    'list-users': users('listUsersCommand', NO_PAYLOAD),
    'create-user': users('createUserCommand'),
    'update-user': users('updateUserCommand'),
    'delete-user': users('deleteUserCommand'),
  },
  'audit-log': {
    list: auditLog('listAuditLogsCommand'),
    export: auditLog('exportAuditLogsCommand'),
  },
  ledger: {
    list: ledgers('listLedgersCommand', NO_PAYLOAD),
    create: ledgers('createLedgerCommand'),
    update: ledgers('updateLedgerCommand'),
    delete: ledgers('deleteLedgerCommand'),
    periods: ledgers('listLedgerPeriodsCommand'),
    overview: ledgers('getLedgerYearOverviewCommand'),
    templates: ledgers('listLedgerTemplatesCommand', NO_PAYLOAD),
    'apply-template': ledgers('applyLedgerTemplateCommand'),
    risk: ledgers('getLedgerDeletionRiskCommand'),
  },
  subject: {
    list: accounts('listSubjectsCommand'),
    search: accounts('searchSubjectsCommand'),
    create: accounts('createSubjectCommand'),
    update: accounts('updateSubjectCommand'),
    delete: accounts('deleteSubjectCommand'),
  },
  auxiliary: {
    list: accounts('listAuxiliaryItemsCommand'),
    create: accounts('createAuxiliaryItemCommand'),
    update: accounts('updateAuxiliaryItemCommand'),
    delete: accounts('deleteAuxiliaryItemCommand'),
  },
  cashflow: {
    items: cashFlow('listCashFlowItemsCommand'),
    list: cashFlow('listCashFlowMappingsCommand'),
    create: cashFlow('createCashFlowMappingCommand'),
    update: cashFlow('updateCashFlowMappingCommand'),
    delete: cashFlow('deleteCashFlowMappingCommand'),
  },
  voucher: {
    'next-number': vouchers('getNextVoucherNumberCommand'),
    save: vouchers('createVoucherCommand'),
    update: vouchers('updateVoucherCommand'),
    'export-edit-payload': voucherLists('exportVoucherEditPayloadCommand'),
    list: voucherLists('listVouchersCommand'),
    entries: voucherLists('getVoucherEntriesCommand'),
    swap: voucherNumbers('swapVoucherPositionsCommand'),
    renumber: voucherNumbers('renumberVoucherNumbersCommand'),
    batch: voucherBatches('voucherBatchActionCommand'),
  },
  'initial-balance': {
    list: initialBalances('listInitialBalancesCommand'),
    save: initialBalances('saveInitialBalancesCommand'),
  },
  period: {
    status: periods('getPeriodStatusCommand'),
    close: periods('closePeriodCommand'),
    reopen: periods('reopenPeriodCommand'),
  },
  'carry-forward': {
    rules: periods('listCarryForwardRulesCommand'),
    save: periods('saveCarryForwardRulesCommand'),
    preview: periods('previewCarryForwardCommand'),
    execute: periods('executeCarryForwardCommand'),
  },
  settings: {
    'system-get': settings('getSystemParamsCommand', NO_PAYLOAD),
    'system-set': settings('setSystemParamCommand'),
    'runtime-defaults-get': settings('getRuntimeDefaultsCommand', NO_PAYLOAD),
    'preferences-get': settings('getUserPreferencesCommand', NO_PAYLOAD),
    'preferences-set': settings('setUserPreferencesCommand'),
    'diagnostics-status': diagnostics('getDiagnosticsStatusCommand', NO_PAYLOAD),
    'diagnostics-set-dir': diagnostics('setDiagnosticsDirectoryCommand'),
    'diagnostics-reset-dir': diagnostics('resetDiagnosticsDirectoryCommand', NO_PAYLOAD),
    'diagnostics-export': diagnostics('exportDiagnosticsLogsCommand'),
    'diagnostics-open-dir': diagnostics('openDiagnosticsDirectoryCommand', NO_PAYLOAD),
    'wallpaper-status': wallpapers('getWallpaperStateCommand', NO_PAYLOAD),
    'wallpaper-login-status': wallpapers('getLoginWallpaperStateCommand', NO_PAYLOAD),
    'wallpaper-analyze': wallpapers('analyzeWallpaperCommand'),
    'wallpaper-apply': wallpapers('applyWallpaperCommand'),
    'wallpaper-restore': wallpapers('restoreWallpaperCommand', NO_PAYLOAD),
    'subject-template-get': templates('getSubjectTemplateCommand'),
    'subject-template-reference': templates('getSubjectTemplateReferenceCommand'),
    'subject-template-parse-import': templates('parseSubjectTemplateImportCommand'),
    'subject-template-save': templates('saveSubjectTemplateCommand'),
    'subject-template-import': templates('importSubjectTemplateCommand'),
    'subject-template-download': templates('downloadSubjectTemplateCommand'),
    'subject-template-clear': templates('clearSubjectTemplateCommand'),
    'custom-template-list': templates('listCustomTemplatesCommand', NO_PAYLOAD),
    'custom-template-get': templates('getCustomTemplateCommand'),
    'custom-template-save': templates('saveCustomTemplateCommand'),
    'custom-template-import': templates('importCustomTemplateCommand'),
    'custom-template-clear-entries': templates('clearCustomTemplateEntriesCommand'),
    'custom-template-delete': templates('deleteCustomTemplateCommand'),
  },
  print: {
    prepare: printing('preparePrintCommand'),
    status: printing('getPrintJobStatusCommand'),
    model: printing('getPrintPreviewModelCommand'),
    'update-settings': printing('updatePrintPreviewSettingsCommand'),
    'open-preview': printing('openPrintPreviewCommand'),
    print: printing('printPreparedJobCommand'),
    'export-html': printing('exportPreparedJobHtmlCommand'),
    'export-pdf': printing('exportPreparedJobPdfCommand'),
    dispose: printing('disposePrintJobCommand'),
  },
  report: {
    list: reports('listReportsCommand'),
    detail: reports('getReportDetailCommand'),
    generate: reports('generateReportCommand'),
    delete: reports('deleteReportCommand'),
    export: reportExports('exportReportCommand'),
    'export-batch': reportExports('exportReportsBatchCommand'),
    'export-tax-template': taxTemplate('exportTaxTemplateCommand'),
  },
  book: {
    'subject-balances': books('listSubjectBalancesCommand'),
    'detail-ledger': books('getDetailLedgerCommand'),
    journal: books('getJournalCommand'),
    'aux-balances': books('getAuxiliaryBalancesCommand'),
    'aux-detail': books('getAuxiliaryDetailCommand'),
    export: bookExport('exportBookQueryCommand'),
  },
  backup: {
    create: backups('createBackupCommand'),
    list: backups('listBackupsCommand'),
    validate: backups('validateBackupCommand'),
    import: backupImport('importBackupCommand'),
    delete: backups('deleteBackupCommand'),
    restore: backupRestore('restoreBackupCommand'),
  },
  archive: {
    export: archives('exportArchiveCommand'),
    list: archives('listArchivesCommand'),
    validate: archives('validateArchiveCommand'),
    delete: archives('deleteArchiveCommand'),
    manifest: archives('getArchiveManifestCommand'),
  },
  evoucher: {
    link: electronicVouchers('linkElectronicVoucherCommand'),
    import: electronicVoucherImport('importElectronicVoucherCommand'),
    list: electronicVouchers('listElectronicVouchersCommand'),
    verify: electronicVouchers('verifyElectronicVoucherCommand'),
    parse: electronicVouchers('parseElectronicVoucherCommand'),
    convert: electronicVouchers('convertElectronicVoucherCommand'),
  },
}

/** Signing in and out changes the session file, which belongs to the command line alone. */
function session(name: 'login' | 'logout' | 'whoami'): CliHandler {
  // The table calls session while this module is still loading, which works because a function
  // declaration is hoisted; a const arrow function in this place would throw. The import runs at
  // each call, but the module is loaded once and then taken from the cache. The type of name
  // admits only the three exports used above.
  return async (call) => (await import('./session/sessionCommands.ts'))[name](call)
}
