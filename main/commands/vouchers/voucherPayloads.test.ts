/*
 * Pins down how raw voucher payloads become typed values and which error each bad field gives. The
 * saving tests need a context because cash-flow codes are looked up in the database, where
 * beforeEach puts two ledgers with one item each. Refusals are built by changing one valid
 * voucher, so each case shows just the fields that matter to it. Several cases carry two faults at
 * once to fix which is reported first.
 */
import { beforeEach, expect, test } from 'vitest'
import { createTestContext } from '../../../test/support/commandContext.ts'
import { openTestDatabase } from '../../../test/support/testDatabase.ts'
import type { CommandContext } from '../framework/types.ts'
import {
  normalizeExportVoucherEditPayload,
  normalizeSaveVoucherPayload,
  normalizeUpdateVoucherPayload,
  normalizeVoucherBatchPayload,
  normalizeVoucherIdPayload,
  normalizeVoucherIdsPayload,
  normalizeVoucherListPayload,
  normalizeVoucherPeriodPayload,
} from './voucherPayloads.ts'

let context: CommandContext

beforeEach(() => {
  const db = openTestDatabase()
  // CF01 belongs to ledger 1 and CF02 to ledger 2, so a code can exist and still be wrong for the
  // voucher's ledger.
  db.exec(`INSERT INTO ledgers (id, name, start_period, current_period) VALUES
      (1, '甲公司', '2025-03', '2025-03'), (2, '乙公司', '2025-03', '2025-03');
    INSERT INTO cash_flow_items (id, ledger_id, code, name, category) VALUES
      (7, 1, 'CF01', '销售收现', 'operating'), (8, 2, 'CF02', '其他', 'operating')`)
  context = createTestContext({ db })
})

const ROW = { subjectCode: '1001', debit: 1 }
const VOUCHER = { ledgerId: 1, voucherDate: '2025-03-05', entries: [ROW] }

test('a voucher typed by hand becomes a typed record', () => {
  // Mixes the accepted spellings: date, word, subject, subject_code, debit and cashflowItemCode
  // stand in for the main names, numbers come as text and text comes with blanks around it.
  const payload = {
    ledgerId: '1',
    date: ' 2025-03-05 ',
    period: '',
    word: ' 转 ',
    isCarryForward: 'TRUE',
    sourceRecordId: '',
    sourceFingerprint: '  ',
    description: ' 收货款 ',
    entries: [
      { summary: ' 现金 ', subject: 1001, debit: 12.5, cashFlowItemId: '', cashflowItemCode: ' CF01 ' },
      { subject_code: ' 6001 ', creditAmount: ' 12.50 ', cashflowItemId: '9', cashFlowItemCode: 'none' },
      { subjectCode: 'A1', debitAmount: '', debit: 5, creditAmount: null },
    ],
  }
  // Row 1 has an empty cash-flow id, so its code CF01 is looked up and gives 7. In row 2 the id 9
  // wins and the code 'none' is not refused. In row 3 the empty debitAmount counts as 0 and hides
  // the 5 under debit. Rows without a summary take the voucher's description.
  expect(normalizeSaveVoucherPayload(context, payload)).toEqual({
    ledgerId: 1,
    voucherDate: '2025-03-05',
    voucherWord: '转',
    isCarryForward: true,
    entries: [
      { summary: '现金', subjectCode: '1001', debitAmount: '12.5', creditAmount: '0', cashFlowItemId: 7 },
      { summary: '收货款', subjectCode: '6001', debitAmount: '0', creditAmount: '12.50', cashFlowItemId: 9 },
      { summary: '收货款', subjectCode: 'A1', debitAmount: '0', creditAmount: '0', cashFlowItemId: null },
    ],
  })
  // A word that is no text is dropped, not refused. toEqual ignores undefined fields, so this
  // cannot tell a missing voucherWord from one set to undefined.
  expect(normalizeSaveVoucherPayload(context, { ...VOUCHER, voucherWord: 5 })).toEqual({
    ledgerId: 1,
    voucherDate: '2025-03-05',
    isCarryForward: false,
    entries: [
      { summary: '', subjectCode: '1001', debitAmount: '1', creditAmount: '0', cashFlowItemId: null },
    ],
  })
})

