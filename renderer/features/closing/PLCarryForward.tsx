/*
 * Lets the user choose the target subject for each profit-and-loss subject of the current ledger.
 * Choices go into a draft kept by `useRuleDraft` and reach the ledger only through its `save`. The
 * separate editor works on a second copy of the targets, which replaces those of the draft when
 * applied and is dropped when closed. Loading and saving block changes at once, but controls turn
 * grey only when the work takes long.
 */
import { RefreshCw, Save } from 'lucide-react'
import { useState } from 'react'
import { type LedgerRow, useLedgerStore } from '../../state/ledgers/ledgerStore.ts'
import { useUnsaved } from '../../state/workspace/editNotices.ts'
import {
  askToDiscard,
  Button,
  bad,
  good,
  MessageLine,
  Notice,
  Page,
  PageHead,
  useFocusReturn,
  useLate,
  useTabPanel,
} from '../../ui/index.ts'
import { RuleEditor } from './rules/RuleEditor.tsx'
import { RulePanels } from './rules/RulePanels.tsx'
import { RuleTable } from './rules/RuleTable.tsx'
import { assignTargets, hasOtherTargets, listSourcesInState, suggestTargets } from './rules/ruleDraft.ts'
import { getRuleTexts } from './rules/ruleTexts.ts'
import { useRuleDraft } from './rules/useRuleDraft.ts'

/** Into which subject the current ledger carries the result of each profit-and-loss subject. */
export function PLCarryForward() {
  const ledger = useLedgerStore((state) => state.currentLedger)
  // Another ledger, or another standard for the same one, mounts the component anew, so no draft
  // or editor content passes from one chart to the next.
  return <LedgerRules key={`${ledger?.id} ${ledger?.standard_type}`} ledger={ledger} />
}

function LedgerRules({ ledger }: { ledger: LedgerRow | null }) {
  const draft = useRuleDraft(ledger)
  const { chart, targets, isDirty, isLoading, isSaving, change, setMessage } = draft
  // The editor's targets are apart from the draft's, so edits in it can be abandoned without
  // touching the page.
  const [editor, setEditor] = useState({ isOpen: false, targets })
  useFocusReturn(isSaving, useTabPanel())
  const isBusy = isLoading || isSaving
  // Quick work greys nothing out; no change is taken meanwhile all the same.
  const isSlow = useLate(isBusy)
  // Uses the delayed flag so that the buttons do not flicker on quick work. Without source
  // subjects there is nothing to assign.
  const cannotEdit = isSlow || chart.sources.size === 0
  const texts = getRuleTexts(chart.standardType)
  // Counted from the draft, not from the saved rules, so the warning shrinks as the user picks
  // valid targets.
  const invalidCount = listSourcesInState(chart, targets, 'invalid').length
  // Compared with the draft: an editor opened over unsaved changes is not dirty until something is
  // changed in it. The check of `isOpen` is needed because closing leaves the targets in the
  // state.
  const isEditorDirty = editor.isOpen && hasOtherTargets(editor.targets, targets)
  // While the editor has changes, the notice carries its name; changes in the draft alone go by
  // the page's name.
  useUnsaved(
    isEditorDirty ? '期末损益结转 · 自定义编辑' : '期末损益结转设置',
    isDirty || isEditorDirty,
    isSaving,
  )

  // The question names the draft only when it has unsaved changes, and the reload waits for
  // consent.
  async function reloadUnlessChanged() {
    if (await askToDiscard(isDirty ? ['期末损益结转设置'] : [], ['刷新'])) await draft.reload()
  }

  // Each source subject gets the same target. With no target chosen the draft stays as it is and
  // only a message appears.
  function applyToAll(target: string) {
    if (target) change(assignTargets(chart, () => target))
    else setMessage(bad('请先选择要批量应用的结转目标科目'))
  }

  function openEditor() {
    // The button turns grey only on slow work, so a press during the first moments of a load still
    // arrives here.
    if (isBusy) return
    // Starts from the draft, unsaved choices included.
    setEditor({ isOpen: true, targets })
    setMessage(null)
  }

  function closeEditor() {
    setEditor((last) => ({ ...last, isOpen: false }))
  }

  function applyEditor() {
    // Changes only the draft; the user still has to save it, as the message says.
    change(editor.targets, good('已应用自定义编辑结果，请继续点击“保存规则”提交到账套'))
    closeEditor()
  }

  // In the buttons below, a running save keeps the save button enabled so that it can show its
  // busy text. The refresh button shows as busy only for a load that is not part of a save.
  return (
    <Page>
      <PageHead
        title="期末损益结转设置"
        note={texts.pageNote}
        actions={
          <>
            <Button disabled={cannotEdit} onClick={() => change(suggestTargets(chart))}>
              恢复默认建议
            </Button>
            <Button
              icon={RefreshCw}
              disabled={!ledger || isSaving}
              busy={isLoading && !isSaving}
              busyText="刷新中..."
              onClick={reloadUnlessChanged}
            >
              刷新规则
            </Button>
            <Button
              kind="primary"
              icon={Save}
              disabled={!isSaving && (isLoading || !isDirty)}
              busy={isSaving}
              busyText="保存中..."
              onClick={draft.save}
            >
              保存规则
            </Button>
            <Button disabled={cannotEdit} onClick={openEditor}>
              自定义编辑
            </Button>
          </>
        }
      />
      {!ledger && <Notice tone="neutral">请先选择账套后维护损益结转规则。</Notice>}
      <MessageLine className="-my-2 max-h-20 shrink-0 overflow-y-auto" message={draft.message} />
      {ledger && (
        <>
          <RulePanels
            ledgerName={ledger.name}
            chart={chart}
            savedCount={draft.savedCount}
            disabled={isSlow}
            onApplyToAll={applyToAll}
          />
          {invalidCount > 0 && (
            <Notice tone="waiting" className="shrink-0">
              {`检测到 ${invalidCount} 条现有规则的结转目标已不是允许的末级科目，请重新选择后保存。`}
            </Notice>
          )}
          <p className="-mb-1 text-note text-muted">{texts.tableNote}</p>
          <RuleTable
            aria-label="损益结转规则"
            titles={{ target: '结转目标科目', state: '当前状态' }}
            chart={chart}
            targets={targets}
            onChange={change}
            disabled={isSlow}
            loading={isLoading}
          />
        </>
      )}
      <RuleEditor
        open={editor.isOpen}
        chart={chart}
        targets={editor.targets}
        disabled={isSlow}
        onChange={(changed) => setEditor({ isOpen: true, targets: changed })}
        onClose={closeEditor}
        onApply={applyEditor}
      />
    </Page>
  )
}
