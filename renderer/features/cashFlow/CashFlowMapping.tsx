/*
 * Lists the cash-flow mapping rules of the current ledger and lets the user add, change or delete
 * them. The `editing` state holds the dialog's form next to the form it opened with, and comparing
 * the two tells whether there is unsaved work. A save checks the form, sends it, closes the
 * dialog, reloads the rows and then reports; a delete asks first and then also reloads and
 * reports. Page and dialog share one message, which stands in the dialog while that is open and on
 * the page otherwise.
 */
import { Plus } from 'lucide-react'
import { useState } from 'react'
import type { CashFlowMappingRow } from '../../../shared/contracts/requests/cashFlow.ts'
import { failureText } from '../../state/failures/failureText.ts'
import { useLedgerStore } from '../../state/ledgers/ledgerStore.ts'
import { bridge } from '../../state/requests/bridge.ts'
import { succeeded } from '../../state/requests/replies.ts'
import { useLedgerRows } from '../../state/requests/useLedgerRows.ts'
import { useSingleAction } from '../../state/requests/useSingleAction.ts'
import { describeCoded } from '../../state/subjects/describeCoded.ts'
import { useUnsaved } from '../../state/workspace/editNotices.ts'
import {
  askQuestion,
  Button,
  bad,
  type Column,
  good,
  MessageLine,
  Page,
  PageHead,
  RecordTable,
  useLedgerMessage,
} from '../../ui/index.ts'
import { MappingDialog } from './MappingDialog.tsx'
import { type CashFlowMappingForm, EMPTY_FORM, isComplete, isSameForm, toForm } from './mappingForm.ts'
import { NO_ROWS, readMappings, sendMapping } from './mappingRequests.ts'
import { getDirectionLabel } from './mappingTexts.ts'

/**
 * Closing only turns `isOpen` off; the rule and both forms stay until the next opening replaces
 * them.
 */
interface Editing {
  isOpen: boolean
  /** The rule to change; none for a new one. */
  rule?: CashFlowMappingRow
  /** What the dialog opened with: an object of its own for each opening. */
  openedForm: CashFlowMappingForm
  form: CashFlowMappingForm
}

/**
 * Both forms are the same object, so nothing counts as changed before the first opening.
 */
const CLOSED: Editing = { isOpen: false, openedForm: EMPTY_FORM, form: EMPTY_FORM }

