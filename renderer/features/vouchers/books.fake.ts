/*
 * Plays the main process for the voucher screens with data held in memory. scriptBooks creates the
 * collections, answers requests by channel name from them, and fills the ledger and user stores so
 * that the screens find a current ledger and a signed-in user. Saving and updating change the same
 * arrays and maps that listing reads, and the returned object exposes them, so a test can prepare
 * data or look at the outcome directly. Every call starts with no vouchers, but the two stores it
 * fills are shared by the whole module graph.
 */
import type { RuntimeDefaults } from '../../../shared/contracts/requests/settings.ts'
import type { SubjectRow } from '../../../shared/contracts/requests/subject.ts'
import type {
  SaveVoucherPayload,
  UpdateVoucherPayload,
  VoucherEntryRow,
  VoucherListQuery,
  VoucherSummaryRow,
} from '../../../shared/contracts/requests/voucher.ts'
import { parseAmountToCents } from '../../../shared/money.ts'
import { DELETED, UNAUDITED } from '../../../shared/vouchers/voucherStatus.ts'
import { useLedgerStore } from '../../state/ledgers/ledgerStore.ts'
import { type ScriptedDesktop, scriptDesktop } from '../../state/requests/bridge.fake.ts'
import { useAuthStore } from '../../state/user/authStore.ts'

export interface ScriptedBooks extends ScriptedDesktop {
  subjects: SubjectRow[]
  defaults: RuntimeDefaults
  /**
   * The very array that the answers read. Change it in place: assigning another array to this
   * property does not reach them.
   */
  vouchers: VoucherSummaryRow[]
  /**
   * Keyed by voucher id; an id without an entry is answered with an empty list.
   */
  entries: Map<number, VoucherEntryRow[]>
  /**
   * Periods as year and month, such as '2026-02'. Adding one makes 'period:status' report it as
   * closed from the next request on.
   */
  closedPeriods: Set<string>
  /** Put before the usual answer of a request; what it throws or awaits reaches the screen. */
  before: Record<string, (() => unknown) | undefined>
}

const LEDGER = {
  id: 3,
  name: '示例科技有限公司',
  standard_type: 'enterprise' as const,
  taxpayer_identification_number: '',
  start_period: '2026-01',
  current_period: '2026-03',
  created_at: '2026-01-01 00:00:00',
}

/** A chart in a few words: code, name, and whether cash flows there. */
const SUBJECTS: [code: string, name: string, isCash?: true][] = [
  ['1001', '库存现金', true],
  ['1002', '银行存款', true],
  ['100201', '工商银行', true],
  ['100202', '建设银行', true],
  ['1122', '应收账款'],
  ['2202', '应付账款'],
  ['2221', '应交税费'],
  ['222101', '应交增值税 销项税额'],
  ['222102', '应交增值税 进项税额'],
  ['6001', '主营业务收入'],
  ['6602', '管理费用'],
]

/**
 * Turns a short chart line into a full subject row. Ids follow the position in the chart, starting
 * at 1.
 */
export function toSubject([code, name, isCash]: (typeof SUBJECTS)[number], index: number): SubjectRow {
  // The first digit decides: '1001' is an asset, '2202' a liability, and '6001' finds no match and
  // falls to profit and loss.
  const category = { 1: 'asset', 2: 'liability' }[code[0]!] ?? 'profit_loss'
  // Codes longer than four characters are children of their first four: '100201' gets parent
  // '1001' only if it begins so; here it begins '1002', which becomes its parent, at level 2.
  return {
    id: index + 1,
    ledger_id: LEDGER.id,
    code,
    name,
    parent_code: code.length > 4 ? code.slice(0, 4) : null,
    category: category as SubjectRow['category'],
    balance_direction: 1,
    has_auxiliary: 0,
    is_cash_flow: isCash ? 1 : 0,
    level: code.length > 4 ? 2 : 1,
    is_system: 1,
    created_at: '',
    auxiliary_categories: [],
    auxiliary_custom_items: [],
  }
}