/**
 * Used for the word, the description and a summary, which all refuse text that looks garbled.
 */
const GARBLED = '锟斤拷锟斤拷'
const DATE_FORMAT = '凭证日期格式不正确，必须为 YYYY-MM-DD'
const DATE_MISSING = '缺少凭证日期字段 voucherDate（兼容别名 date）'

// Null as changes sends null as the whole payload. Null as details expects an error without
// details, and {} expects none in particular. Where two faults meet, the message shows the order:
// entries that are no list come before a garbled description, and that comes before a bad row.
// Messages count rows from 1, while the path entries[1].summary counts from 0.
test.each<[refused: string, changes: object | null, message: string | RegExp, details: object | null]>([
  ['no record', null, '凭证 payload 格式不正确', null],
  ['ledger 0', { ledgerId: 0 }, '缺少账套 ledgerId', { field: 'ledgerId' }],
  ['no date', { voucherDate: null }, DATE_MISSING, { field: 'voucherDate', aliases: ['date'] }],
  ['an empty date beside its alias', { voucherDate: '', date: '2025-03-05' }, DATE_MISSING, {}],
  ['a short date', { voucherDate: '2025-3-5' }, DATE_FORMAT, { field: 'voucherDate', received: '2025-3-5' }],
  ['30 February', { voucherDate: '2025-02-30' }, DATE_FORMAT, {}],
  ['29 February of an ordinary year', { voucherDate: '2025-02-29' }, DATE_FORMAT, {}],
  ['day 0', { voucherDate: '2025-03-00' }, DATE_FORMAT, {}],
  ['month 13', { voucherDate: '2025-13-01' }, DATE_FORMAT, {}],
  ['a date with more behind it', { voucherDate: '2025-03-05T0' }, DATE_FORMAT, {}],
  [
    'the period of another month',
    { period: ' 2025-04 ' },
    'payload.period 与凭证日期不一致',
    { period: '2025-04', voucherDate: '2025-03-05' },
  ],
  ['a garbled word', { word: GARBLED }, /^凭证字号疑似包含中文乱码/, { field: 'voucherWord' }],
  ['a flag that is none', { isCarryForward: 1 }, 'isCarryForward 必须为布尔值', { field: 'isCarryForward' }],
  ['a bad source', { sourceRecordId: -1 }, 'sourceRecordId 必须为正整数', { field: 'sourceRecordId' }],
  ['a fingerprint that is no text', { sourceFingerprint: 5 }, 'sourceFingerprint 必须为字符串', {}],
  ['entries that are no list', { entries: {}, description: GARBLED }, 'entries 必须为数组', {}],
  ['a garbled description', { description: GARBLED, entries: [1] }, /^凭证描述疑似/, {}],
  ['a row that is no record', { entries: [ROW, []] }, '第2行分录格式不正确', { row: 2 }],
  [
    'a garbled summary',
    { entries: [ROW, { ...ROW, summary: GARBLED }] },
    /^第2行摘要疑似/,
    { field: 'entries[1].summary' },
  ],
  [
    'an empty row without a subject',
    { entries: [ROW, { subjectCode: ' ' }] },
    '第2行缺少会计科目 subjectCode',
    { row: 2, field: 'subjectCode' },
  ],
  [
    'a debit that is no amount',
    { entries: [{ ...ROW, debitAmount: true }] },
    '第1行借方金额格式不正确',
    { row: 1, field: 'debitAmount', received: true },
  ],
  ['a credit that is no amount', { entries: [{ ...ROW, credit: [] }] }, '第1行贷方金额格式不正确', {}],
  [
    'a bad cash-flow id',
    { entries: [{ ...ROW, cashFlowItemId: 1.5 }] },
    '第1行现金流量项目编号无效',
    { row: 1, field: 'cashFlowItemId', received: 1.5 },
  ],
  [
    'the cash-flow code of another ledger',
    { entries: [{ ...ROW, cashFlowItemCode: 'CF02' }] },
    '第1行现金流量项目编码无效：CF02',
    { row: 1, field: 'cashFlowItemCode', code: 'CF02' },
  ],
])('%s is refused', (_refused, changes, message, details) => {
  const save = () => normalizeSaveVoucherPayload(context, changes && { ...VOUCHER, ...changes })
  // Details are matched in part, so further fields in them do not break a case.
  expect(save).toThrow(
    expect.objectContaining({
      code: 'VALIDATION_ERROR',
      exitCode: 2,
      message: typeof message === 'string' ? message : expect.stringMatching(message),
      details: details && expect.objectContaining(details),
    }),
  )
})

