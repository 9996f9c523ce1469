/*
 * Checks the pure rules of recordInputs.ts from tables, without a screen: which steps a record and
 * its inputs open, and which notices closing the window gives. select builds both from a few
 * fields, so a row names just what matters to its case.
 */
import { expect, test } from 'vitest'
import type { ElectronicVoucherListRow } from '../../../shared/contracts/requests/electronicVoucher.ts'
import { createRecordInputs, findOpenSteps, listEditNotices, type RecordInputs } from './recordInputs.ts'

const FILLED = { basis: { text: '已查验', isConfirmed: true }, voucherId: '7' }

function select(fields: Partial<ElectronicVoucherListRow>, typed: Partial<RecordInputs>) {
  // The cast allows a partial record; a field that the rules begin to read needs a default here.
  const record = { id: 1, amount_cents: null, linked_voucher_id: null, ...fields } as ElectronicVoucherListRow
  // What is typed is laid over fresh inputs, so the saved basis and form stay as loaded and the
  // difference counts as unsaved.
  return { record, inputs: { ...createRecordInputs(record, 1), ...typed } }
}

test.each<[Partial<ElectronicVoucherListRow>, Partial<RecordInputs>, string]>([
  [{ status: 'imported' }, { basis: { text: ' ', isConfirmed: true } }, 'check'],
  [{ status: 'rejected' }, { basis: { text: '假票', isConfirmed: false } }, 'check reject'],
  [{ status: 'verified' }, FILLED, 'check pass reject extract'],
  [{ status: 'parsed' }, { voucherId: ' 7' }, 'check extract prefill'],
  [{ status: 'parsed' }, FILLED, 'check pass reject extract prefill link'],
  [{ status: 'parsed', linked_voucher_id: 3 }, FILLED, ''],
  // Its voucher was purged.
  [{ status: 'converted' }, FILLED, 'check pass reject'],
])('a record %j with the inputs %j offers "%s"', (fields, typed, offered) => {
  const { record, inputs } = select(fields, typed)
  const open = Object.entries(findOpenSteps(record, inputs)).filter(([, isOpen]) => isOpen)
  // The expected string follows the key order of the object that findOpenSteps returns.
  expect(open.map(([step]) => step).join(' ')).toBe(offered)
})

/**
 * Differs from an empty record in basis, number and voucher id, one for each notice.
 */
const EDITED = { ...FILLED, form: { number: '1', date: '', amount: '', counterpart: '' } }

test.each([
  [false, ' ', select({ amount_cents: 12345 }, {}), []],
  [false, '/a.pdf', select({}, EDITED), ['接收原件', '人工核验', '摘录复核', '来源关联']],
  [false, '', select({ linked_voucher_id: 3 }, EDITED), []],
  [true, '/a.pdf', select({}, EDITED), ['正在处理']],
])('closing warns of what is unsaved, case %#', (isBusy, path, selected, labels) => {
  const notices = listEditNotices({ isBusy, path, ...selected })
  expect(notices.map(({ label }) => label)).toEqual(labels.map((label) => `电子凭证 · ${label}`))
})
