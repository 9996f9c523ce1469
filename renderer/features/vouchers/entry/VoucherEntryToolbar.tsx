/*
 * Heads the entry screen with a title, a state badge and the voucher commands. Everything is
 * derived on each render from the controller's flags, and clicks call the controller's handlers
 * directly. Small functions choose the title, badge and tooltip, checking a closed period before
 * the voucher's own state where it matters.
 */
import { ChevronLeft, ChevronRight, FilePlus2, PencilLine, Printer, Save } from 'lucide-react'
import { Badge, Button, PageHead, useLate } from '../../../ui/index.ts'
import type { VoucherEntryController } from './useVoucherEntryController.ts'

/**
 * The helpers below take the same type, so the props can be handed to them whole.
 */
type ToolbarProps = Pick<
  VoucherEntryController,
  | 'balanced'
  | 'editingVoucherId'
  | 'handleEnableEdit'
  | 'handleNewVoucher'
  | 'handleOpenPrintDialog'
  | 'handleSave'
  | 'handleSwitchVoucher'
  | 'hasNextVoucher'
  | 'hasPrevVoucher'
  | 'isClosedPeriod'
  | 'isEditMode'
  | 'isEditableSavedVoucher'
  | 'isReadonlyVoucher'
  | 'isSavedVoucher'
  | 'loadingVoucher'
  | 'printSubmitting'
  | 'saving'
>

/** Names the voucher and its state, and holds the commands of the screen. */
export function VoucherEntryToolbar(props: ToolbarProps) {
  const { isClosedPeriod, isEditMode, isEditableSavedVoucher, isSavedVoucher, loadingVoucher, saving } = props
  // The commands themselves refuse at once; the buttons only say so when it lasts.
  const isBusy = useLate(saving || loadingVoucher)
  // Save and print combine isBusy with loadingVoucher so that saving alone does not disable them
  // by this test; the save button shows its busy text instead. The other commands are disabled
  // during either.
  return (
    <PageHead
      title={describeTitle(props)}
      badge={<StateBadge {...props} />}
      actions={
        <>
          <Button
            repeats
            icon={ChevronLeft}
            disabled={!props.hasPrevVoucher || isBusy}
            onClick={() => props.handleSwitchVoucher('prev')}
          >
            上一张
          </Button>
          <Button
            repeats
            icon={ChevronRight}
            iconAtEnd
            disabled={!props.hasNextVoucher || isBusy}
            onClick={() => props.handleSwitchVoucher('next')}
          >
            下一张
          </Button>
          <Button
            icon={FilePlus2}
            title={isClosedPeriod ? '当前期间已结账，不能新建凭证' : '新建凭证'}
            disabled={isClosedPeriod || isBusy}
            onClick={props.handleNewVoucher}
          >
            新建
          </Button>
          {isSavedVoucher ? (
            <Button
              icon={PencilLine}
              title={describeEditing(props)}
              disabled={!isEditableSavedVoucher || isEditMode || isBusy}
              onClick={props.handleEnableEdit}
            >
              修改
            </Button>
          ) : (
            // Keeps its place: whoever steps back from a new voucher presses 上一张 again and again.
            <span aria-hidden className="w-[78px]" />
          )}
          <Button
            icon={Save}
            kind={props.balanced ? 'balanced' : 'plain'}
            title="保存（Ctrl+S）"
            aria-keyshortcuts="Control+S"
            disabled={props.isReadonlyVoucher || (isBusy && loadingVoucher)}
            busy={saving}
            busyText="保存中..."
            onClick={props.handleSave}
          >
            保存
          </Button>
          <Button
            icon={Printer}
            title={isSavedVoucher ? '打印当前凭证' : '请先保存当前凭证后再打印'}
            disabled={!isSavedVoucher || (isBusy && loadingVoucher) || props.printSubmitting}
            onClick={props.handleOpenPrintDialog}
          >
            打印
          </Button>
        </>
      }
    />
  )
}

/**
 * A closed period comes first, so its badge replaces the one for viewing or editing whatever the
 * voucher's own state is.
 */
function StateBadge({ isClosedPeriod, isReadonlyVoucher }: ToolbarProps) {
  if (isClosedPeriod) return <Badge>闭账只读</Badge>
  return isReadonlyVoucher ? <Badge>查看中</Badge> : <Badge tone="good">编辑中</Badge>
}

function describeTitle({ editingVoucherId, isEditMode }: ToolbarProps): string {
  // Null means that no saved voucher is open, so there is no viewing or editing to tell apart.
  if (editingVoucherId === null) return '记账凭证'
  return isEditMode ? '记账凭证（修改）' : '记账凭证（查看）'
}

/**
 * Explains the edit button, whether disabled or not. The order matters: an audited voucher in a
 * closed period is told about the closing, which has to be undone first, and only in an open
 * period about its status.
 */
function describeEditing({ isClosedPeriod, isEditableSavedVoucher, isEditMode }: ToolbarProps): string {
  if (isClosedPeriod) return '当前期间已结账，如需编辑请先反结账'
  if (!isEditableSavedVoucher) return '仅未审核凭证可修改'
  // Reached only for a voucher that may be edited; the button is still disabled while editing is
  // already on.
  return isEditMode ? '当前凭证已处于修改状态' : '进入修改状态'
}
