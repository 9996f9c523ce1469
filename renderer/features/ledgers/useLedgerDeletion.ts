/*
 * Leads the deletion of a ledger from the first press to the refreshed list. Opening reads the
 * risk of the current ledger and puts it, with a new code, into one record that the dialog shows
 * and changes. Submitting needs answers without an obstacle, then a yes to a last question, and
 * then the consent of the main process. If that refuses for want of a confirmed risk, the risk is
 * read again and the user's acceptance is withdrawn.
 */
import { useState } from 'react'
import { failureText } from '../../state/failures/failureText.ts'
import { refreshLedgers, rememberUser } from '../../state/ledgers/ledgerList.ts'
import { useLedgerStore } from '../../state/ledgers/ledgerStore.ts'
import { bridge } from '../../state/requests/bridge.ts'
import { useSingleAction } from '../../state/requests/useSingleAction.ts'
import { useUIStore } from '../../state/workspace/uiStore.ts'
import { askQuestion, showMessage } from '../../ui/index.ts'
import { findObstacle, generateRandomString, type LedgerDeletion, readRisk } from './ledgerDeletion.ts'

export interface LedgerDeletionDialog {
  /** The ledger for which the risk and the code are shown: this one is deleted, whatever becomes current. */
  deletion: LedgerDeletion | null
  change: (changes: Partial<LedgerDeletion>) => void
  isDeleting: boolean
  open: () => void
  cancel: () => void
  submit: () => void
}

export function useLedgerDeletion(): LedgerDeletionDialog {
  const [deletion, setDeletion] = useState<LedgerDeletion | null>(null)
  const action = useSingleAction<'delete'>()
  const isDeleting = action.running !== null
  const change = (changes: Partial<LedgerDeletion>) => setDeletion((last) => last && { ...last, ...changes })

  async function open() {
    const ledger = useLedgerStore.getState().currentLedger
    if (!ledger) return showMessage('请先选择要删除的账套')
    // Whoever has gone on to another ledger or dialog is not asked about this one.
    const isStillWanted = () =>
      useLedgerStore.getState().currentLedger?.id === ledger.id && !useUIStore.getState().ledgerDialog
    try {
      const answer = await bridge.api.ledger.deletionRisk(ledger.id)
      if (!isStillWanted()) return
      if (!answer.success) return showMessage(failureText(answer, '读取删除风险失败'))
      // The record is complete before the dialog is shown, and nothing typed at an earlier opening
      // is carried over.
      setDeletion({
        ledgerId: ledger.id,
        ledgerName: ledger.name,
        risk: readRisk(answer),
        code: generateRandomString(),
        typedCode: '',
        isRiskAccepted: false,
      })
      useUIStore.setState({ ledgerDialog: 'delete' })
    } catch (error) {
      if (isStillWanted()) showMessage(failureText(error, '读取删除风险失败'))
    }
  }

  async function deleteLedger({ ledgerId, isRiskAccepted }: LedgerDeletion) {
    const isSameUser = rememberUser()
    // A failure is told just to the user who asked for the deletion, not to one who has come
    // since.
    const tell = (failure: unknown, fallback: string) =>
      isSameUser() && showMessage(failureText(failure, fallback))
    try {
      const reply = await bridge.api.ledger.delete({ ledgerId, riskAcknowledged: isRiskAccepted })
      if (!reply.success) {
        // Awaited before the refusal is told, so the dialog has the new risk by the time the
        // message appears.
        if (reply.errorCode === 'RISK_CONFIRMATION_REQUIRED') await refreshRisk(ledgerId)
        tell(reply, '删除账套失败')
      } else if (isSameUser()) {
        useUIStore.setState({ ledgerDialog: null })
        const ledgers = await refreshLedgers(([newest]) => newest)
        // Every screen still shows the books that are gone.
        if (isSameUser() && ledgers.length === 0) location.reload()
      }
    } catch (error) {
      tell(error, '删除操作失败')
    }
  }

  /** The last checked copy has gone since the dialog opened: the user must hear of it, and answer anew. */
  async function refreshRisk(ledgerId: number) {
    // A failed reading counts as no answer and doesn't throw: the caller goes on to tell the
    // refusal itself.
    const answer = await bridge.api.ledger.deletionRisk(ledgerId).catch(() => null)
    // The typed code stays. With a copy missing, findObstacle stops the next submit until the risk
    // is accepted again.
    if (answer?.success) change({ risk: readRisk(answer), isRiskAccepted: false })
  }

  async function submit() {
    if (!deletion) return
    const obstacle = findObstacle(deletion)
    if (obstacle) return showMessage(obstacle)
    const question = `删除后数据不可恢复！确实要删除【${deletion.ledgerName}】吗？`
    // The record that was checked and named in the question is also the one that is sent, even if
    // the state changes while the question is open.
    if (await askQuestion(question, { danger: true }))
      await action.run('delete', () => deleteLedger(deletion))
  }

  return {
    deletion,
    change,
    isDeleting,
    open,
    // While the request runs the dialog stays, since a refusal may bring a new risk to answer.
    cancel: () => isDeleting || useUIStore.setState({ ledgerDialog: null }),
    submit,
  }
}
