import { useState } from 'react'
import type { ElectronicVoucherListRow } from '../../../shared/contracts/requests/electronicVoucher.ts'
import { bridge } from '../../state/requests/bridge.ts'
import { useLatestRequest } from '../../state/requests/latestRequest.ts'
import { useLatestAnswer } from '../../state/requests/useLatestAnswer.ts'
import { useSingleAction } from '../../state/requests/useSingleAction.ts'
import { useEditNotices } from '../../state/workspace/editNotices.ts'
import { failureMessage, good, tellOutcome, useLedgerMessage } from '../../ui/index.ts'
import { openDraftTab } from './openDraftTab.ts'
import { createRecordInputs, listEditNotices, type RecordInputs, type RecordStep } from './recordInputs.ts'
import { RECORD_STEPS, receiveFile, type StepOutcome } from './recordSteps.ts'

export type ScreenAction = RecordStep | 'receive' | 'refresh'

/** The documents of one ledger. The screen decides nothing: after every action it shows what the books now hold. */
export function useElectronicVouchers(ledgerId: number) {
  const [inputs, setInputs] = useState<RecordInputs | null>(null)
  const [path, setPath] = useState('')
  const [message, setMessage] = useLedgerMessage()
  const action = useSingleAction<ScreenAction>()
  const beginStep = useLatestRequest()
  const { answer, answered, reload } = useLatestAnswer({
    question: ledgerId,
    ask: (asked) => bridge.api.electronicVoucher.list(asked),
    onFailure: (error) => setMessage(failureMessage(error, '刷新失败')),
    keepsAnswer: true,
  })
  const records = answered === null ? null : (answer ?? [])
  const record = inputs ? records?.find(({ id }) => id === inputs.recordId) : undefined

  useEditNotices(listEditNotices({ isBusy: action.running !== null, path, record, inputs }))

  function changeInputs(changed: Partial<RecordInputs>): void {
    setInputs((current) => current && { ...current, ...changed })
  }

  function run(name: ScreenAction, step: () => Promise<StepOutcome>): void {
    void action.run(name, async () => {
      const isStillOpen = beginStep()
      await tellOutcome(setMessage, { failed: '处理失败' }, async () => {
        const { text, saved, draft } = await step()
        if (saved) changeInputs(saved)
        if (draft && isStillOpen()) openDraftTab(draft)
        return text ? good(text) : null
      })
      if (isStillOpen()) await reload()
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