/** The rules by which the cash entries of a voucher find their lines of the cash-flow statement. */
export function CashFlowMapping() {
  const ledgerId = useLedgerStore((state) => state.currentLedger?.id)
  const [message, setMessage] = useLedgerMessage()
  const [editing, setEditing] = useState(CLOSED)
  const action = useSingleAction<'save'>()
  const isSaving = action.running !== null
  const { rows, isLoading, reload } = useLedgerRows(readMappings, NO_ROWS, (error) =>
    refuse(failureText(error, '加载现金流匹配设置失败')),
  )
  // The form of a cancelled edit stays in the state, so without `isOpen` it would go on counting
  // as unsaved work.
  const isChanged = editing.isOpen && !isSameForm(editing.form, editing.openedForm)
  useUnsaved('现金流量匹配设置', isChanged, isSaving, 'button')

  function refuse(text: string) {
    setMessage(bad(text))
  }

  // The given form becomes both the starting point and the current value. Callers pass a new
  // object each time, even for an empty form, because `save` recognises an opening by the identity
  // of `openedForm`: two new rules in a row have equal contents but different objects.
  function open(form: CashFlowMappingForm, rule?: CashFlowMappingRow) {
    setEditing({ isOpen: true, rule, openedForm: form, form })
    setMessage(null)
  }

  function close() {
    // Keeping `rule` holds the title at 编辑 while the dialog goes away; clearing it would switch
    // the title to 新增.
    setEditing((last) => ({ ...last, isOpen: false }))
    setMessage(null)
  }

  async function save() {
    // These are the values at the moment of the press. Edits made while the request runs do not
    // reach it.
    const { rule, openedForm, form } = editing
    setMessage(null)
    if (ledgerId === undefined) return refuse('请先选择账套')
    if (!bridge.isDesktop) return refuse('浏览器预览模式不支持匹配规则设置操作')
    // Besides refusing gaps, this check narrows the type, so `cashFlowItemId` is a number in the
    // payload below.
    if (!isComplete(form)) return refuse('请完整填写现金流科目、对方科目与现金流量项目')
    try {
      // A refusal is thrown here, which skips the closing: the dialog keeps what was chosen and
      // shows the reason.
      await sendMapping({ ledgerId, ...form }, rule)
      // Meanwhile the user may have opened the dialog for another rule.
      setEditing((last) => (last.openedForm === openedForm ? { ...last, isOpen: false } : last))
      // The reload comes before the success message, so the table has been asked for its new rows
      // by the time the message appears.
      await reload()
      setMessage(good(rule ? '匹配规则修改成功' : '匹配规则新增成功'))
    } catch (failure) {
      refuse(failureText(failure, '保存匹配规则失败'))
    }
  }

  async function remove({ id }: CashFlowMappingRow) {
    if (!bridge.isDesktop) return
    if (!(await askQuestion('确定删除该现金流匹配规则吗？', { danger: true }))) return
    try {
      // `succeeded` throws on a refused reply, so neither the reload nor the success message
      // follows a failed delete.
      await succeeded(bridge.api.cashFlow.deleteMapping(id))
      await reload()
      setMessage(good('匹配规则删除成功'))
    } catch (failure) {
      refuse(failureText(failure, '删除匹配规则失败'))
    }
  }

  return (
    <Page>
      <PageHead
        title="现金流量匹配设置"
        actions={
          <Button kind="primary" icon={Plus} onClick={() => open({ ...EMPTY_FORM })}>
            新增匹配规则
          </Button>
        }
      />
      <MessageLine className="-my-2" message={editing.isOpen ? null : message} />
      <p className="text-muted">
        当前规则 {rows.rules.length} 条。保存凭证前会根据“现金流科目 + 对方科目 +
        收/付方向”自动分配现金流量项目。
      </p>
      <RecordTable
        aria-label="现金流量匹配规则"
        columns={COLUMNS}
        rows={rows.rules}
        loading={isLoading}
        empty="当前账套暂无匹配规则"
        onEdit={(rule) => open(toForm(rule), rule)}
        onDelete={remove}
      />
      <MappingDialog
        open={editing.isOpen}
        title={editing.rule ? '编辑现金流匹配规则' : '新增现金流匹配规则'}
        rows={rows}
        form={editing.form}
        onChange={(form) => setEditing((last) => ({ ...last, form }))}
        message={message}
        isSaving={isSaving}
        onClose={close}
        onSave={() => action.run('save', save)}
      />
    </Page>
  )
}

/**
 * One function supplies both the cell and its full text, so the two cannot drift apart.
 */
function textColumn(
  key: string,
  title: string,
  text: (rule: CashFlowMappingRow) => string,
  width?: number,
): Column<CashFlowMappingRow> {
  return { key, title, width, render: text, fullText: text }
}

/**
 * Stands below the component that uses it, which works because it is read on rendering, after the
 * whole module has been evaluated.
 */
const COLUMNS: Column<CashFlowMappingRow>[] = [
  textColumn(
    'subject',
    '现金流科目',
    (rule) => describeCoded({ code: rule.subject_code, name: rule.subject_name }),
    140,
  ),
  textColumn(
    'counterpart',
    '对方科目',
    (rule) => describeCoded({ code: rule.counterpart_subject_code, name: rule.counterpart_subject_name }),
    168,
  ),
  textColumn('direction', '方向', (rule) => getDirectionLabel(rule.entry_direction), 132),
  textColumn('item', '现金流量项目', (rule) =>
    describeCoded({ code: rule.cash_flow_item_code, name: rule.cash_flow_item_name }),
  ),
]
