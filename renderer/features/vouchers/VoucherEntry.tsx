/*
 * Shows the voucher entry screen in two layers. The outer component settles which user, ledger,
 * electronic draft and tab request apply, and mounts the inner one under a key made from them. The
 * inner component runs the entry controller once per render and spreads its result into the
 * toolbar, header, grid and dialogs, so these parts share one state and reach each other only
 * through it.
 */
import type { ElectronicVoucherDraft } from '../../../shared/contracts/requests/electronicVoucher.ts'
import { useLedgerStore } from '../../state/ledgers/ledgerStore.ts'
import { useAuthStore } from '../../state/user/authStore.ts'
import type { VoucherEntryTabParams } from '../../state/workspace/tabParams.ts'
import type { WorkspacePageProps } from '../../state/workspace/tabs.ts'
import { MessageLine, Notice, Page, usePageCommands } from '../../ui/index.ts'
import { VoucherCashFlowDialog } from './entry/cashFlow/VoucherCashFlowDialog.tsx'
import { useHasRequestEnded } from './entry/editRequest.ts'
import { readMessage } from './entry/entryView.ts'
import { toAmountText } from './entry/grid/gridRow.ts'
import { VoucherEntryGrid } from './entry/grid/VoucherEntryGrid.tsx'
import { VoucherSubjectDialog } from './entry/subjects/VoucherSubjectDialog.tsx'
import { useVoucherEntryController } from './entry/useVoucherEntryController.ts'
import { VoucherEntryHeader } from './entry/VoucherEntryHeader.tsx'
import { VoucherEntryToolbar } from './entry/VoucherEntryToolbar.tsx'
import { VoucherPrintDialog } from './VoucherPrintDialog.tsx'

type VoucherEntryProps = Partial<WorkspacePageProps> & VoucherEntryTabParams

/** The screen on which vouchers are keyed in. Another user, ledger or electronic voucher begins it afresh. */
export function VoucherEntry({ initialElectronicDraft, ...params }: VoucherEntryProps) {
  const ledgerId = useLedgerStore((state) => state.currentLedger?.id)
  const userId = useAuthStore((state) => state.user?.id)
  // A draft belongs to one ledger and is dropped under another: a draft for ledger 3 becomes
  // undefined while ledger 5 is open, and so also stays out of the key below.
  const draft = initialElectronicDraft?.ledgerId === ledgerId ? initialElectronicDraft : undefined
  // A changed key remounts the scope, which discards everything keyed in. Absent parts join as
  // empty text, so user 1 in ledger 3 without a draft gives "1:3::". The fingerprint makes the
  // same source record with other contents count as a new draft.
  const identity = [userId, ledgerId, draft?.sourceRecordId, draft?.sourceFingerprint].join(':')
  // The request is not part of the key: when it ends, the scope gets empty params but stays
  // mounted and keeps its state.
  const request = useHasRequestEnded(params, ledgerId) ? {} : params
  return <VoucherEntryScope key={identity} {...request} initialElectronicDraft={draft} />
}

function VoucherEntryScope(params: VoucherEntryTabParams) {
  const controller = useVoucherEntryController(params)
  // While printing is being submitted, the print dialog shows itself busy and its onClose does
  // nothing.
  const { electronicSource, message, printSubmitting } = controller
  // The same handlers serve the keys and the buttons that announce Ctrl+S and Ctrl+L.
  const page = usePageCommands({ s: controller.handleSave, l: controller.openCashFlowDialog })
  return (
    <Page ref={page}>
      <VoucherEntryToolbar {...controller} />
      {electronicSource && <Notice tone="waiting">{describeSource(electronicSource)}</Notice>}
      {controller.isClosedPeriod && <Notice tone="bad">{controller.closedPeriodMessage}</Notice>}
      <VoucherEntryHeader {...controller} />
      <VoucherEntryGrid {...controller} />
      <VoucherSubjectDialog {...controller} />
      <VoucherCashFlowDialog {...controller} />
      <VoucherPrintDialog
        open={controller.printDialogOpen}
        voucherCount={controller.isSavedVoucher ? 1 : 0}
        layout={controller.voucherPrintLayout}
        doubleGapPx={controller.voucherPrintDoubleGapPx}
        submitting={printSubmitting}
        message={message}
        onClose={() => printSubmitting || controller.setPrintDialogOpen(false)}
        onConfirm={controller.handleConfirmPrint}
        onLayoutChange={controller.setVoucherPrintLayout}
        onGapChange={controller.setVoucherPrintDoubleGapPx}
      />
      <footer className="shrink-0">
        <MessageLine message={readMessage(controller)} />
        <p className="flex justify-center gap-16 text-note text-muted">
          <span>制单：{controller.creatorDisplayName}</span>
          <span>审核：{controller.auditorDisplayName}</span>
          <span>记账：{controller.bookkeeperDisplayName}</span>
        </p>
      </footer>
    </Page>
  )
}

function describeSource({ sourceRecordId, amountCents }: ElectronicVoucherDraft): string {
  // Only null means that the source gave no amount; zero cents still goes through toAmountText.
  const amount = amountCents === null ? '未提供' : toAmountText(amountCents)
  return `电子凭证来源 #${sourceRecordId} · 人工核验与摘录，非自动验真。 来源金额：${amount} 元。 请复核日期、摘要、科目和借贷金额；保存成功后才建立来源关联。`
}
