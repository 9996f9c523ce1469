/*
 * Builds the page for accounting standards: a card for each standard, the list of independent
 * templates, and the two dialogs that edit them. `useTemplates` holds the loaded data, and both
 * editors receive that same object, so page and dialogs work on one set. The cards and the list
 * only call back; applying goes to `useStandardApplication`, and maintaining goes to one of the
 * editors. Results meant for the page end in one message line that belongs to the current ledger.
 */
import { Plus, RefreshCw } from 'lucide-react'
import { useEffect, useEffectEvent } from 'react'
import { STANDARD_LABEL, STANDARD_TYPES } from '../../../shared/accountingStandards.ts'
import { useLedgerStore } from '../../state/ledgers/ledgerStore.ts'
import { useLedgerState } from '../../state/ledgers/useLedgerState.ts'
import { useAuthStore } from '../../state/user/authStore.ts'
import { Button, failureMessage, good, type Message, MessageLine, Page, PageHead } from '../../ui/index.ts'
import { AccountingStandardCustomTemplateDialog } from './editors/AccountingStandardCustomTemplateDialog.tsx'
import { AccountingStandardSubjectTemplateDialog } from './editors/AccountingStandardSubjectTemplateDialog.tsx'
import { useCustomTemplateEditor } from './editors/useCustomTemplateEditor.ts'
import { useSubjectTemplateEditor } from './editors/useSubjectTemplateEditor.ts'
import { IndependentTemplates } from './IndependentTemplates.tsx'
import { StandardCard } from './StandardCard.tsx'
import { useStandardApplication } from './useStandardApplication.ts'
import { useTemplates } from './useTemplates.ts'

/** The two accounting standards, the one of the current ledger, and the subject templates of the agency. */
export function AccountingStandard() {
  const ledger = useLedgerStore((state) => state.currentLedger)
  // Strictly true only for a signed-in administrator; without a user it is false.
  const canManageTemplate = useAuthStore((state) => state.user?.isAdmin === true)
  // With no ledger the page falls back to 'enterprise'. This decides the label, the card marked as
  // current and the base offered for a new template; applying stays disabled through `hasLedger`.
  const currentType = ledger?.standard_type ?? 'enterprise'
  // What was said of one ledger is not true of the next.
  const [message, setMessage] = useLedgerState<Message | null>(null)

  const templates = useTemplates((error) => setMessage(failureMessage(error, '加载会计准则配置失败')))
  // The lists are used through `.value` and are rendered before the first load, so they need
  // usable starting values.
  const { summaries, topLevel, independent, isRefreshing, refreshAll } = templates
  // The entry count is passed as a function, so it is looked up for the standard being applied and
  // not fixed beforehand.
  const { applying, applyTemplate } = useStandardApplication(
    (standardType) => topLevel.value[standardType].entryCount,
    setMessage,
  )
  const subjectEditor = useSubjectTemplateEditor(templates, canManageTemplate)
  // Unlike the subject editor, this one gets a callback for success texts, which appear in the
  // page's message line.
  const customEditor = useCustomTemplateEditor(templates, canManageTemplate, (text) => setMessage(good(text)))

  // The page stands before its data are asked for.
  const load = useEffectEvent(refreshAll)
  // Runs once per mount. Cancelling the frame matters when the page is left before it is painted:
  // the load is then never started. `useEffectEvent` lets the empty dependency list still call the
  // current `refreshAll`.
  useEffect(() => {
    const frame = requestAnimationFrame(() => load())
    return () => cancelAnimationFrame(frame)
  }, [])

  // `summaries` is searched by standard and may have no match, so a card must accept an undefined
  // summary. Both dialogs are always rendered, and their `open` property decides whether they
  // show.
  return (
    <Page>
      <PageHead
        title="会计准则设置"
        note="当前仅支持 `enterprise` 与 `npo` 两类账套；自定义一级科目模板只做现有准则口径扩展。"
        actions={
          <>
            <Button icon={RefreshCw} busy={isRefreshing} busyText="刷新中..." onClick={refreshAll}>
              刷新模板
            </Button>
            <Button icon={Plus} onClick={() => customEditor.openCustomTemplateDialog(currentType)}>
              自定义模板
            </Button>
          </>
        }
      />
      <div className="-mx-1 flex min-h-0 flex-1 flex-col gap-4 overflow-y-auto px-1">
        <p className="flex shrink-0 gap-10 rounded-panel border border-line bg-ground px-4 py-2.5">
          <span className="truncate" title={ledger?.name}>
            当前账套： <strong className="font-semibold">{ledger?.name ?? '未选择'}</strong>
          </span>
          <span className="shrink-0">
            当前准则：<strong className="font-semibold">{STANDARD_LABEL[currentType]}</strong>
          </span>
        </p>
        <div className="grid shrink-0 grid-cols-2 gap-3">
          {STANDARD_TYPES.map((standardType) => (
            <StandardCard
              key={standardType}
              standardType={standardType}
              summary={summaries.value.find((summary) => summary.standardType === standardType)}
              template={topLevel.value[standardType]}
              isCurrent={standardType === currentType}
              hasLedger={ledger !== null}
              applying={applying}
              onApply={() => applyTemplate(standardType)}
              onMaintain={() => subjectEditor.openTemplateDialog(standardType)}
            />
          ))}
        </div>
        <IndependentTemplates
          templates={independent.value}
          onMaintain={({ id, baseStandardType }) =>
            customEditor.openIndependentTemplateEditor(id, baseStandardType)
          }
        />
      </div>
      <MessageLine message={message} />
      <AccountingStandardSubjectTemplateDialog {...subjectEditor.dialog} />
      <AccountingStandardCustomTemplateDialog {...customEditor.dialog} />
    </Page>
  )
}
