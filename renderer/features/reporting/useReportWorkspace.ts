import { useState } from 'react'
import type { ReportExportFormat, ReportSnapshotDetail } from '../../../shared/contracts/requests/report.ts'
import { failureText } from '../../state/failures/failureText.ts'
import { bridge } from '../../state/requests/bridge.ts'
import { useSingleAction } from '../../state/requests/useSingleAction.ts'
import { type Message, useLedgerMessage } from '../../ui/index.ts'
import {
  createGenerationForm,
  describeGenerated,
  type GenerationForm,
  type GenerationPlace,
  planGeneration,
} from './generationForm.ts'
import {
  bad,
  exportReports,
  good,
  type OutputTarget,
  previewReports,
  toRenderOptions,
} from './reportOutputs.ts'

/** The state and the actions of one statement's screen, in one ledger. */
export function useReportWorkspace(place: GenerationPlace) {
  const { reportType, period } = place
  const [formPeriod, setFormPeriod] = useState(period)
  const [form, setForm] = useState(() => createGenerationForm(reportType, period))
  const [detail, setDetail] = useState<ReportSnapshotDetail | null>(null)
  const [isDetailOpen, setDetailOpen] = useState(false)
  const [message, setMessage] = useLedgerMessage()
  const generating = useSingleAction<'generate'>()
  const exporting = useSingleAction<ReportExportFormat>()
  const renderOptions = toRenderOptions(reportType, form.showCashflowPreviousAmount)

  if (formPeriod !== period) {
    setFormPeriod(period)
    setForm(createGenerationForm(reportType, period))
    setDetail(null)
    setDetailOpen(false)
    setMessage(null)
  }

  async function generate() {
    setMessage(null)
    const request = planGeneration(form, place, bridge.isDesktop)
    if (typeof request === 'string') return setMessage(bad(request))
    try {
      const reply = await bridge.api.report.generate(request)
      if (!reply.success) throw reply
      setDetail(reply.snapshot)
      setDetailOpen(true)
      setMessage(good(describeGenerated(reply.snapshot)))
    } catch (failure) {
      setMessage(bad(failureText(failure, '生成报表失败')))
    }
  }

  async function handOut(send: (target: OutputTarget) => Promise<Message | null>) {
    setMessage(null)
    if (!detail) return setMessage(bad('请先生成报表'))
    setMessage(await send({ ledgerId: detail.ledger_id, snapshotIds: [detail.id], renderOptions }))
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
    closeDetail: () => setDetailOpen(false),
    generate: () => generating.run('generate', generate),
    preview: () => handOut(previewReports),
    exportAs: (format: ReportExportFormat) =>
      exporting.run(format, () => handOut((target) => exportReports(target, format))),
  }
}
