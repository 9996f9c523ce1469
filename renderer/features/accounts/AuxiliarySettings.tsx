/*
 * Lists the auxiliary items of the current ledger by category, and lets the user add, change and
 * delete them. All rows of the ledger are read at once and filtered here, so a change of tab sends
 * no request. Saving and deleting both read the rows again before they tell of success. The page
 * and its dialog share one message, which is shown in the dialog while that is open and in the
 * header otherwise.
 */
import { Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import type { AuxiliaryItemRow } from '../../../shared/contracts/requests/auxiliary.ts'
import { type AuxiliaryCategory, getAuxiliaryLabel } from '../../../shared/subjects/auxiliaryCategories.ts'
import { useLedgerState } from '../../state/ledgers/useLedgerState.ts'
import { bridge } from '../../state/requests/bridge.ts'
import { succeeded } from '../../state/requests/replies.ts'
import { useLedgerRows } from '../../state/requests/useLedgerRows.ts'
import {
  askQuestion,
  Button,
  failureMessage,
  good,
  MessageLine,
  Page,
  PageHead,
  useLedgerMessage,
} from '../../ui/index.ts'
import { AuxiliaryDialog, type AuxiliaryForm } from './AuxiliaryDialog.tsx'
import { AuxiliaryTable } from './AuxiliaryTable.tsx'
import { CategoryTabs } from './CategoryTabs.tsx'

interface OpenedDialog {
  /**
   * Goes up with each opening, so that React builds a new dialog and the fields start from the new
   * `form`.
   */
  key: number
  edited?: AuxiliaryItemRow
  form: AuxiliaryForm
}

/**
 * One array for all drawings; a literal in the hook's call would be a new one each time.
 */
const NO_ITEMS: AuxiliaryItemRow[] = []

/** The customers, suppliers, employees … of the current ledger, one category at a time. */
export function AuxiliarySettings() {
  const [message, setMessage] = useLedgerMessage()
  const [activeCategory, setActiveCategory] = useState<AuxiliaryCategory>('customer')
  const [dialog, setDialog] = useState<OpenedDialog | null>(null)
  const [isDialogOpen, setDialogOpen] = useLedgerState(false)
  const { rows, isLoading, reload } = useLedgerRows(readItems, NO_ITEMS, (error) =>
    tellFailure(error, '加载辅助账失败'),
  )
  const items = useMemo(
    () => rows.filter(({ category }) => category === activeCategory),
    [rows, activeCategory],
  )

  function tellFailure(failure: unknown, fallback: string) {
    setMessage(failureMessage(failure, fallback))
  }

  function openDialog(form: AuxiliaryForm, edited?: AuxiliaryItemRow) {
    // The first opening gets key 1, the next 2. `dialog` is never set back to null, so the count
    // goes on, and editing the same item twice still gives two separate dialogs.
    setDialog((last) => ({ key: (last?.key ?? 0) + 1, edited, form }))
    setDialogOpen(true)
    setMessage(null)
  }

  function closeDialog() {
    // Only the flag changes: `dialog` stays, so the closed dialog remains mounted with its title
    // and fields, and `showSaved` can still tell an edit from a new item.
    setDialogOpen(false)
    setMessage(null)
  }

  async function showSaved() {
    closeDialog()
    await reload()
    // Comes last because `closeDialog` clears the message; set earlier, the success would be wiped
    // out or stand above the old rows.
    setMessage(good(dialog?.edited ? '辅助账修改成功' : '辅助账新增成功'))
  }

  async function deleteItem({ id }: AuxiliaryItemRow) {
    if (!bridge.isDesktop) return
    // Nothing has been sent yet at this point, so a "no" leaves the item and the message as they
    // were.
    if (!(await askQuestion('确定要删除这个辅助账吗？', { danger: true }))) return
    try {
      await succeeded(bridge.api.auxiliary.delete(id))
      await reload()
      setMessage(good('辅助账删除成功'))
    } catch (error) {
      tellFailure(error, '删除辅助账失败')
    }
  }

  // New items start in the category of the active tab, an edited one with its own values. The
  // table has the category as its key, so each tab gets a fresh table.
  return (
    <Page>
      <PageHead
        title="辅助账设置"
        actions={
          <Button
            kind="primary"
            icon={Plus}
            onClick={() => openDialog({ code: '', name: '', category: activeCategory })}
          >
            新增辅助账
          </Button>
        }
      />
      <CategoryTabs value={activeCategory} onValueChange={setActiveCategory}>
        <header className="flex items-baseline gap-3">
          <h3 className="shrink-0 font-semibold">{getAuxiliaryLabel(activeCategory)}</h3>
          <p className="shrink-0 text-note text-muted">当前分类共 {items.length} 条辅助账档案</p>
          <MessageLine className="ml-auto" message={isDialogOpen ? null : message} />
        </header>
        <AuxiliaryTable
          key={activeCategory}
          items={items}
          isLoading={isLoading}
          onEdit={(item) => openDialog({ code: item.code, name: item.name, category: item.category }, item)}
          onDelete={deleteItem}
        />
      </CategoryTabs>
      {dialog && (
        <AuxiliaryDialog
          key={dialog.key}
          open={isDialogOpen}
          onClose={closeDialog}
          edited={dialog.edited}
          openedForm={dialog.form}
          message={message}
          onMessage={setMessage}
          onSaved={showSaved}
        />
      )}
    </Page>
  )
}

/**
 * Stands outside the component, so the hook gets the same function at each drawing.
 */
function readItems(ledgerId: number): Promise<AuxiliaryItemRow[]> {
  return bridge.api.auxiliary.list(ledgerId)
}
