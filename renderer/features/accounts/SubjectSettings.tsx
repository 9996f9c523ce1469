/*
 * Runs the page for the chart of subjects: it loads the chart, keeps what is selected and
 * expanded, and opens the dialogs for details and for the form. The table reports picks and
 * toggles, and the buttons act on the selected subject. After a save the form closes, the branches
 * above a new subject open, the chart is loaded again and then the success is told. One message
 * serves both the page and the form dialog.
 */
import { Plus } from 'lucide-react'
import { useCallback, useState } from 'react'
import type { SubjectRow } from '../../../shared/contracts/requests/subject.ts'
import { failureText } from '../../state/failures/failureText.ts'
import { useLedgerStore } from '../../state/ledgers/ledgerStore.ts'
import { useLedgerState } from '../../state/ledgers/useLedgerState.ts'
import { Button, bad, good, MessageLine, Page, PageHead, useLedgerMessage } from '../../ui/index.ts'
import { SubjectDetails } from './SubjectDetails.tsx'
import { SubjectDialog } from './SubjectDialog.tsx'
import { SubjectTable } from './SubjectTable.tsx'
import { createSubjectForm, editSubjectForm, type SubjectForm } from './subjectForm.ts'
import { listCodesToOpen } from './subjectTree.ts'
import { useSubjectChart } from './useSubjectChart.ts'

interface OpenedForm {
  /**
   * Goes up by one with each opening, so React mounts a fresh SubjectDialog that starts from
   * `form`.
   */
  key: number
  /** The subject to change; none for a new one. */
  edited?: SubjectRow
  form: SubjectForm
}

/**
 * Shared as the starting value and for collapsing everything. It stays empty because the updates
 * below build new sets and leave the old one as it was.
 */
const NONE: ReadonlySet<string> = new Set()

/** The chart of subjects of the current ledger. */
export function SubjectSettings() {
  const ledgerId = useLedgerStore((state) => state.currentLedger?.id)
  const [message, setMessage] = useLedgerMessage()
  const [selectedSubjectId, setSelectedSubjectId] = useState<number | null>(null)
  const [expandedCodes, setExpandedCodes] = useLedgerState(NONE)
  const [latestCode, setLatestCode] = useLedgerState('')
  const [openDialog, setOpenDialog] = useLedgerState<'details' | 'form' | null>(null)
  const [detailSubjectId, setDetailSubjectId] = useState<number | null>(null)
  // Kept when the form closes: `openDialog` alone hides the dialog, and the last key is still
  // there to count on from.
  const [opened, setOpened] = useState<OpenedForm | null>(null)
  const { chart, isLoading, reload } = useSubjectChart((error) =>
    refuse(failureText(error, '加载会计科目失败')),
  )
  const { subjects, subjectByCode } = chart
  // With no pick yet, or with an id that this chart doesn't have, the first subject stands in. It
  // is undefined just when the chart is empty.
  const selectedSubject = subjects.find(({ id }) => id === selectedSubjectId) ?? subjects[0]

  // Keeps one identity between renders, since SubjectTable rebuilds its columns when `onToggle`
  // changes. The symmetric difference adds a missing code and removes a present one: {1001} with
  // 1001 gives an empty set, with 1002 it gives {1001, 1002}.
  const toggleBranch = useCallback(
    (code: string) => {
      setExpandedCodes((codes) => codes.symmetricDifference(new Set([code])))
    },
    [setExpandedCodes],
  )

  function refuse(text: string) {
    setMessage(bad(text))
  }

  // The first opening gets key 1, the next one 2. An old message is cleared because the dialog
  // would show it too.
  function openForm(form: SubjectForm, edited?: SubjectRow) {
    setOpened((last) => ({ key: (last?.key ?? 0) + 1, edited, form }))
    setOpenDialog('form')
    setMessage(null)
  }

  function openCreateDialog() {
    if (ledgerId === undefined) refuse('请先选择账套')
    else if (!selectedSubject) refuse('当前账套暂无可用上级科目')
    else openForm(createSubjectForm(selectedSubject))
  }

  // The button is disabled without a subject, but the table calls this as well, so the check is
  // needed here.
  function openEditDialog() {
    if (!selectedSubject) return refuse('请先选择要编辑的科目')
    openForm(editSubjectForm(selectedSubject), selectedSubject)
  }

  function openDetails() {
    if (!selectedSubject) return refuse('请先选择科目查看详情')
    setDetailSubjectId(selectedSubject.id)
    setOpenDialog('details')
    setMessage(null)
  }

  function closeForm() {
    setOpenDialog(null)
    setMessage(null)
  }

  // The form closes before the reload, so the dialog doesn't wait for it. The success message has
  // to come after `closeForm`, which clears the message.
  async function showSaved({ parentCode, code }: SubjectForm) {
    const isNew = !opened?.edited
    closeForm()
    if (isNew) {
      // Joined with what is already open, so the user's other branches stay as they are.
      setExpandedCodes((codes) => codes.union(listCodesToOpen(subjectByCode, parentCode)))
      setLatestCode(code.trim())
      // The next one mostly stands beside it.
      setSelectedSubjectId(subjectByCode.get(parentCode)?.id ?? null)
    }
    await reload()
    setMessage(good(isNew ? '科目创建成功' : '科目修改成功'))
  }

  // The ledger id in the table's key mounts a new table for each ledger, which drops the category
  // its cursor stood on.
  return (
    <Page>
      <PageHead
        title="会计科目设置"
        actions={
          <>
            <Button disabled={expandedCodes.size === 0} onClick={() => setExpandedCodes(NONE)}>
              全部收起
            </Button>
            <Button disabled={!selectedSubject} onClick={openDetails}>
              科目详情
            </Button>
            <Button disabled={!selectedSubject} onClick={openEditDialog}>
              编辑科目
            </Button>
            <Button kind="primary" icon={Plus} onClick={openCreateDialog}>
              新增科目
            </Button>
          </>
        }
      />
      <SubjectTable
        key={`chart-${ledgerId}`}
        chart={chart}
        isLoading={isLoading}
        expandedCodes={expandedCodes}
        onToggle={toggleBranch}
        selectedSubjectId={selectedSubjectId}
        onSelect={setSelectedSubjectId}
        onOpen={openEditDialog}
        latestCode={latestCode}
      />
      <MessageLine message={message} />
      <SubjectDetails
        open={openDialog === 'details'}
        onClose={() => setOpenDialog(null)}
        subject={subjects.find(({ id }) => id === detailSubjectId)}
        chart={chart}
      />
      {opened && (
        <SubjectDialog
          key={opened.key}
          open={openDialog === 'form'}
          onClose={closeForm}
          chart={chart}
          edited={opened.edited}
          openedForm={opened.form}
          message={message}
          onMessage={setMessage}
          onSaved={showSaved}
        />
      )}
    </Page>
  )
}
