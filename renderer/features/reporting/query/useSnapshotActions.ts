/*
 * Loads the statements of a ledger and carries out what the buttons ask for. Rows, selection and
 * the prior-year option belong to `useSnapshotList`; this hook changes them through its setters
 * and keeps only the message and the running state. Opening, deleting and exporting each go
 * through a `useSingleAction` of their own, while a preview goes straight to `handOut`.
 */
import { useState } from 'react'
import type { ReportExportFormat } from '../../../../shared/contracts/requests/report.ts'
import { bridge } from '../../../state/requests/bridge.ts'
import { succeeded } from '../../../state/requests/replies.ts'
import { useLatestAnswer } from '../../../state/requests/useLatestAnswer.ts'
import { useSingleAction } from '../../../state/requests/useSingleAction.ts'
import {
  askQuestion,
  bad,
  failureMessage,
  good,
  type Message,
  type Tell,
  tellOutcome,
  useLedgerMessage,
} from '../../../ui/index.ts'
import { exportReports, type OutputTarget, previewReports } from '../reportOutputs.ts'
import { dropDetail, NO_SELECTION } from './snapshotSelection.ts'
import type { SnapshotList } from './useSnapshotList.ts'

export type SnapshotActions = ReturnType<typeof useSnapshotActions>

const NO_TARGET = '请先勾选至少一张报表，或先单击选中一张报表'
const NO_QUERY_IN_PREVIEW = '浏览器预览模式不支持报表查询'

/** What the user can do with the list. Each action ends in one message at most. */
export function useSnapshotActions(ledgerId: number | undefined, list: SnapshotList) {
  const { setRows, setSelection, setShowCashflowPreviousAmount, renderOptions } = list
  const [message, setMessage] = useLedgerMessage()
  // Not the same as `removing.running`, which already covers the question to the user; this one is
  // set after the user has agreed.
  const [isDeleting, setDeleting] = useState(false)
  const opening = useSingleAction<'detail'>()
  const removing = useSingleAction<'delete'>()
  const exporting = useSingleAction<ReportExportFormat>()

  const { isLoading, reload } = useLatestAnswer({
    question: ledgerId ?? null,
    // Message, selection and prior-year option belong to the list that is being replaced, so they
    // go before the new one is requested.
    ask(ledgerId) {
      setMessage(null)
      setSelection(NO_SELECTION)
      setShowCashflowPreviousAmount(false)
      return bridge.api.report.list({ ledgerId })
    },
    onAnswer: setRows,
    // The rows are emptied, or an earlier list would stand beside the message that loading failed.
    onFailure(error) {
      setRows([])
      setMessage(failureMessage(error, '加载报表清单失败'))
    },
  })

  // Answers a message when a condition isn't met and null once the dialog is open. A failed
  // request is thrown on to `tellOutcome` in `openDetail`.
  async function loadDetail(snapshotId: number | null): Promise<Message | null> {
    if (snapshotId === null || ledgerId === undefined) return bad('请先从清单中选择一张报表')
    if (!bridge.isDesktop) return bad(NO_QUERY_IN_PREVIEW)
    try {
      const detail = await bridge.api.report.detail({ snapshotId, ledgerId })
      // Built on the latest selection, so ticks changed during the request are kept.
      setSelection((last) => ({ ...last, detail, isDetailOpen: true }))
      setShowCashflowPreviousAmount(false)
      return null
    } catch (failure) {
      // The statement opened earlier goes too, so it no longer decides the type for the render
      // options. Ticks and focus stay.
      setSelection(dropDetail)
      throw failure
    }
  }

  async function deleteTargets(): Promise<Message | null> {
    // Taken once, so the loop and the closing message use the same ids even if ticks change
    // meanwhile.
    const { targetIds } = list
    if (targetIds.length === 0 || ledgerId === undefined) return bad(NO_TARGET)
    if (!bridge.isDesktop) return bad('浏览器预览模式不支持报表删除')
    if (!(await askQuestion(describeDeletion(list), { danger: true }))) return null
    setDeleting(true)
    // `undefined` is in the type only for the lookup of `last.detail?.id`; it is never added, so a
    // selection without a detail is left as it is.
    const deletedIds = new Set<number | undefined>()
    try {
      // One after another, and a failure leaves the loop: with targets 1, 2, 3 and a failure at 2,
      // only row 1 leaves the list and 3 is not tried.
      for (const snapshotId of targetIds) {
        await succeeded(bridge.api.report.delete({ snapshotId, ledgerId }))
        deletedIds.add(snapshotId)
      }
      return good(targetIds.length > 1 ? `已批量删除 ${targetIds.length} 张报表` : '报表已删除')
    } finally {
      // After a failure too: those before it are gone. Their ticks and the focus go with their rows.
      setRows((rows) => rows.filter(({ id }) => !deletedIds.has(id)))
      setSelection((last) => (deletedIds.has(last.detail?.id) ? dropDetail(last) : last))
      setDeleting(false)
    }
  }

  // The checks that preview and export share. `send` gets the message setter and reports its own
  // outcome.
  async function handOut(snapshotIds: number[], send: (target: OutputTarget, tell: Tell) => Promise<void>) {
    if (ledgerId === undefined) return setMessage(bad('请先选择账套'))
    if (snapshotIds.length === 0) return setMessage(bad(NO_TARGET))
    await send({ ledgerId, snapshotIds, renderOptions }, setMessage)
  }

  return {
    message,
    isLoadingList: isLoading,
    isLoadingDetail: opening.running !== null,
    isDeleting,
    exportingFormat: exporting.running,
    refresh: () => (bridge.isDesktop ? reload() : setMessage(bad(NO_QUERY_IN_PREVIEW))),
    openDetail: (snapshotId: number | null) =>
      opening.run('detail', () =>
        tellOutcome(setMessage, { failed: '加载报表详情失败' }, () => loadDetail(snapshotId)),
      ),
    remove: () =>
      removing.run('delete', () => tellOutcome(setMessage, { failed: '删除报表失败' }, deleteTargets)),
    preview: (snapshotIds: number[]) => handOut(snapshotIds, previewReports),
    exportAs: (snapshotIds: number[], format: ReportExportFormat) =>
      exporting.run(format, () =>
        handOut(snapshotIds, (target, tell) => exportReports(target, format, tell)),
      ),
  }
}

/**
 * The name falls back to a general one when it is empty or the row isn't found.
 */
function describeDeletion({ targetIds, rows }: SnapshotList): string {
  if (targetIds.length > 1) return `确定要批量删除已勾选的 ${targetIds.length} 张报表吗？`
  return `确定要删除报表【${rows.find(({ id }) => id === targetIds[0])?.report_name || '未命名报表'}】吗？`
}