test('an update asks for the voucher after the ledger and before the date', () => {
  // The garbled word would be refused on saving. It passes here because an update does not read
  // the word at all.
  const changes = { ...VOUCHER, voucherId: '3', voucherWord: GARBLED }
  expect(normalizeUpdateVoucherPayload(context, changes)).toMatchObject({ ledgerId: 1, voucherId: 3 })
  // Voucher id and date are both missing; the message names the voucher, so that is read first.
  const update = () => normalizeUpdateVoucherPayload(context, { ledgerId: 1 })
  expect(update).toThrow('缺少凭证 voucherId')
})

// Error stands for "must be refused". '02' fails though it would be 2 as a number, and [1] fails
// though it would turn into the text '1'.
test.each<[status: unknown, expected: unknown]>([
  [undefined, undefined],
  ['', undefined],
  [0, 0],
  [' 2 ', 2],
  ['ALL', 'all'],
  ...[4, 1.5, '02', -1, 'yes', true, [1]].map((status): [unknown, unknown] => [status, Error]),
])('a list with the status %j', (status, expected) => {
  const normalize = () => normalizeVoucherListPayload({ ledgerId: 1, status, keyword: ' 货款 ', period: ' ' })
  if (expected === Error) {
    // received has to be the value as it was sent, before trimming or lower-casing.
    const details = { field: 'status', received: status, allowed: [0, 1, 2, 3, 'all'] }
    expect(normalize).toThrow(expect.objectContaining({ details }))
  } else {
    expect(normalize()).toEqual({ ledgerId: 1, keyword: '货款', status: expected })
  }
})

test('the other payloads name what is missing', () => {
  // Duplicates and order survive. The swap command relies on this to notice that the same voucher
  // was sent twice.
  expect(normalizeVoucherIdsPayload({ voucherIds: [3, '4', 3] })).toEqual({ voucherIds: [3, 4, 3] })
  expect(() => normalizeVoucherIdsPayload({ voucherIds: [3, 0] })).toThrow(
    expect.objectContaining({ details: { field: 'voucherIds', index: 1, received: 0 } }),
  )
  // A reason that is no text is left out without an error, just like the voucher word above.
  const batch = { action: ' audit ', voucherIds: [1], reason: 5, approvalTag: ' A1 ' }
  expect(normalizeVoucherBatchPayload(batch)).toEqual({ action: 'audit', voucherIds: [1], approvalTag: 'A1' })
  // The ids are missing too, so this also shows that the action is read before them.
  expect(() => normalizeVoucherBatchPayload({ action: ' ' })).toThrow('缺少批量操作 action')
  expect(() => normalizeVoucherBatchPayload([])).toThrow('凭证批量操作 payload 格式不正确')
  expect(() => normalizeVoucherIdPayload({})).toThrow('缺少凭证 voucherId')
  expect(() => normalizeVoucherPeriodPayload({ ledgerId: 1, period: ' ' })).toThrow('缺少会计期间 period')
  expect(() => normalizeVoucherListPayload(null)).toThrow('凭证列表 payload 格式不正确')
  expect(() => normalizeExportVoucherEditPayload(1)).toThrow('导出凭证编辑载荷 payload 格式不正确')
  // A blank path counts as none, and the export then returns the payload without writing a file.
  expect(normalizeExportVoucherEditPayload({ voucherId: 1, filePath: ' ' })).toEqual({ voucherId: 1 })
})
