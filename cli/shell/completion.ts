import { parseDigits } from '../../shared/isPositiveInteger.ts'
import { fieldsOf } from '../../shared/isRecord.ts'
import { formatPeriodLabel, getPeriodDateRange, isPeriod } from '../../shared/periods.ts'
import type { InteractiveShellState } from './shellState.ts'

type Payload = Record<string, unknown>

export interface PreparedCommand {
  domain: string
  action: string
  payload: Payload
}

export type PromptKey = 'username' | 'password' | 'ledgerId' | 'period'

/** The commands that take the shell's ledger, each with the way in which it takes the period. */
const PERIOD_FILLERS = new Map<string, (payload: Payload, contextPeriod?: string) => Payload>([
  ['ledger periods', (payload) => payload],
  ['voucher list', (payload, period) => (namesVouchers(payload) ? payload : fillPeriod(payload, period))],
  ['period status', fillPeriod],
  ['report list', fillPeriodLabels],
  ['book subject-balances', fillDates],
])

/** Fills in the ledger and the period that the line has left out. What was typed counts before them. */
export function applyInteractiveContext(
  { domain, action, payload: typed }: { domain: string; action: string; payload: unknown },
  { ledgerId, period }: InteractiveShellState,
): PreparedCommand {
  const payload = { ...fieldsOf(typed) }
  const command = `${domain} ${action}`
  const fill = PERIOD_FILLERS.get(command)
  if (!fill) return { domain, action, payload }
  // A command about the ledger itself may call it just `id`.
  if (command === 'ledger periods') payload.ledgerId ??= payload.id
  if (findGivenLedgerId(payload) === undefined && ledgerId !== undefined) payload.ledgerId = ledgerId
  return { domain, action, payload: fill(payload, period) }
}

/** What is still missing then, in the order in which it is asked for. */
export function getInteractivePromptPlan({ domain, action, payload }: PreparedCommand): PromptKey[] {
  const command = `${domain} ${action}`
  if (command === 'auth login') {
    const plan: PromptKey[] = []
    if (typeof payload.username !== 'string' || !payload.username.trim()) plan.push('username')
    if (typeof payload.password !== 'string') plan.push('password')
    return plan
  }
  if (!PERIOD_FILLERS.has(command)) return []
  if (findGivenLedgerId(payload) === undefined) return ['ledgerId']
  const needsPeriod = command === 'book subject-balances' || command === 'period status'
  return needsPeriod && !isPeriod(payload.period) && !hasDates(payload) ? ['period'] : []
}

/** A flag's value arrives as text. */
export function findGivenLedgerId({ ledgerId }: Payload): number | undefined {
  return typeof ledgerId === 'number' ? ledgerId : parseDigits(ledgerId)
}

/** A voucher's id and dates of one's own lead beyond the chosen month. */
function namesVouchers({ voucherId, dateFrom, dateTo }: Payload): boolean {
  return Boolean(voucherId || dateFrom || dateTo)
}

function fillPeriod(payload: Payload, contextPeriod?: string): Payload {
  return contextPeriod && !isPeriod(payload.period) ? { ...payload, period: contextPeriod } : payload
}

function fillPeriodLabels(payload: Payload, contextPeriod?: string): Payload {
  const { period, ...withoutPeriod } = payload
  if (typeof period === 'string') return { ...withoutPeriod, periods: toLabels(period) }
  if (typeof payload.periods === 'string') return { ...payload, periods: toLabels(payload.periods) }
  if (Array.isArray(payload.periods) || !contextPeriod) return payload
  return { ...payload, periods: toLabels(contextPeriod) }
}

/** Statements are found by their labels: a balance sheet bears the month, the others a range of this one month. */
function toLabels(text: string): string[] {
  if (!isPeriod(text)) return [text]
  const label = formatPeriodLabel(text)
  return [label, `${label}-${label}`]
}

function fillDates({ period, ...payload }: Payload, contextPeriod?: string): Payload {
  const range = getPeriodDateRange(isPeriod(period) ? period : (contextPeriod ?? ''))
  return range && !hasDates(payload) ? { ...payload, startDate: range.min, endDate: range.max } : payload
}

function hasDates({ startDate, endDate }: Payload): boolean {
  return Boolean(startDate && endDate)
}
