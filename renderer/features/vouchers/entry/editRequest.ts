import { isPositiveInteger } from '../../../../shared/isPositiveInteger.ts'
import type { VoucherEntryTabParams } from '../../../state/tabParams.ts'

/** Another screen asks to show a saved voucher. */
export interface EditRequest {
  voucherId: number
  /** Tells this request from the last one, which may have been for the same voucher. */
  token: string
}

export function readEditRequest({
  editVoucherId,
  editRequestKey,
}: VoucherEntryTabParams): EditRequest | null {
  const voucherId = toPositiveInt(editVoucherId)
  return voucherId === null ? null : { voucherId, token: buildEditRequestToken(voucherId, editRequestKey) }
}

function buildEditRequestToken(voucherId: number, requestKey: number | undefined): string {
  return `${voucherId}:${requestKey ?? 'default'}`
}

export function toPositiveInt(value: unknown): number | null {
  const number = Number(value ?? 0)
  return isPositiveInteger(number) ? number : null
}
