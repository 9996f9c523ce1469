import type {
  CashFlowItemRow,
  CashFlowMappingRow,
  CreateCashFlowMappingPayload,
} from '../../../shared/contracts/requests/cashFlow.ts'
import type { SubjectRow } from '../../../shared/contracts/requests/subject.ts'
import { bridge } from '../../state/requests/bridge.ts'
import { succeeded } from '../../state/requests/replies.ts'

/** The rules of a ledger, with everything from which they are made. */
export interface MappingRows {
  subjects: SubjectRow[]
  items: CashFlowItemRow[]
  rules: CashFlowMappingRow[]
}

export const NO_ROWS: MappingRows = { subjects: [], items: [], rules: [] }

export async function readMappings(ledgerId: number): Promise<MappingRows> {
  const [subjects, items, rules] = await Promise.all([
    bridge.api.subject.list(ledgerId),
    bridge.api.cashFlow.items(ledgerId),
    bridge.api.cashFlow.mappings(ledgerId),
  ])
  return { subjects, items, rules }
}

/** Changes the given rule, or makes a new one. A refusal is thrown. */
export async function sendMapping(
  { ledgerId, ...form }: CreateCashFlowMappingPayload,
  rule: CashFlowMappingRow | undefined,
): Promise<void> {
  const { createMapping, updateMapping } = bridge.api.cashFlow
  await succeeded(rule ? updateMapping({ id: rule.id, ...form }) : createMapping({ ledgerId, ...form }))
}
