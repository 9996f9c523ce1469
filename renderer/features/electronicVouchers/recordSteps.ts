/*
 * Turns each step of a record, and the receipt of a new file, into one bridge request and a
 * StepOutcome. The functions touch no screen state: the caller shows the text, merges the saved
 * inputs and opens the draft. A refusal is thrown by succeeded, so an outcome is returned only
 * after success.
 */
import type {
  ElectronicVoucherDraft,
  ElectronicVoucherListRow,
} from '../../../shared/contracts/requests/electronicVoucher.ts'
import { parseSignedAmountToCents } from '../../../shared/money.ts'
import { bridge } from '../../state/requests/bridge.ts'
import { succeeded } from '../../state/requests/replies.ts'
import { type RecordInputs, type RecordStep, readVoucherId } from './recordInputs.ts'

/** What a step that has succeeded leaves for the screen. */
export interface StepOutcome {
  text?: string
  /** The inputs that are no longer unsaved. */
  saved?: Partial<Pick<RecordInputs, 'savedBasis' | 'savedForm'>>
  draft?: ElectronicVoucherDraft
}

type Step = (record: ElectronicVoucherListRow, inputs: RecordInputs) => Promise<StepOutcome>

/** The request behind each button of a record. A refusal is thrown. */
export const RECORD_STEPS: Record<RecordStep, Step> = {
  async check({ id: recordId }) {
    await succeeded(bridge.api.electronicVoucher.verify({ recordId }))
    return { text: '完整性检查已留痕，请查看记录状态与处理信息' }
  },

  async pass({ id: recordId }, { basis }) {
    await succeeded(
      bridge.api.electronicVoucher.verify({
        recordId,
        verificationStatus: 'verified',
        verificationMessage: basis.text,
        manualConfirmation: true,
      }),
    )
    // A file that is no whole PDF is answered with success too, and is not passed.
    return { text: '人工核验申请已处理，请以记录最新状态为准', saved: { savedBasis: basis } }
  },

  // The confirmation box is not needed here, only a basis that is not blank.
  async reject({ id: recordId }, { basis }) {
    const request = { recordId, verificationStatus: 'failed', verificationMessage: basis.text } as const
    await succeeded(bridge.api.electronicVoucher.verify(request))
    return { text: '已拒绝，后续入账已阻止', saved: { savedBasis: basis } }
  },

  // The amount is parsed before the call is made: "10.005" throws, and no request is sent.
  async extract({ id: recordId }, { form }) {
    await succeeded(
      bridge.api.electronicVoucher.parse({
        recordId,
        sourceNumber: form.number,
        sourceDate: form.date,
        amountCents: parseSignedAmountToCents(form.amount),
        counterpartName: form.counterpart,
      }),
    )
    return { text: '结构化复核已保存，尚未入账', saved: { savedForm: form } }
  },

  async prefill({ id: recordId }) {
    // Returns no text, since the opened draft is itself the sign of success.
    const { draftVoucher } = await succeeded(bridge.api.electronicVoucher.convert({ recordId }))
    return { draft: draftVoucher }
  },

  async link({ id: recordId, fingerprint: sourceFingerprint }, { voucherId }) {
    // The assertion holds because findOpenSteps opens the link only for digits; "007" is sent as
    // 7. The fingerprint is that of the record shown at the press.
    const request = { recordId, voucherId: readVoucherId(voucherId)!, sourceFingerprint }
    await succeeded(bridge.api.electronicVoucher.link(request))
    return { text: '已补充来源关联，未修改已记账凭证内容' }
  },
}

export async function receiveFile(ledgerId: number, sourcePath: string): Promise<StepOutcome> {
  // Made anew on each call, so pressing again after a failure counts as another operation.
  const operationId = crypto.randomUUID()
  await succeeded(bridge.api.electronicVoucher.import({ ledgerId, sourcePath, operationId }))
  return { text: '原件已接收，请选择记录完成核验' }
}
