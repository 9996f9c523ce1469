/*
 * Loads the subjects and saved rules of a ledger, lays the user's changes over them and saves the
 * result. The answer is turned into a chart and then into the loaded targets; an edit is kept
 * apart and counts only while it belongs to exactly those targets. Saving checks the targets,
 * sends them all, and reads the ledger again, which makes the edit obsolete.
 */
import { useMemo, useState } from 'react'
import { toCarryForwardChart } from '../../../../shared/subjects/carryForwardChart.ts'
import type { LedgerRow } from '../../../state/ledgers/ledgerStore.ts'
import { bridge } from '../../../state/requests/bridge.ts'
import { succeeded } from '../../../state/requests/replies.ts'
import { useLatestAnswer } from '../../../state/requests/useLatestAnswer.ts'
import { useSingleAction } from '../../../state/requests/useSingleAction.ts'
import { bad, failureMessage, good, type Message, tellOutcome, useOutcome } from '../../../ui/index.ts'
import { findSaveFault, hasOtherTargets, type Targets, toRules, toTargets } from './ruleDraft.ts'

/** The rules of one ledger: loaded, changed on the page, and saved as a whole. Mount it anew for another ledger. */
export function useRuleDraft(ledger: LedgerRow | null) {
  const standardType = ledger?.standard_type ?? ''
  const [message, setMessage] = useState<Message | null>(null)
  // The loaded targets are stored beside the changed ones as a mark of the load to which the edit
  // belongs; they are compared as objects.
  const [edit, setEdit] = useState<{ of: Targets; targets: Targets } | null>(null)
  const action = useSingleAction<'save'>()
  const beginAction = useOutcome(setMessage)
  const { answer, isLoading, reload } = useLatestAnswer({
    // The id, not the record: another period is no reason to drop what was changed.
    question: ledger?.id ?? null,
    async ask(ledgerId) {
      setMessage(null)
      const { subject, carryForward } = bridge.api
      // Both are read side by side, and if either fails the whole load fails, so subjects are
      // never shown with rules that couldn't be read.
      const [subjects, rules] = await Promise.all([subject.list(ledgerId), carryForward.rules(ledgerId)])
      return { subjects, rules }
    },
    onFailure: (error) => setMessage(failureMessage(error, '加载损益结转规则失败')),
  })
  // Has to stay the same object between loads: the loaded targets depend on it, and a new chart on
  // each render would throw away the edit.
  const chart = useMemo(
    () => toCarryForwardChart(standardType, answer?.subjects ?? []),
    [standardType, answer],
  )
  const loadedTargets = useMemo(() => toTargets(chart, answer?.rules ?? []), [chart, answer])
  // Each load begins anew: changes count only for the rules that they were made to.
  const targets = edit?.of === loadedTargets ? edit.targets : loadedTargets
  const isSaving = action.running === 'save'

  function change(changed: Targets, told: Message | null = null): void {
    // A change during a load would be tied to targets about to be replaced, and one during a save
    // would be missing from what was sent and then lost in the reload.
    if (isLoading || isSaving) return
    setEdit({ of: loadedTargets, targets: changed })
    setMessage(told)
  }

  async function save(): Promise<void> {
    if (!ledger) return setMessage(bad('请先选择账套'))
    // Outside the desktop program nothing can be saved, so the targets aren't even checked there.
    const fault = bridge.isDesktop ? findSaveFault(chart, targets) : '浏览器预览模式不支持账套设置操作'
    if (fault) return setMessage(bad(fault))
    // Begun before the request goes out, so that the outcome is tied to the ledger from which the
    // save started.
    const tell = beginAction({ ledger }, '结转规则保存')
    await tellOutcome(tell, { failed: '保存损益结转规则失败' }, async () => {
      const reply = await succeeded(
        bridge.api.carryForward.saveRules({ ledgerId: ledger.id, rules: toRules(targets) }),
      )
      // Has to end before the success message is returned, because loading clears the message at
      // its start. The new answer also brings new loaded targets, so the page is no longer dirty.
      await reload()
      return good(`期末损益结转规则已保存，共更新 ${reply.savedCount} 条规则`)
    })
  }

  return {
    chart,
    targets,
    savedCount: answer?.rules.length ?? 0,
    isDirty: hasOtherTargets(targets, loadedTargets),
    isLoading,
    isSaving,
    message,
    setMessage,
    change,
    reload,
    // Runs under the name 'save', the one that isSaving looks for.
    save: () => action.run('save', save),
  }
}
