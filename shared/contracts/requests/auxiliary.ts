import type { AuxiliaryCategory } from '../../subjects/auxiliaryCategories.ts'
import type { LegacyIpcResult } from '../reply.ts'

/** A customer, supplier, employee … of a ledger, as it is stored. */
export interface AuxiliaryItemRow {
  id: number
  ledger_id: number
  category: AuxiliaryCategory
  /** Unique within the ledger and category. */
  code: string
  name: string
  created_at: string
}

export interface CreateAuxiliaryItemPayload {
  ledgerId: number
  category: AuxiliaryCategory
  code: string
  name: string
}

/** What is absent stays as it is. An item never changes its category. */
export interface UpdateAuxiliaryItemPayload {
  id: number
  code?: string
  name?: string
}

export interface AuxiliaryRequests {
  /** Sorted by category, then by code, both as text: 10 comes before 9. */
  list(ledgerId: number): Promise<AuxiliaryItemRow[]>
  listByCategory(ledgerId: number, category: AuxiliaryCategory): Promise<AuxiliaryItemRow[]>
  create(item: CreateAuxiliaryItemPayload): Promise<LegacyIpcResult>
  update(changes: UpdateAuxiliaryItemPayload): Promise<LegacyIpcResult>
  delete(itemId: number): Promise<LegacyIpcResult>
}
