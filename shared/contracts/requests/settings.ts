import type { StandardType } from '../../accountingStandards.ts'
import type { WallpaperState } from '../../wallpaper.ts'
import type { RequestOperation } from '../ipc.ts'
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
export type RuntimeDefaults = {
  default_voucher_word: '记' | '转' | '收' | '付'
  new_voucher_date_strategy: 'last_voucher_date' | 'period_start'
  voucher_list_default_status: 'all' | 'pending' | 'audited' | 'posted'
}

export interface PreferenceRequests {
  runtimeDefaults(): Promise<RuntimeDefaults>
  /** What the signed-in user has ever saved; a preference without a value of its own is absent. */
  preferences(): Promise<Partial<Record<string, string>>>
  wallpaper(): Promise<WallpaperState>
  /** Needs nobody to be signed in. */
  loginWallpaper(): Promise<WallpaperState>
  /** Changes the given preferences and keeps the others. Rejects when refused. */
  setPreferences(preferences: Record<string, string | null>): Promise<{ success: true }>
}

type UntypedOperation = Exclude<RequestOperation<'settings'>, keyof (TemplateRequests & PreferenceRequests)>

export type SettingsRequests = TemplateRequests &
  PreferenceRequests &
  Record<UntypedOperation, (...args: unknown[]) => Promise<unknown>>
