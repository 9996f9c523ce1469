import type { CompensationState, FileOperationState, FileOperationSummary } from './fileOperationRecord.ts'

export interface TransitionOptions {
  /** A category such as SQLITE_BUSY; left out, the last one is forgotten. */
  errorCode?: string
  compensation?: CompensationState
  completedSteps?: string[]
}

type Transition = Pick<
  FileOperationSummary,
  | 'state'
  | 'attempt'
  | 'updatedAt'
  | 'startedAt'
  | 'finishedAt'
  | 'errorCode'
  | 'compensation'
  | 'completedSteps'
>

const NEXT_STATES: Record<FileOperationState, readonly FileOperationState[]> = {
  planned: ['running', 'failed', 'recovery_required'],
  running: ['succeeded', 'failed', 'recovery_required'],
  succeeded: [],
  failed: ['failed', 'running', 'recovery_required'],
  recovery_required: ['recovery_required', 'succeeded', 'failed', 'running'],
}

/** What a change of state writes; undefined when the operation is there already and nothing is to be written. */
export function planTransition(
  record: FileOperationSummary,
  state: FileOperationState,
  options: TransitionOptions,
  now: string,
): Transition | undefined {
  if (!NEXT_STATES[record.state].includes(state)) {
    if (state === record.state) return undefined
    throw new Error('非法的文件操作状态转换')
  }
  const starts = state === 'running'
  if (starts && (record.compensation === 'pending' || record.compensation === 'failed')) {
    throw new Error('补偿未完成，禁止直接重试')
  }
  const errorCode = options.errorCode ?? null
  if (errorCode !== null && !/^[A-Z][A-Z0-9_]{0,79}$/.test(errorCode)) {
    throw new Error('错误类别不得包含敏感上下文')
  }
  const completedSteps = options.completedSteps ?? record.completedSteps
  if (!completedSteps.every(isOperationName)) throw new Error('步骤名称无效')
  return {
    state,
    attempt: record.attempt + (starts ? 1 : 0),
    updatedAt: now,
    startedAt: starts ? now : record.startedAt,
    finishedAt: state === 'failed' || state === 'succeeded' ? now : null,
    errorCode,
    compensation: options.compensation ?? record.compensation,
    completedSteps,
  }
}

/** The form of the names of kinds and steps. */
export function isOperationName(name: string): boolean {
  return /^[a-z][a-z0-9_]{0,79}$/.test(name)
}
