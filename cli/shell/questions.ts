/*
 * Asks for what a command or built-in still lacks: a user name, a password, a ledger or a period.
 * Ledger and period questions first run a listing command through the conversation, print its rows
 * as choices and then read one answer. Every function here either yields a usable value or throws,
 * and the caller's line ends with that error. Nothing is remembered between questions; storing an
 * answer is left to the caller.
 */
import type { CommandResult } from '../../main/commands/framework/types.ts'
import { CommandError, type CommandErrorCode, invalid } from '../../main/runtime/commandError.ts'
import type { LedgerRow, PeriodRow } from '../../shared/contracts/requests/ledger.ts'
import { isPositiveInteger } from '../../shared/isPositiveInteger.ts'
import { isPeriod } from '../../shared/periods.ts'
import { findGivenLedgerId, type PreparedCommand, type PromptKey } from './completion.ts'
import type { LineReader } from './lineReader.ts'

/** What a question needs: somebody to ask, a place for the choices, and the commands that list them. */
export interface Conversation {
  reader: Pick<LineReader, 'ask' | 'askHidden'>
  print(text: string): Promise<void>
  run(command: PreparedCommand): Promise<CommandResult>
}

export interface LedgerChoice {
  ledgerId: number
  ledgerName: string
}

/** A wrong answer ends the line: nothing is asked twice. */
export async function promptForItem(
  conversation: Conversation,
  key: PromptKey,
  payload: PreparedCommand['payload'],
): Promise<string | number> {
  switch (key) {
    case 'username': {
      const username = (await conversation.reader.ask('用户名: ')).trim()
      if (!username) throw invalid('用户名不能为空')
      return username
    }
    case 'password':
      // Returned exactly as typed: unlike the user name, it is neither trimmed nor refused when
      // empty.
      return conversation.reader.askHidden('密码: ')
    case 'ledgerId':
      return (await promptForLedgerSelection(conversation)).ledgerId
    case 'period': {
      // The ledger must already be in the payload, so a plan that asks for both has to ask for the
      // ledger first.
      const ledgerId = findGivenLedgerId(payload)
      if (ledgerId === undefined) throw invalid('请选择账套后再选择期间')
      return promptForPeriod(conversation, ledgerId)
    }
  }
}

export async function resolveLedgerSelection(
  conversation: Conversation,
  typedId?: string,
): Promise<LedgerChoice> {
  if (typedId === undefined) return promptForLedgerSelection(conversation)
  // Read before the listing is run, so a word such as `abc` fails without running a command.
  const ledgerId = readLedgerId(typedId)
  return chooseLedger(await listInteractiveLedgers(conversation), ledgerId)
}

export async function promptForLedgerSelection(conversation: Conversation): Promise<LedgerChoice> {
  const ledgers = await listInteractiveLedgers(conversation)
  await conversation.print(formatLedgerChoices(ledgers))
  return chooseLedger(ledgers, readLedgerId(await conversation.reader.ask('请输入账套ID: ')))
}

export async function promptForPeriod(
  { reader, print, run }: Conversation,
  ledgerId: number,
): Promise<string> {
  const listing = await run({ domain: 'ledger', action: 'periods', payload: { ledgerId } })
  const periods = readRows<PeriodRow>(listing, 'VALIDATION_ERROR', '读取期间列表失败')
  // The first row in the listing's own order becomes the default; nothing is sorted here.
  const earliest = periods[0]?.period
  if (earliest === undefined) throw invalid('当前账套还没有可选期间', { ledgerId })
  await print(formatPeriodChoices(periods))
  // Return alone, or nothing but blanks, takes the default.
  const period = (await reader.ask(`请输入期间（默认 ${earliest}）: `)).trim() || earliest
  // This checks the form alone, not whether the listing contains the period.
  if (!isPeriod(period)) throw invalid('期间格式应为 YYYY-MM')
  return period
}

async function listInteractiveLedgers({ run }: Conversation): Promise<LedgerRow[]> {
  const listing = await run({ domain: 'ledger', action: 'list', payload: {} })
  const ledgers = readRows<LedgerRow>(listing, 'UNAUTHORIZED', '读取账套列表失败')
  if (ledgers.length === 0) throw invalid('当前没有可选账套')
  return ledgers
}

/** A listing that was refused ends the line with its own refusal. */
function readRows<Row>({ data, error }: CommandResult, code: CommandErrorCode, message: string): Row[] {
  if (Array.isArray(data)) return data
  // The listing's own code and message come first; the caller's are used where the result carries
  // none.
  throw new CommandError((error?.code as CommandErrorCode) ?? code, error?.message ?? message, error?.details)
}

function readLedgerId(text: string): number {
  // `Number` ignores blanks around the digits, so ` 3 ` gives 3. An empty answer gives 0 and `abc`
  // gives NaN, and neither is a positive integer.
  const ledgerId = Number(text)
  if (!isPositiveInteger(ledgerId)) throw invalid('账套ID 必须是正整数')
  return ledgerId
}

function chooseLedger(ledgers: LedgerRow[], ledgerId: number): LedgerChoice {
  // A typed id has to appear in the listing as well, which also supplies the name that is shown
  // later.
  const ledger = ledgers.find(({ id }) => id === ledgerId)
  if (!ledger) throw invalid('账套不存在或无权访问', { ledgerId })
  return { ledgerId, ledgerName: ledger.name }
}

function formatLedgerChoices(ledgers: LedgerRow[]): string {
  const lines = ledgers.map(
    (row) => `  [${row.id}] ${row.name} (${row.standard_type}, 当前期间 ${row.current_period})`,
  )
  return ['可选账套：', ...lines].join('\n')
}

function formatPeriodChoices(periods: PeriodRow[]): string {
  const lines = periods.map(
    ({ period, is_closed }) => `  ${period} (${is_closed === 1 ? '已结账' : '未结账'})`,
  )
  return ['可选期间：', ...lines].join('\n')
}
