import type { StandardType } from '../../accountingStandards.ts'
import type {
  RUNTIME_DEFAULT_KEYS,
  SystemParamKey,
  SystemParamSnapshot,
} from '../../settings/systemParams.ts'
import type { WallpaperState } from '../../settings/wallpaper.ts'
import type { CropViewport, WallpaperSourceAnalysis } from '../../settings/wallpaperCrop.ts'
import type { LegacyIpcResult } from '../reply.ts'
import type {
  CustomTopLevelSubjectTemplate,
  IndependentCustomSubjectTemplate,
  SubjectTemplateEntry,
  TopLevelSubjectReference,
} from '../subjectTemplates.ts'

/** The complete new template of a standard. A description that is not given again is dropped. */
export interface SubjectTemplatePayload {
  standardType: StandardType
  templateName?: string
  templateDescription?: string | null
  entries: SubjectTemplateEntry[]
}

/** The complete new content of an independent template, or of a new one without an id. */
export interface CustomTemplatePayload {
  templateId?: string
  baseStandardType: StandardType
  templateName: string
  templateDescription?: string | null
  entries: SubjectTemplateEntry[]
}

/** A refusal carries its message alone. Requests that need a file ask for it in a dialog. */
export interface TemplateRequests {
  subjectTemplate(standardType: StandardType): Promise<CustomTopLevelSubjectTemplate>
  subjectTemplateReference(standardType: StandardType): Promise<TopLevelSubjectReference[]>
  customTemplates(): Promise<IndependentCustomSubjectTemplate[]>
  customTemplate(templateId: string): Promise<IndependentCustomSubjectTemplate | null>
  /** Reads a filled-in import workbook without storing anything. */
  parseTemplateImport(
    standardType: StandardType,
  ): Promise<LegacyIpcResult<{ sourcePath: string; template: CustomTopLevelSubjectTemplate }>>
  saveSubjectTemplate(
    template: SubjectTemplatePayload,
  ): Promise<LegacyIpcResult<{ template: CustomTopLevelSubjectTemplate }>>
  saveCustomTemplate(
    template: CustomTemplatePayload,
  ): Promise<LegacyIpcResult<{ template: IndependentCustomSubjectTemplate }>>
  downloadTemplateWorkbook(standardType: StandardType): Promise<LegacyIpcResult<{ filePath: string }>>
  /** Replaces the standard's template by the content of a workbook. */
  importSubjectTemplate(
    standardType: StandardType,
  ): Promise<LegacyIpcResult<{ template: CustomTopLevelSubjectTemplate; sourcePath: string }>>
  clearSubjectTemplate(standardType: StandardType): Promise<LegacyIpcResult>
  clearCustomTemplateEntries(
    templateId: string,
  ): Promise<LegacyIpcResult<{ template: IndependentCustomSubjectTemplate }>>
  /** Answers the template as it was. */
  deleteCustomTemplate(
    templateId: string,
  ): Promise<LegacyIpcResult<{ template: IndependentCustomSubjectTemplate }>>
}

/** What the voucher screens start with. */
export type RuntimeDefaults = Pick<SystemParamSnapshot, (typeof RUNTIME_DEFAULT_KEYS)[number]>

export interface SavedSystemParam {
  key: SystemParamKey
  value: string
  changed: boolean
}

export interface PreferenceRequests {
  systemParams(): Promise<SystemParamSnapshot>
  /** Rejects when the user may not. */
  setSystemParam(key: SystemParamKey, value: string): Promise<LegacyIpcResult<SavedSystemParam>>
  runtimeDefaults(): Promise<RuntimeDefaults>
  /** What the signed-in user has ever saved; a preference without a value of its own is absent. */
  preferences(): Promise<Partial<Record<string, string>>>
  /** Changes the given preferences and keeps the others. Rejects when refused. */
  setPreferences(preferences: Record<string, string | null>): Promise<{ success: true }>
}

/** Where the logs go, and whether today has any yet. */
export interface DiagnosticsLogStatus {
  mode: 'default' | 'custom'
  defaultLogDirectory: string
  customLogDirectory: string | null
  logDirectory: string
  runtimeLogPath: string
  errorLogPath: string
  runtimeLogExists: boolean
  errorLogExists: boolean
}

export interface ExportedLogs {
  exportDirectory: string
  filePaths: string[]
}

export interface LogFolderRequests {
  errorLogStatus(): Promise<DiagnosticsLogStatus>
  chooseDiagnosticsLogDirectory(): Promise<LegacyIpcResult<{ status: DiagnosticsLogStatus }>>
  restoreDiagnosticsLogDirectory(): Promise<LegacyIpcResult<{ status: DiagnosticsLogStatus }>>
  openErrorLogDirectory(): Promise<LegacyIpcResult<{ logDirectory: string }>>
  /** Asks for the folder when none is given. */
  exportDiagnosticsLogs(request?: { directoryPath?: string }): Promise<LegacyIpcResult<ExportedLogs>>
}

/** A picture that the user has picked, to be placed in the frame. */
export interface ChosenWallpaper {
  sourcePath: string
  sourceDataUrl: string
  extension: string
  analysis: WallpaperSourceAnalysis
}

/** Finished bytes are not cut, and have no viewport. */
export interface AppliedWallpaper {
  state: WallpaperState
  analysis: WallpaperSourceAnalysis | null
  viewport: CropViewport | null
  appliedExtension: string
}

export interface WallpaperRequests {
  wallpaper(): Promise<WallpaperState>
  /** Needs nobody to be signed in. */
  loginWallpaper(): Promise<WallpaperState>
  chooseWallpaper(): Promise<LegacyIpcResult<ChosenWallpaper>>
  applyWallpaperCrop(crop: {
    sourcePath: string
    extension: string
    viewport: CropViewport
  }): Promise<LegacyIpcResult<AppliedWallpaper>>
  restoreDefaultWallpaper(): Promise<LegacyIpcResult<{ state: WallpaperState }>>
}

export type SettingsRequests = PreferenceRequests & LogFolderRequests & WallpaperRequests & TemplateRequests
