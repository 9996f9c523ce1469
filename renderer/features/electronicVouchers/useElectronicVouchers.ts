/*
 * Holds the state of the screen: the list read from the books, the inputs of the selected record,
 * the path of a file to receive and the message. Every action goes through run, which lets one
 * action run at a time, reports its outcome, merges what was saved, opens a draft and then reads
 * the list again. Steps pass through takeStep first, which waits for the latest read and drops a
 * step that is no longer open.
 */
import { useMemo, useRef, useState } from 'react'
import type { ElectronicVoucherListRow } from '../../../shared/contracts/requests/electronicVoucher.ts'
import { bridge } from '../../state/requests/bridge.ts'
import { useLatestRequest } from '../../state/requests/latestRequest.ts'
import { useLatestAnswer } from '../../state/requests/useLatestAnswer.ts'
import { useIsTabShown } from '../../state/requests/useLoadWhenShown.ts'
import { useSingleAction } from '../../state/requests/useSingleAction.ts'
import { useEditNotices } from '../../state/workspace/editNotices.ts'
import { failureMessage, good, tellOutcome, useLedgerMessage } from '../../ui/index.ts'
import { openDraftTab } from './openDraftTab.ts'
import {
  createRecordInputs,
  findOpenSteps,
  listEditNotices,
  type RecordInputs,
  type RecordStep,
} from './recordInputs.ts'
import { RECORD_STEPS, receiveFile, type StepOutcome } from './recordSteps.ts'

export type ScreenAction = RecordStep | 'receive' | 'refresh'

/**
 * The documents of one ledger. The screen decides nothing: it shows what the books hold after every action, and
 * whenever its tab comes to the front, for a document is booked in another tab.
 */
export function useElectronicVouchers(ledgerId: number) {
  const [inputs, setInputs] = useState<RecordInputs | null>(null)
  const [path, setPath] = useState('')
  const [message, setMessage] = useLedgerMessage()
  const action = useSingleAction<ScreenAction>()
  const beginStep = useLatestRequest()
  const isShown = useIsTabShown()
  // Keeps the promise itself, so that a step can wait for a read still under way.
  const lastRead = useRef<Promise<ElectronicVoucherListRow[]>>(null)
  const { answer, answered, isLoading, reload } = useLatestAnswer({
    question: useMemo(() => ({ ledgerId, isShown }), [ledgerId, isShown]),
    ask: (asked) => {
      lastRead.current = bridge.api.electronicVoucher.list(asked.ledgerId)
      return lastRead.current
    },
    onFailure: (error) => setMessage(failureMessage(error, '刷新失败')),
    keepsAnswer: true,
  })
  // Null stands for not yet read, which the list shows as loading; an empty array means no
  // records.
  const records = answered === null ? null : (answer ?? [])
  // Looked up in the latest list by id, so a link made elsewhere locks the pane without a new
  // selection.
  const record = inputs ? records?.find(({ id }) => id === inputs.recordId) : undefined

  useEditNotices(listEditNotices({ isBusy: action.running !== null, path, record, inputs }))

  function changeInputs(changed: Partial<RecordInputs>): void {
    // Merges into the current inputs, because saved values arrive after an await.
    setInputs((current) => current && { ...current, ...changed })
  }

  function run(name: ScreenAction, step: () => Promise<StepOutcome>): void {
    void action.run(name, async () => {
      const isStillOpen = beginStep()
      await tellOutcome(setMessage, { failed: '处理失败' }, async () => {
        const { text, saved, draft } = await step()
        if (saved) changeInputs(saved)
        // An answer that comes after a change of ledger must not open a tab there.
        if (draft && isStillOpen()) openDraftTab(draft)
        return text ? good(text) : null
      })
      // Runs after a refusal too, which is how the stored last message reaches the pane.
      if (isStillOpen()) await reload()
    })
  }

  /**
   * A press may come before the list that tells of the record's booking. The step would be refused, and the refusal
   * would stay on a correct record.
   */
  async function takeStep(
    step: RecordStep,
    shown: ElectronicVoucherListRow,
    typed: RecordInputs,
  ): Promise<StepOutcome> {
    // A failed read must not block the step; the record as shown is then used.
    const latest = await lastRead.current?.catch(() => null)
    const stored = latest?.find(({ id }) => id === shown.id) ?? shown
    // An empty outcome leaves no message, and the reload that follows shows the new state.
    return findOpenSteps(stored, typed)[step] ? RECORD_STEPS[step](shown, typed) : {}
  }

  return {
    records,
    record,
    inputs,
    path,
    message,
    running: action.running,
    isLoading,
    setPath,
    changeInputs,
    select(row: ElectronicVoucherListRow) {
      setInputs((current) => createRecordInputs(row, (current?.selection ?? 0) + 1))
    },
    // The step is empty because the reload at the end of run does the work.
    refresh: () => run('refresh', async () => ({})),
    receive: () =>
      run('receive', async () => {
        const outcome = await receiveFile(ledgerId, path)
        // Not reached when the receipt fails, so the path stays for another try.
        setPath('')
        return outcome
      }),
    runStep(step: RecordStep) {
      if (record && inputs) run(step, () => takeStep(step, record, inputs))
    },
  }
}
