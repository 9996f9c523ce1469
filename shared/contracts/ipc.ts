/**
 * Every request that a screen of the main window can send to the main process, by feature. The bridge offers
 * exactly these, and the main process registers one handler for each.
 */
export const REQUESTS = {
  auth: ['login', 'logout', 'listUsers', 'createUser', 'updateUser', 'deleteUser'],
  ledger: [
    'yearOverview',
    'list',
    'create',
    'update',
    'delete',
    'deletionRisk',
    'periods',
    'standardTemplates',
    'applyStandardTemplate',
  ],
  subject: ['list', 'search', 'create', 'update', 'delete'],
  auxiliary: ['list', 'listByCategory', 'create', 'update', 'delete'],
  cashFlow: ['items', 'mappings', 'createMapping', 'updateMapping', 'deleteMapping'],
  carryForward: ['rules', 'saveRules', 'preview', 'execute'],
  voucher: ['nextNumber', 'list', 'entries', 'batchAction', 'swapPositions', 'renumber', 'save', 'update'],
  initialBalance: ['list', 'save'],
  period: ['status', 'close', 'reopen'],
  settings: [
    'systemParams',
    'runtimeDefaults',
    'preferences',
    'wallpaper',
    'loginWallpaper',
    'errorLogStatus',
    'chooseDiagnosticsLogDirectory',
    'restoreDiagnosticsLogDirectory',
    'setSystemParam',
    'setPreferences',
    'openErrorLogDirectory',
    'exportDiagnosticsLogs',
    'chooseWallpaper',
    'applyWallpaperCrop',
    'restoreDefaultWallpaper',
    'subjectTemplate',
    'subjectTemplateReference',
    'customTemplates',
    'customTemplate',
    'parseTemplateImport',
    'saveSubjectTemplate',
    'saveCustomTemplate',
    'downloadTemplateWorkbook',
    'importSubjectTemplate',
    'clearSubjectTemplate',
    'clearCustomTemplateEntries',
    'deleteCustomTemplate',
  ],
  auditLog: ['list', 'export'],
  backup: ['create', 'list', 'validate', 'import', 'delete', 'restore'],
  archive: ['export', 'list', 'validate', 'delete', 'manifest'],
  electronicVoucher: ['link', 'import', 'list', 'verify', 'parse', 'convert'],
  report: [
    'generate',
    'list',
    'detail',
    'export',
    'batchExport',
    'chooseTaxTemplateDirectory',
    'exportTaxTemplate',
    'delete',
  ],
  print: [
    'prepare',
    'status',
    'previewModel',
    'openPreview',
    'updatePreviewSettings',
    'print',
    'exportPdf',
    'dispose',
  ],
  book: ['subjectBalances', 'detailLedger', 'journal', 'auxiliaryBalances', 'auxiliaryDetail', 'export'],
} as const

export type RequestGroup = keyof typeof REQUESTS
export type RequestOperation<Group extends RequestGroup> = (typeof REQUESTS)[Group][number]

/** The name under which a request travels: its group and its operation, joined by a colon. */
export type RequestName = { [Group in RequestGroup]: `${Group}:${RequestOperation<Group>}` }[RequestGroup]

export const REQUEST_NAMES: readonly RequestName[] = Object.entries(REQUESTS).flatMap(([group, operations]) =>
  operations.map((operation) => `${group}:${operation}` as RequestName),
)

/** The four requests that a print preview window may send. */
export const PRINT_PREVIEW_REQUESTS = [
  'print:previewModel',
  'print:updatePreviewSettings',
  'print:print',
  'print:exportPdf',
] as const satisfies readonly RequestName[]

/** One-way message: an uncaught error of a page, for the error log. */
export const RENDERER_ERROR_MESSAGE = 'renderer-error'
