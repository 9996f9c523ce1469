import { useMemo, useState } from 'react'
import {
  readSystemParams,
  SYSTEM_PARAM_KEYS,
  type SystemParamSnapshot,
} from '../../../shared/settings/systemParams.ts'
import { bridge } from '../../state/requests/bridge.ts'
import { succeeded } from '../../state/requests/replies.ts'
import { useLatestAnswer } from '../../state/requests/useLatestAnswer.ts'
import { useIsTabShown } from '../../state/requests/useLoadWhenShown.ts'
import { useSingleAction } from '../../state/requests/useSingleAction.ts'
import { useUnsaved } from '../../state/workspace/editNotices.ts'
import { failureMessage, good, type Message, type Tell, tellOutcome } from '../../ui/index.ts'

const DEFAULTS = readSystemParams(() => undefined)
const SAVE_TEXTS = { withoutDesktop: '浏览器预览模式不支持保存系统参数', failed: '保存系统参数失败' }

/** The four parameters as the user has them on screen, beside what the books hold. */
export function useSystemParams(tell: Tell) {
  const [values, setValues] = useState(DEFAULTS)
  const [saved, setSaved] = useState(DEFAULTS)
  const action = useSingleAction<'save'>()
  const isSaving = action.running !== null
  const changedKeys = SYSTEM_PARAM_KEYS.filter((key) => values[key] !== saved[key])
  useUnsaved('系统参数设置', changedKeys.length > 0, isSaving)
  const isShown = useIsTabShown()
  // An import may have brought others while another tab was in front.
  const question = useMemo(() => ({ isShown }), [isShown])

  const { askNow } = useLatestAnswer({
    question,
    ask: () => bridge.api.settings.systemParams(),
    onAnswer(snapshot) {
      setValues((earlier) => keepChanges(earlier, saved, snapshot))
      setSaved(snapshot)
    },
    onFailure: (error) => tell(failureMessage(error, '加载系统参数失败')),
  })

  /** Only what the user has changed, each by itself: one that fails leaves the others saved. */
  async function saveAll(): Promise<Message> {
    const outcomes = await Promise.allSettled(
      changedKeys.map(async (key) => {
        await succeeded(bridge.api.settings.setSystemParam(key, values[key]))
        setSaved((earlier) => ({ ...earlier, [key]: values[key] }))
      }),
    )
    const failure = outcomes.find((outcome) => outcome.status === 'rejected')
    if (failure) throw failure.reason
    // The others show as they are, whoever has set them.
    await askNow(question)
    return good('系统参数已更新')
  }

  return {
    values,
    isSaving,
    change: (changed: Partial<SystemParamSnapshot>) => setValues((earlier) => ({ ...earlier, ...changed })),
    save: () => action.run('save', () => tellOutcome(tell, SAVE_TEXTS, saveAll)),
  }
}

/** What the books hold now, with the user's unsaved changes over it. */
function keepChanges(
  values: SystemParamSnapshot,
  saved: SystemParamSnapshot,
  current: SystemParamSnapshot,
): SystemParamSnapshot {
  return readSystemParams((key) => (values[key] === saved[key] ? current : values)[key])
}
