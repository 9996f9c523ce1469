import { useState } from 'react'
import { isPositiveInteger } from '../../../../shared/isPositiveInteger.ts'
import type { VoucherEntryTabParams } from '../../../state/workspace/tabParams.ts'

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

/** A request belongs to the ledger in which it came, and ends when the user goes on to another. */
export function useHasRequestEnded(params: VoucherEntryTabParams, ledgerId: number | undefined): boolean {
  const token = readEditRequest(params)?.token
  const [known, setKnown] = useState({ token, ledgerId, hasEnded: false })
  if (known.token !== token || known.ledgerId !== ledgerId) {
    setKnown({ token, ledgerId, hasEnded: known.token === token })
  }
  return known.hasEnded
}

function buildEditRequestToken(voucherId: number, requestKey: number | undefined): string {
  return `${voucherId}:${requestKey ?? 'default'}`
}

export function toPositiveInt(value: unknown): number | null {
  const number = Number(value ?? 0)
  return isPositiveInteger(number) ? number : null
}
