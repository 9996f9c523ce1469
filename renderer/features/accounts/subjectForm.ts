import type {
  CreateSubjectPayload,
  SubjectRow,
  UpdateSubjectPayload,
} from '../../../shared/contracts/requests/subject.ts'
import type { AuxiliaryCategory } from '../../../shared/subjects/auxiliaryCategories.ts'

/** What the subject dialog holds. */
export interface SubjectForm {
  parentCode: string
  code: string
  name: string
  auxiliaryCategories: AuxiliaryCategory[]
  customAuxiliaryItemIds: number[]
  /** The subject's own tick. Below a cash subject the box is ticked whatever this says, and only there. */
  isCashFlow: boolean
}

/** Below such a subject there are cash subjects only. */
export function isCashSubject(subject: SubjectRow | undefined): boolean {
  return subject?.is_cash_flow === 1
}

export function createSubjectForm(parent: SubjectRow): SubjectForm {
  return {
    parentCode: parent.code,
    code: '',
    name: '',
    auxiliaryCategories: [],
    customAuxiliaryItemIds: [],
    isCashFlow: false,
  }
}

export function editSubjectForm(subject: SubjectRow): SubjectForm {
  return {
    parentCode: subject.parent_code ?? '',
    code: subject.code,
    name: subject.name,
    auxiliaryCategories: subject.auxiliary_categories,
    customAuxiliaryItemIds: subject.auxiliary_custom_items.map(({ id }) => id),
    isCashFlow: isCashSubject(subject),
  }
}

/** Without the category `custom` there are no custom items. */
export function toggleAuxiliaryCategory(form: SubjectForm, category: AuxiliaryCategory): SubjectForm {
  const auxiliaryCategories = toggle(form.auxiliaryCategories, category)
  const customAuxiliaryItemIds = auxiliaryCategories.includes('custom') ? form.customAuxiliaryItemIds : []
  return { ...form, auxiliaryCategories, customAuxiliaryItemIds }
}

export function toggleCustomAuxiliaryItem(form: SubjectForm, itemId: number): SubjectForm {
  return { ...form, customAuxiliaryItemIds: toggle(form.customAuxiliaryItemIds, itemId) }
}

function toggle<Value>(values: readonly Value[], value: Value): Value[] {
  return values.includes(value) ? values.filter((other) => other !== value) : [...values, value]
}

/** Whether two forms say the same; the order in which boxes were ticked says nothing. */
export function isSameSubjectForm(left: SubjectForm, right: SubjectForm): boolean {
  return toSignature(left) === toSignature(right)
}

function toSignature({ auxiliaryCategories, customAuxiliaryItemIds, ...rest }: SubjectForm): string {
  const { parentCode, code, name, isCashFlow } = rest
  return JSON.stringify([
    parentCode,
    code,
    name,
    isCashFlow,
    auxiliaryCategories.toSorted(),
    customAuxiliaryItemIds.toSorted((a, b) => a - b),
  ])
}

/** What keeps the form from being saved, or null. `edited` is the subject that it changes. */
export function findFormFault(
  form: SubjectForm,
  edited: SubjectRow | undefined,
  hasCustomItems: boolean,
): string | null {
  if (form.auxiliaryCategories.includes('custom')) {
    if (!hasCustomItems) return '自定义辅助项下暂无明细，请先维护'
    if (form.customAuxiliaryItemIds.length === 0) return '自定义辅助项至少选择一个明细'
  }
  const hasName = form.name.trim() !== ''
  if (edited) return hasName || edited.is_system === 1 ? null : '科目名称不能为空'
  if (!form.parentCode.trim()) return '请选择上级科目'
  return hasName && form.code.trim() ? null : '请完整填写科目编码和科目名称'
}

export function toCreation(
  form: SubjectForm,
  ledgerId: number,
  parent: SubjectRow | undefined,
): CreateSubjectPayload {
  const { parentCode, code, name } = form
  return {
    ledgerId,
    parentCode: parentCode.trim(),
    code: code.trim(),
    name: name.trim(),
    ...toSetUp(form, parent),
  }
}

/** A system subject keeps its name. */
export function toUpdate(
  form: SubjectForm,
  edited: SubjectRow,
  parent: SubjectRow | undefined,
): UpdateSubjectPayload {
  const name = edited.is_system === 1 ? undefined : form.name.trim()
  return { subjectId: edited.id, name, ...toSetUp(form, parent) }
}

function toSetUp(form: SubjectForm, parent: SubjectRow | undefined) {
  const { auxiliaryCategories, customAuxiliaryItemIds, isCashFlow } = form
  return { auxiliaryCategories, customAuxiliaryItemIds, isCashFlow: isCashFlow || isCashSubject(parent) }
}
