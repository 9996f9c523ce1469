import { useState } from 'react'
import type { ElectronicVoucherListRow } from '../../../shared/contracts/requests/electronicVoucher.ts'
import { failureText } from '../../state/failures/failureText.ts'
import { bridge } from '../../state/requests/bridge.ts'
import { useLatestRequest } from '../../state/requests/latestRequest.ts'
import { useLoadWhenShown } from '../../state/requests/useLoadWhenShown.ts'
import { useSingleAction } from '../../state/requests/useSingleAction.ts'
import { useEditNotices } from '../../state/workspace/editNotices.ts'
import { useLedgerMessage } from '../../ui/index.ts'
import { openDraftTab } from './openDraftTab.ts'
import { createRecordInputs, listEditNotices, type RecordInputs, type RecordStep } from './recordInputs.ts'
import { FAILED, RECORD_STEPS, receiveFile, type StepOutcome } from './recordSteps.ts'

export type ScreenAction = RecordStep | 'receive' | 'refresh'

/** The documents of one ledger. The screen decides nothing: after every action it shows what the books now hold. */
export function useElectronicVouchers(ledgerId: number) {
  const [records, setRecords] = useState<ElectronicVoucherListRow[] | null>(null)
  const [inputs, setInputs] = useState<RecordInputs | null>(null)
  const [path, setPath] = useState('')
  const [message, setMessage] = useLedgerMessage()
  const action = useSingleAction<ScreenAction>()
  const beginRead = useLatestRequest()
  const beginStep = useLatestRequest()
  const record = inputs ? records?.find(({ id }) => id === inputs.recordId) : undefined

  useLoadWhenShown(ledgerId, readList)
  useEditNotices(listEditNotices({ isBusy: action.running !== null, path, record, inputs }))

  async function readList(): Promise<void> {
    const counts = beginRead()
    try {
      const rows = await bridge.api.electronicVoucher.list(ledgerId)
      if (counts()) setRecords(rows)
    } catch (failure) {
      if (!counts()) return
      setRecords((shown) => shown ?? [])
      setMessage({ tone: 'bad', text: failureText(failure, '刷新失败') })
    }
  }

  function changeInputs(changed: Partial<RecordInputs>): void {
    setInputs((current) => current && { ...current, ...changed })
  }

  function run(name: ScreenAction, step: () => Promise<StepOutcome>): void {
    void action.run(name, async () => {
      const isStillOpen = beginStep()
      setMessage(null)
      try {
        const { text, saved, draft } = await step()
        if (text) setMessage({ tone: 'good', text })
        if (saved) changeInputs(saved)
        if (draft && isStillOpen()) openDraftTab(draft)
      } catch (failure) {
        setMessage({ tone: 'bad', text: failureText(failure, FAILED) })
      }
      if (isStillOpen()) await readList()
    })
  }

  return {
    records,
    record,
    inputs,
    path,
    message,
    running: action.running,
    setPath,
    changeInputs,
    select(row: ElectronicVoucherListRow) {
      setInputs((current) => createRecordInputs(row, (current?.selection ?? 0) + 1))
    },
    refresh: () => run('refresh', async () => ({})),
    receive: () =>
      run('receive', async () => {
        const outcome = await receiveFile(ledgerId, path)
        setPath('')
        return outcome
      }),
    runStep(step: RecordStep) {
      if (record && inputs) run(step, () => RECORD_STEPS[step](record, inputs))
    },
  }
}
