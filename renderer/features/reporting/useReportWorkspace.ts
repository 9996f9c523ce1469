/*
 * Keeps the form, the last generated snapshot and the message of a report screen. Generating turns
 * the form into a request, stores the snapshot that comes back and opens it. Preview and export
 * work from that snapshot, so a changed form reaches them only after another generation, except
 * for the render options, which follow the form at once.
 */
import { useState } from 'react'
import type { ReportExportFormat, ReportSnapshotDetail } from '../../../shared/contracts/requests/report.ts'
import { bridge } from '../../state/requests/bridge.ts'
import { succeeded } from '../../state/requests/replies.ts'
import { useSingleAction } from '../../state/requests/useSingleAction.ts'
import { bad, good, type Message, type Tell, tellOutcome, useLedgerMessage } from '../../ui/index.ts'
import {
  createGenerationForm,
  describeGenerated,
  type GenerationForm,
  type GenerationPlace,
  planGeneration,
} from './generationForm.ts'
import { exportReports, type OutputTarget, previewReports, toRenderOptions } from './reportOutputs.ts'

/** The state and the actions of one statement's screen, in one ledger. */
export function useReportWorkspace(place: GenerationPlace) {
  const { reportType, period } = place
  const [formPeriod, setFormPeriod] = useState(period)
  const [form, setForm] = useState(() => createGenerationForm(reportType, period))
  const [detail, setDetail] = useState<ReportSnapshotDetail | null>(null)
  const [isDetailOpen, setDetailOpen] = useState(false)
  const [message, setMessage] = useLedgerMessage()
  const generating = useSingleAction<'generate'>()
  // Kept apart from generating, so each has its own running state. Here the name of the running
  // action is the format itself.
  const exporting = useSingleAction<ReportExportFormat>()
  const renderOptions = toRenderOptions(reportType, form.showCashflowPreviousAmount)

  // Snapshot and message belong to the old period and go with it. formPeriod has to be set in the
  // same pass, or every render would reset the screen again.
  if (formPeriod !== period) {
    setFormPeriod(period)
    setForm(createGenerationForm(reportType, period))
    setDetail(null)
    setDetailOpen(false)
    setMessage(null)
  }

  async function generate(): Promise<Message> {
    const request = planGeneration(form, place, bridge.isDesktop)
    if (typeof request === 'string') return bad(request)
    const { snapshot } = await succeeded(bridge.api.report.generate(request))
    setDetail(snapshot)
    setDetailOpen(true)
    return good(describeGenerated(snapshot))
  }

  // The ledger id comes from the snapshot and not from the current place. `send` reports through
  // the setMessage it is given, whereas generate returns its message to tellOutcome.
  async function handOut(send: (target: OutputTarget, tell: Tell) => Promise<void>) {
    if (!detail) return setMessage(bad('请先生成报表'))
    await send({ ledgerId: detail.ledger_id, snapshotIds: [detail.id], renderOptions }, setMessage)
  }

  return {
    form,
    detail,
    isDetailOpen,
    message,
    renderOptions,
    isGenerating: generating.running !== null,
    exportingFormat: exporting.running,
    change: (fields: Partial<GenerationForm>) => setForm((last) => ({ ...last, ...fields })),
    // The snapshot itself stays, so preview and export still have their target after closing.
    closeDetail: () => setDetailOpen(false),
    generate: () =>
      generating.run('generate', () => tellOutcome(setMessage, { failed: '生成报表失败' }, generate)),
    preview: () => handOut(previewReports),
    exportAs: (format: ReportExportFormat) =>
      exporting.run(format, () => handOut((target, tell) => exportReports(target, format, tell))),
  }
}
