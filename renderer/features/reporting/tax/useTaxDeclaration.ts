/*
 * Holds the form, the taxpayer number and the message of the tax declaration's screen, and runs
 * its three actions, which share one useSingleAction and each end in a message. Saving writes the
 * number to the ledger, refreshes the ledgers and puts the stored number back into the field.
 * Exporting demands that the entered and the stored number agree, so a changed number has to be
 * saved first. Period and number are reset during render as soon as the period or ledger they came
 * from changes.
 */
import { useState } from 'react'
import { refreshLedgers } from '../../../state/ledgers/ledgerList.ts'
import { type LedgerRow, useLedgerStore } from '../../../state/ledgers/ledgerStore.ts'
import { bridge } from '../../../state/requests/bridge.ts'
import { succeeded } from '../../../state/requests/replies.ts'
import { useSingleAction } from '../../../state/requests/useSingleAction.ts'
import { bad, good, type Message, tellOutcome, useLedgerMessage } from '../../../ui/index.ts'
import {
  type DeclarationForm,
  declarationLabels,
  getFolderOf,
  getSavedNumber,
  planExport,
  proposePeriod,
} from './declarationForm.ts'

const TEXTS = {
  save: { withoutDesktop: '浏览器预览模式不支持保存纳税人识别号', failed: '保存纳税人识别号失败' },
  choose: { withoutDesktop: '浏览器预览模式不支持选择输出目录', failed: '选择输出目录失败' },
  export: { withoutDesktop: '浏览器预览模式不支持导出税务模板', failed: '导出税务模板失败' },
}

type Action = keyof typeof TEXTS

/** The state and the actions of the tax declaration's screen. Type and folder outlast a change of ledger. */
export function useTaxDeclaration(ledger: LedgerRow | null, period: string) {
  const [form, change] = useDeclarationForm(period)
  const [typedNumber, setTypedNumber] = useTypedNumber(ledger)
  const [message, setMessage] = useLedgerMessage()
  const action = useSingleAction<Action>()
  const enteredNumber = typedNumber.trim()

  const start = (name: Action, work: () => Promise<Message>) =>
    action.run(name, () => tellOutcome(setMessage, TEXTS[name], work))

  async function saveTaxpayerIdentificationNumber() {
    if (!ledger) return bad('请先选择账套')
    const { id } = ledger
    await succeeded(bridge.api.ledger.update({ id, taxpayerIdentificationNumber: enteredNumber }))
    await refreshLedgers()
    // The store is read anew after the refresh, because `ledger` in this closure is still the one
    // from the moment of the press. If the user has moved on to another ledger, its field must not
    // receive this number.
    const { currentLedger } = useLedgerStore.getState()
    if (currentLedger?.id === id) setTypedNumber(getSavedNumber(currentLedger))
    return good('纳税人识别号已保存')
  }

  async function chooseDirectory() {
    const reply = await succeeded(bridge.api.report.chooseTaxTemplateDirectory())
    change({ directoryPath: reply.directoryPath })
    return good(`输出目录已更新：${reply.directoryPath}`)
  }

  async function exportTemplate() {
    const request = planExport(form, ledger, enteredNumber)
    // A string is planExport's reason for refusing: it becomes the message, and nothing is sent.
    if (typeof request === 'string') return bad(request)
    const reply = await succeeded(bridge.api.report.exportTaxTemplate(request))
    // The next export goes to the same place: "D:\税务\a.xlsx" leaves "D:\税务" in the form.
    change({ directoryPath: getFolderOf(reply.filePath) })
    return good(`${declarationLabels[request.declarationType]}税务模板已导出：${reply.filePath}`)
  }

  return {
    form,
    change,
    typedNumber,
    setTypedNumber,
    isChanged: enteredNumber !== getSavedNumber(ledger),
    message,
    running: action.running,
    save: () => start('save', saveTaxpayerIdentificationNumber),
    chooseDirectory: () => start('choose', chooseDirectory),
    exportTemplate: () => start('export', exportTemplate),
  }
}

/** Year, month and quarter follow the working period. */
function useDeclarationForm(period: string) {
  const [formPeriod, setFormPeriod] = useState(period)
  const [form, setForm] = useState<DeclarationForm>(() => ({
    declarationType: 'monthly',
    directoryPath: '',
    ...proposePeriod(period),
  }))
  // Merges into the latest state, not into the form of this render, so a patch that comes after an
  // await keeps what was edited meanwhile.
  const change = (fields: Partial<DeclarationForm>) => setForm((last) => ({ ...last, ...fields }))
  // React renders again at once when state is set during render. formPeriod must be set along with
  // the form, or the condition would hold forever. The proposal has no type or folder, so those
  // two stay.
  if (formPeriod !== period) {
    setFormPeriod(period)
    change(proposePeriod(period))
  }
  return [form, change] as const
}

/** What was typed gives way to the stored number with every other ledger, and whenever that number changes. */
function useTypedNumber(ledger: LedgerRow | null) {
  const savedNumber = getSavedNumber(ledger)
  const [origin, setOrigin] = useState({ ledgerId: ledger?.id, savedNumber })
  const [typedNumber, setTypedNumber] = useState(savedNumber)
  const isOtherLedger = origin.ledgerId !== ledger?.id
  // With 5222 as origin and 5333 newly stored, an untouched 5222 becomes 5333, while a typed 52223
  // stays. Another ledger replaces either. The origin moves on in both cases, which ends the
  // repeated render.
  if (isOtherLedger || origin.savedNumber !== savedNumber) {
    setOrigin({ ledgerId: ledger?.id, savedNumber })
    // A number that was saved elsewhere takes no typed one away.
    if (isOtherLedger || typedNumber === origin.savedNumber) setTypedNumber(savedNumber)
  }
  return [typedNumber, setTypedNumber] as const
}