/** Puts a main process behind the screens that keeps one ledger's vouchers in memory, and signs a user in. */
export function scriptBooks(subjects = SUBJECTS.map(toSubject)): ScriptedBooks {
  const vouchers: VoucherSummaryRow[] = []
  const entries = new Map<number, VoucherEntryRow[]>()
  const closedPeriods = new Set<string>()
  const before: ScriptedBooks['before'] = {}
  const defaults: RuntimeDefaults = {
    default_voucher_word: '记',
    new_voucher_date_strategy: 'last_voucher_date',
    voucher_list_default_status: 'all',
  }

  // One more than the highest number in the period. No vouchers gives 1; numbers 1 and 3 give 4,
  // so gaps are not filled. Status is not looked at, so deleted vouchers keep their numbers taken.
  const nextNumber = (period: string) =>
    1 +
    Math.max(0, ...vouchers.filter((voucher) => voucher.period === period).map((row) => row.voucher_number))

  // Replaces all entry rows of a voucher, for saving and updating alike. Row ids derive from the
  // voucher's: voucher 2 gets 200, 201 and so on, which stay distinct up to 100 rows. The order
  // shown to the screen starts at 1.
  function write(id: number, payload: SaveVoucherPayload | UpdateVoucherPayload) {
    const rows = payload.entries.map(
      (entry, index): VoucherEntryRow => ({
        id: id * 100 + index,
        voucher_id: id,
        row_order: index + 1,
        summary: entry.summary,
        subject_code: entry.subjectCode,
        debit_amount: parseAmountToCents(entry.debitAmount, '借方金额'),
        credit_amount: parseAmountToCents(entry.creditAmount, '贷方金额'),
        auxiliary_item_id: null,
        cash_flow_item_id: entry.cashFlowItemId,
        subject_name: subjects.find(({ code }) => code === entry.subjectCode)?.name ?? null,
        cash_flow_code: null,
        cash_flow_name: null,
      }),
    )
    // Stored only after every amount is parsed, so an amount that makes parsing throw leaves the
    // former rows in place.
    entries.set(id, rows)
    return rows
  }

  function save(payload: SaveVoucherPayload) {
    // Unique as long as nothing is taken out of the array; a deleted voucher is marked by its
    // status and stays in it.
    const id = vouchers.length + 1
    const rows = write(id, payload)
    // '2026-03-15' gives '2026-03', the form that the period filter and closedPeriods compare
    // with.
    const period = payload.voucherDate.slice(0, 7)
    // Summed in cents from the debit side and used for both totals, so the payload is taken to be
    // balanced.
    const total = rows.reduce((sum, row) => sum + row.debit_amount, 0)
    // Needs at least one entry, since the first row supplies the summary. The number is worked out
    // before the voucher joins the array, so it does not count itself.
    const voucher: VoucherSummaryRow = {
      id,
      ledger_id: payload.ledgerId,
      period,
      voucher_date: payload.voucherDate,
      voucher_number: nextNumber(period),
      voucher_word: payload.voucherWord ?? '记',
      status: UNAUDITED,
      first_summary: rows[0]!.summary,
      creator_id: 1,
      auditor_id: null,
      bookkeeper_id: null,
      creator_name: '王会计',
      auditor_name: null,
      bookkeeper_name: null,
      total_debit: total,
      total_credit: total,
    }
    vouchers.push(voucher)
    return { success: true, voucherId: id, voucherNumber: voucher.voucher_number, status: UNAUDITED }
  }

  // Keeps the voucher's id and number. An unknown id throws at voucher.id, before any rows are
  // written.
  function update(payload: UpdateVoucherPayload) {
    const voucher = vouchers.find(({ id }) => id === payload.voucherId)!
    write(voucher.id, payload)
    voucher.voucher_date = payload.voucherDate
    voucher.period = payload.voucherDate.slice(0, 7)
    return { success: true, voucherId: voucher.id, voucherNumber: voucher.voucher_number, status: UNAUDITED }
  }

  // A missing filter lets everything through, and given filters must all match. Deleted vouchers
  // are left out even when asked for by id.
  const list = ({ period, voucherId }: VoucherListQuery) =>
    vouchers.filter(
      (voucher) =>
        voucher.status !== DELETED &&
        (!period || voucher.period === period) &&
        (!voucherId || voucher.id === voucherId),
    )

  // Keyed by channel name. In 'subject:search' only codes without children are offered: with the
  // usual chart, '1002' finds 100201 and 100202 but not 1002 itself.
  const answers: Record<string, (...args: never[]) => unknown> = {
    'settings:runtimeDefaults': () => defaults,
    'settings:preferences': () => ({}),
    'settings:setPreferences': () => ({ success: true }),
    'subject:list': () => subjects,
    'subject:search': (_: number, keyword: string) =>
      subjects.filter(
        ({ code }) => code.startsWith(keyword) && !subjects.some(({ parent_code }) => parent_code === code),
      ),
    'cashFlow:items': () => [
      {
        id: 11,
        code: '01',
        name: '销售商品、提供劳务收到的现金',
        category: 'operating',
        direction: 'inflow',
      },
      {
        id: 12,
        code: '04',
        name: '购买商品、接受劳务支付的现金',
        category: 'operating',
        direction: 'outflow',
      },
    ],
    'period:status': (_: number, period: string) => ({
      period,
      is_closed: closedPeriods.has(period) ? 1 : 0,
      closed_at: null,
      pending_audit_vouchers: [],
      pending_bookkeep_vouchers: [],
    }),
    'voucher:nextNumber': (_: number, period: string) => nextNumber(period),
    'voucher:list': list,
    'voucher:entries': (id: number) => entries.get(id) ?? [],
    'voucher:save': save,
    'voucher:update': update,
  }
  const desktop = scriptDesktop(
    Object.fromEntries(
      Object.entries(answers).map(([name, answer]) => [
        name,
        async (...args: never[]) => {
          // Looked up at each request, so a hook may be set or removed after the screens are
          // running. It is awaited first: a pending promise holds the answer back, and a throw
          // keeps the answer from running, so a failed save stores nothing.
          await before[name]?.()
          return answer(...args)
        },
      ]),
    ),
  )
  useLedgerStore.getState().setLedgers([LEDGER])
  useLedgerStore.getState().setCurrentLedger(LEDGER)
  // The user has the same id and name that save records as the voucher's creator.
  useAuthStore.getState().login({
    id: 1,
    username: 'wang',
    realName: '王会计',
    isAdmin: true,
    isEnabled: true,
    ledgerIds: [],
    permissions: {} as never,
  })
  // Adds the collections to the desktop object itself by reference, so both sides go on sharing
  // them.
  return Object.assign(desktop, { subjects, defaults, vouchers, entries, closedPeriods, before })
}
