import { useState } from 'react'
import type { ReportExportFormat } from '../../../../shared/contracts/requests/report.ts'
import { failureText } from '../../../state/failures/failureText.ts'
import { bridge } from '../../../state/requests/bridge.ts'
import { useSingleAction } from '../../../state/requests/useSingleAction.ts'
import { askQuestion, type Message, useLedgerMessage } from '../../../ui/index.ts'
import { bad, exportReports, good, type OutputTarget, previewReports } from '../reportOutputs.ts'
import { dropDetail, NO_SELECTION } from './snapshotSelection.ts'
import type { SnapshotList } from './useSnapshotList.ts'

export type SnapshotActions = ReturnType<typeof useSnapshotActions>

const NO_TARGET = '请先勾选至少一张报表，或先单击选中一张报表'
const NO_QUERY_IN_PREVIEW = '浏览器预览模式不支持报表查询'

/** What the user can do with the list. Each action ends in one message at most. */
export function useSnapshotActions(ledgerId: number | undefined, list: SnapshotList) {
  const { setRows, setSelection, setShowCashflowPreviousAmount, renderOptions } = list
  const [message, setMessage] = useLedgerMessage()
  const [isDeleting, setDeleting] = useState(false)
  const loading = useSingleAction<'list'>()
  const opening = useSingleAction<'detail'>()
  const removing = useSingleAction<'delete'>()
  const exporting = useSingleAction<ReportExportFormat>()

  async function tell(action: () => Promise<Message | null>): Promise<void> {
    setMessage(null)
    const outcome = await action()
    if (outcome) setMessage(outcome)
  }

  async function loadRows(): Promise<Message | null> {
    setSelection(NO_SELECTION)
    setShowCashflowPreviousAmount(false)
    if (ledgerId === undefined) return null
    if (!bridge.isDesktop) return bad(NO_QUERY_IN_PREVIEW)
    try {
      setRows(await bridge.api.report.list({ ledgerId }))
      return null
    } catch (failure) {
      setRows([])
      return bad(failureText(failure, '加载报表清单失败'))
    }
  }

  async function loadDetail(snapshotId: number | null): Promise<Message | null> {
    if (snapshotId === null || ledgerId === undefined) return bad('请先从清单中选择一张报表')
    if (!bridge.isDesktop) return bad(NO_QUERY_IN_PREVIEW)
    try {
      const detail = await bridge.api.report.detail({ snapshotId, ledgerId })
      setSelection((last) => ({ ...last, detail, isDetailOpen: true }))
      setShowCashflowPreviousAmount(false)
      return null
    } catch (failure) {
      setSelection(dropDetail)
      return bad(failureText(failure, '加载报表详情失败'))
    }
  }

  async function deleteTargets(): Promise<Message | null> {
    const { targetIds } = list
    if (targetIds.length === 0 || ledgerId === undefined) return bad(NO_TARGET)
    if (!bridge.isDesktop) return bad('浏览器预览模式不支持报表删除')
    if (!(await askQuestion(describeDeletion(list), { danger: true }))) return null
    setDeleting(true)
    const deletedIds = new Set<number | undefined>()
    try {
      for (const snapshotId of targetIds) {
        const reply = await bridge.api.report.delete({ snapshotId, ledgerId })
        if (!reply.success) throw reply
        deletedIds.add(snapshotId)
      }
      return good(targetIds.length > 1 ? `已批量删除 ${targetIds.length} 张报表` : '报表已删除')
    } catch (failure) {
      return bad(failureText(failure, '删除报表失败'))
    } finally {
      // After a failure too: those before it are gone. Their ticks and the focus go with their rows.
      setRows((rows) => rows.filter(({ id }) => !deletedIds.has(id)))
      setSelection((last) => (deletedIds.has(last.detail?.id) ? dropDetail(last) : last))
      setDeleting(false)
    }
  }

  function handOut(snapshotIds: number[], send: (target: OutputTarget) => Promise<Message | null>) {
    return tell(async () => {
      if (ledgerId === undefined) return bad('请先选择账套')
      return snapshotIds.length === 0 ? bad(NO_TARGET) : send({ ledgerId, snapshotIds, renderOptions })
    })
  }

  return {
    message,
    isLoadingList: loading.running !== null,
    isLoadingDetail: opening.running !== null,
    isDeleting,
    exportingFormat: exporting.running,
    refresh: () => loading.run('list', () => tell(loadRows)),
    openDetail: (snapshotId: number | null) =>
      opening.run('detail', () => tell(() => loadDetail(snapshotId))),
    remove: () => removing.run('delete', () => tell(deleteTargets)),
    preview: (snapshotIds: number[]) => handOut(snapshotIds, previewReports),
    exportAs: (snapshotIds: number[], format: ReportExportFormat) =>
      exporting.run(format, () => handOut(snapshotIds, (target) => exportReports(target, format))),
  }
}

function describeDeletion({ targetIds, rows }: SnapshotList): string {
  if (targetIds.length > 1) return `确定要批量删除已勾选的 ${targetIds.length} 张报表吗？`
  return `确定要删除报表【${rows.find(({ id }) => id === targetIds[0])?.report_name || '未命名报表'}】吗？`
}
