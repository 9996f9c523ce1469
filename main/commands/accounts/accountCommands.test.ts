/*
 * Runs the subject and auxiliary item commands against a test database and checks their answers,
 * the stored rows and the operation log. Before each test db, admin and ledgerId are set anew, and
 * the helpers read them at the time of the call, so a test can move to another ledger by assigning
 * ledgerId. Successful calls go through runCommand, which yields the command's data; expected
 * failures go through refuse, which also proves that the watched tables did not change.
 */
import type { DatabaseSync } from 'node:sqlite'
import { beforeEach, expect, test } from 'vitest'
import { createTestLedger, runCommand } from '../../../test/support/books.ts'
import { createTestContext } from '../../../test/support/commandContext.ts'
import { openTestDatabase } from '../../../test/support/testDatabase.ts'
import type { Command, CommandContext } from '../framework/types.ts'
import * as commands from './accountCommands.ts'

/**
 * The tables that hold subjects, items and the links between them. A refused command must leave
 * them as they were; refuse adds the log and the carry-forward rules to the list.
 */
const TABLES = [
  'subjects',
  'subject_auxiliary_categories',
  'subject_auxiliary_custom_items',
  'auxiliary_items',
]
/**
 * Expected both for a missing actor and for an actor who has no access to the ledger, so the two
 * cases read alike to the caller.
 */
const DENIED = 'UNAUTHORIZED 登录态已失效或无权访问，请重新登录'
const NOT_A_LIST = 'VALIDATION_ERROR auxiliaryCategories 必须为字符串数组'

let db: DatabaseSync
let admin: CommandContext
let ledgerId: number

beforeEach(async () => {
  // The order matters: the admin context is built on this database, and the ledger is created by
  // that admin.
  db = openTestDatabase()
  admin = createTestContext({ db, username: 'boss', isAdmin: true })
  ledgerId = await createTestLedger(admin)
})

/**
 * The extra fields are spread last, so they can also replace the generated name, as the search
 * test does.
 */
async function addSubject(parentCode: string, code: string, more: object = {}): Promise<number> {
  const payload = { ledgerId, parentCode, code, name: `科目${code}`, ...more }
  return (await runCommand(admin, commands.createSubjectCommand, payload)).subjectId
}

async function addItem(category: string, code: string): Promise<number> {
  const payload = { ledgerId, category, code, name: `辅助${code}` }
  return (await runCommand(admin, commands.createAuxiliaryItemCommand, payload)).auxiliaryItemId
}

/**
 * The default is evaluated on each call and so follows a reassigned ledgerId. For an unknown code
 * the result is undefined in spite of the assertion, and the calling test fails when it uses it.
 */
async function findSubject(code: string, inLedger = ledgerId) {
  const subjects = await runCommand(admin, commands.listSubjectsCommand, { ledgerId: inLedger })
  return subjects.find((subject) => subject.code === code)!
}

/** Where the subjects below this code are carried, in the order of their rules. */
function listCarryForward(code: string): string[] {
  // The prefix match includes the code itself: '6602' yields the rule of 6602 as well as that of
  // 660201. Ordering by id shows the rules in the order in which they were inserted.
  return db
    .prepare(
      `SELECT from_subject_code || ' ' || to_subject_code AS rule FROM pl_carry_forward_rules
       WHERE ledger_id = ? AND from_subject_code LIKE ? || '%' ORDER BY id`,
    )
    .all(ledgerId, code)
    .map(({ rule }) => rule as string)
}

/** Why a command did nothing. */
async function refuse(command: Command, payload: unknown, context = admin): Promise<string> {
  // Reads whole tables without a ledger filter, so a change that strays into another ledger is
  // noticed as well.
  const dump = () =>
    [...TABLES, 'operation_logs', 'pl_carry_forward_rules'].map((table) =>
      db.prepare(`SELECT * FROM ${table}`).all(),
    )
  const before = dump()
  // The command is called directly because its failure is wanted: it comes back in the result as
  // an error and is not thrown.
  const { error } = await command(context, payload)
  expect(dump()).toEqual(before)
  // If the command succeeds without changing a row, this gives 'undefined undefined', which
  // matches none of the expected refusals.
  return `${error?.code} ${error?.message}`
}

/**
 * Returns the newest entry as a plain list in a fixed order. The target id is compared as a
 * string, and an entry logged without details holds '{}'.
 */
function lastLog() {
  const row = db.prepare('SELECT * FROM operation_logs ORDER BY id DESC LIMIT 1').get()!
  return [
    row.ledger_id,
    row.username,
    row.module,
    row.action,
    row.target_type,
    row.target_id,
    row.details_json,
  ]
}

test('a new subject takes after its parent', async () => {
  // The payload below is loose on purpose: numbers and strings are swapped, the name has spaces
  // around it, one category is blank and the same item id appears twice.
  const customItem = await addItem('custom', '7')
  const { subjectId } = await runCommand(admin, commands.createSubjectCommand, {
    ledgerId: String(ledgerId),
    parentCode: 6602,
    code: 660201,
    name: ' 办公费 ',
    auxiliaryCategories: ['customer', ' custom ', ''],
    customAuxiliaryItemIds: [customItem, String(customItem)],
  })
  // The log holds the normalised values: the number 660201 was sent, and the string "660201" is
  // recorded.
  expect(lastLog()).toEqual([
    ledgerId,
    'boss',
    'subject',
    'create',
    'subject',
    String(subjectId),
    '{"code":"660201","parentCode":"6602"}',
  ])
  // The categories come back as custom, customer although they were sent the other way round,
  // without the blank one. The item named twice is linked once.
  expect(await findSubject('660201')).toEqual({
    id: subjectId,
    ledger_id: ledgerId,
    code: '660201',
    name: '办公费',
    parent_code: '6602',
    category: 'profit_loss',
    balance_direction: 1,
    has_auxiliary: 1,
    is_cash_flow: 0,
    level: 2,
    is_system: 0,
    created_at: expect.any(String),
    auxiliary_categories: ['custom', 'customer'],
    auxiliary_custom_items: [expect.objectContaining({ id: customItem, category: 'custom', code: '7' })],
  })
  // The parent keeps its own rule, and the new subject gets one with the same target, 4103.
  expect(listCarryForward('6602')).toEqual(['6602 4103', '660201 4103'])
})

test('a new subject is closed at period end like its parent, or like all others below it', async () => {
  ledgerId = await createTestLedger(admin, { standard: 'npo' })
  await addSubject('410101', '41010101')
  await addSubject('4101', '410103')
  await addSubject('1002', '100201')
  // 41010101 copies the target of its parent 410101. 410103 gets no rule: its parent 4101 has
  // none, and the rules below 4101 disagree, 3101 against 3102.
  expect(listCarryForward('4101')).toEqual(['410101 3101', '410102 3102', '41010101 3101'])
  expect(listCarryForward('1002')).toEqual([])

  // With this rule gone, the remaining ones below 4101 all lead to 3101, so the next new subject,
  // 410104, is given that target.
  db.exec("DELETE FROM pl_carry_forward_rules WHERE from_subject_code = '410102'")
  await addSubject('4101', '410104')
  expect(listCarryForward('410104')).toEqual(['410104 3101'])
})

test('below a cash subject there are cash subjects only', async () => {
  const flags = async (...codes: string[]) =>
    Promise.all(codes.map(async (code) => (await findSubject(code)).is_cash_flow))
  const update = (subjectId: number, isCashFlow: unknown) =>
    runCommand(admin, commands.updateSubjectCommand, { subjectId, isCashFlow })

  // The parent 1002 decides: neither creating the subject with false nor updating it to false
  // takes the flag away.
  const bank = await addSubject('1002', '100201', { isCashFlow: false })
  await update(bank, false)
  expect(await flags('100201')).toEqual([1])

  // The underscore tests the search for descendants. Read as a LIKE wildcard, '1122_' would also
  // cover 1122x01, which is not below it and must keep 0.
  const parent = await addSubject('1122', '1122_')
  await addSubject('1122_', '1122_01')
  await addSubject('1122', '1122x01')
  await update(parent, 'true')
  expect(await flags('1122_', '1122_01', '1122x01')).toEqual([1, 1, 0])
  // Null counts as false. Switching the flag on went down to 1122_01, but switching it off changes
  // the parent alone, hence 0 and 1.
  await update(parent, null)
  expect(await flags('1122_', '1122_01')).toEqual([0, 1])
})

test('an update keeps what is not given', async () => {
  const item = await addItem('custom', '7')
  const setup = { auxiliaryCategories: ['custom', 'project'], customAuxiliaryItemIds: [item] }
  const subjectId = await addSubject('1122', '112201', { ...setup, isCashFlow: true })
  const before = await findSubject('112201')
  const update = (changes: object) =>
    runCommand(admin, commands.updateSubjectCommand, { subjectId, ...changes })

  // A blank name counts as not given, and item ids without auxiliaryCategories have no effect, so
  // the stored subject stays equal to the earlier one.
  expect(await update({ name: ' ', customAuxiliaryItemIds: [] })).toEqual({ subjectId })
  expect(await findSubject('112201')).toEqual(before)
  // An update that changes nothing is logged all the same.
  expect(lastLog()).toEqual([ledgerId, 'boss', 'subject', 'update', 'subject', String(subjectId), '{}'])

  // The item id is sent again, but 'custom' is no longer among the categories, so the link to the
  // item is dropped.
  await update({ name: '甲', auxiliaryCategories: ['project'], customAuxiliaryItemIds: [item] })
  expect(await findSubject('112201')).toEqual({
    ...before,
    name: '甲',
    auxiliary_categories: ['project'],
    auxiliary_custom_items: [],
  })
  // An empty list is a value and clears the categories; leaving the field out would keep them.
  await update({ auxiliaryCategories: [] })
  expect(await findSubject('112201')).toMatchObject({ has_auxiliary: 0, auxiliary_categories: [] })

  const system = await findSubject('1122')
  // The refused request also sets the cash flow flag, and refuse proves that this part is not
  // stored either. Sent with the current name, the same flag is accepted.
  const rename = { subjectId: system.id, name: '应收', isCashFlow: true }
  expect(await refuse(commands.updateSubjectCommand, rename)).toBe('INTERNAL_ERROR 系统科目不允许修改名称')
  await runCommand(admin, commands.updateSubjectCommand, { ...rename, name: system.name })
  expect(await findSubject('1122')).toEqual({ ...system, is_cash_flow: 1 })
})

// Each case changes one or two fields of a payload that is otherwise valid. A VALIDATION_ERROR
// comes from reading the payload, an INTERNAL_ERROR from the work behind it: parentCode undefined
// fails the first, while null passes it and fails the second.
test.each<[change: object | null, refusal: string]>([
  [null, 'VALIDATION_ERROR 创建科目 payload 格式不正确'],
  [{ ledgerId: 0 }, 'VALIDATION_ERROR 缺少账套 ledgerId'],
  [{ ledgerId: 99 }, 'INTERNAL_ERROR 账套不存在'],
  [{ parentCode: undefined }, 'VALIDATION_ERROR parentCode 必须为字符串'],
  [{ parentCode: null }, 'INTERNAL_ERROR 新建科目必须选择上级科目'],
  [{ parentCode: '1009' }, 'INTERNAL_ERROR 上级科目不存在'],
  [{ code: ' ' }, 'VALIDATION_ERROR code 必须为字符串'],
  [{ code: '1002' }, 'INTERNAL_ERROR 明细科目编码必须以上级科目编码开头'],
  [{ code: '200201' }, 'INTERNAL_ERROR 明细科目编码必须以上级科目编码开头'],
  [{ code: '100200' }, 'INTERNAL_ERROR UNIQUE constraint failed: subjects.ledger_id, subjects.code'],
  [{ name: ' ' }, 'VALIDATION_ERROR 科目名称不能为空'],
  [{ auxiliaryCategories: 'customer' }, NOT_A_LIST],
  [{ auxiliaryCategories: ['Customer'] }, 'INTERNAL_ERROR 辅助项类别不合法'],
  [{ auxiliaryCategories: ['customer', 'customer'] }, 'INTERNAL_ERROR 辅助项类别不合法'],
  [{ auxiliaryCategories: ['custom'] }, 'INTERNAL_ERROR 自定义辅助项至少选择一个明细'],
  [{ auxiliaryCategories: ['custom'], customAuxiliaryItemIds: [1] }, 'INTERNAL_ERROR 自定义辅助项明细不合法'],
  [{ customAuxiliaryItemIds: [0] }, 'VALIDATION_ERROR customAuxiliaryItemIds 必须为正整数数组'],
  [{ isCashFlow: 1 }, 'VALIDATION_ERROR isCashFlow 必须为布尔值'],
])('no subject is made from %j', async (change, refusal) => {
  await addItem('customer', '1')
  // Occupies 100200, so the case with that code gets past the prefix rule and fails on the unique
  // constraint.
  await addSubject('1002', '100200')
  // For null the && hands null itself to the command; for an object the change is laid over the
  // valid fields.
  const payload = change && { ledgerId, parentCode: '1002', code: '100201', name: '工行', ...change }
  expect(await refuse(commands.createSubjectCommand, payload)).toBe(refusal)
})

test('a subject goes only when nothing in its ledger names it', async () => {
  const subjectId = await addSubject('6602', '660201')
  const remove = () => refuse(commands.deleteSubjectCommand, { subjectId })
  const others = await createTestLedger(admin)
  // Builds the same five uses for either ledger. In the subject's own ledger each must block the
  // delete; in another one, where the same code means a different subject, none may.
  const uses = (owner: number) => [
    [
      'subjects',
      `INSERT INTO subjects (ledger_id, code, name, parent_code, category) VALUES (${owner}, '6602019', '甲', '660201', 'cost')`,
      '该科目存在下级科目，无法删除',
    ],
    [
      'initial_balances',
      `INSERT INTO initial_balances (ledger_id, period, subject_code, credit_amount) VALUES (${owner}, '2026-01', '660201', 1)`,
      '该科目已有期初余额，无法删除',
    ],
    [
      'cash_flow_mappings',
      `INSERT INTO cash_flow_mappings (ledger_id, subject_code, counterpart_subject_code, entry_direction, cash_flow_item_id)
       VALUES (${owner}, '1002', '660201', 'inflow', 1)`,
      '该科目已被现金流量匹配规则使用，无法删除',
    ],
    [
      'pl_carry_forward_rules',
      `INSERT INTO pl_carry_forward_rules (ledger_id, from_subject_code, to_subject_code) VALUES (${owner}, '6001', '660201')`,
      '该科目是损益结转的目标科目，无法删除',
    ],
    [
      'vouchers',
      `INSERT INTO vouchers (ledger_id, period, voucher_date, voucher_number, status) VALUES (${owner}, '2026-01', '2026-01-01', 1, 3);
       INSERT INTO voucher_entries (voucher_id, subject_code) VALUES (last_insert_rowid(), '660201')`,
      '该科目已被凭证使用（含已删除的凭证），无法删除',
    ],
  ]
  for (const [table, use, refusal] of uses(ledgerId)) {
    // Remembers the highest id before the insert, so the cleanup removes the added rows alone and
    // keeps those the ledger came with. Each use is thereby tested on its own.
    const { lastId } = db.prepare(`SELECT COALESCE(MAX(id), 0) AS lastId FROM ${table}`).get()!
    db.exec(use!)
    expect(await remove()).toBe(`CONFLICT ${refusal}`)
    db.exec(`DELETE FROM ${table} WHERE id > ${lastId}`)
  }
  // Now all five uses exist at once, but in the other ledger, and the delete below must still
  // succeed.
  for (const [, use] of uses(others)) db.exec(use!)
  // The opening sheet does not show a zero.
  db.exec(
    `INSERT INTO initial_balances (ledger_id, period, subject_code) VALUES (${ledgerId}, '2027-01', '660201')`,
  )

  await runCommand(admin, commands.deleteSubjectCommand, { subjectId })
  // The zero opening balance did not block the delete and went with the subject; what remains is
  // the other ledger's row.
  expect(db.prepare('SELECT ledger_id FROM initial_balances').all()).toEqual([{ ledger_id: others }])
  expect(lastLog()).toEqual([ledgerId, 'boss', 'subject', 'delete', 'subject', String(subjectId), '{}'])
  // The rule of 660201 is gone too, while that of its parent is untouched.
  expect(listCarryForward('6602')).toEqual(['6602 4103'])
  expect(await remove()).toBe('INTERNAL_ERROR 科目不存在')
  const { id } = await findSubject('6602')
  expect(await refuse(commands.deleteSubjectCommand, { subjectId: id })).toBe(
    'INTERNAL_ERROR 系统科目不可删除',
  )
})

test('a subject that has lost its last sub-account is closed like that one was', async () => {
  const ids = [await addSubject('6602', '660201'), await addSubject('6602', '660202')]
  // Rules that users save name the leaves alone.
  db.exec(`DELETE FROM pl_carry_forward_rules WHERE from_subject_code = '6602';
    UPDATE pl_carry_forward_rules SET to_subject_code = '410301' WHERE from_subject_code = '660202'`)
  // After the first delete 660202 still has its rule, so 6602 gets none. After the second, 6602
  // takes over 410301, the target of the sub-account deleted last, and not the 4103 it started
  // with.
  const rules: string[][] = []
  // The deletes must run one after the other, because the result depends on which sub-account goes
  // last.
  for (const subjectId of ids) {
    await runCommand(admin, commands.deleteSubjectCommand, { subjectId })
    rules.push(listCarryForward('6602'))
  }
  expect(rules).toEqual([['660202 410301'], ['6602 410301']])
})

test('the search finds subjects that take postings', async () => {
  await addSubject('1002', '100201', { name: '工行2002' })
  await addSubject('1002', '100202', { name: '2002专户' })
  const search = async (keyword: unknown) => {
    const found = await runCommand(admin, commands.searchSubjectsCommand, { ledgerId, keyword })
    return found.map(({ code }) => code)
  }
  // The keyword may be a number. 1002 itself is missing from the answer because it now has
  // sub-accounts.
  expect(await search(1002)).toEqual(['100201', '100202'])
  // 2002 is found by its code and 100202 by the start of its name. 100201, whose name merely ends
  // in 2002, is left out.
  expect(await search('2002')).toEqual(['100202', '2002'])
  expect(await search(' 银行 ')).toEqual(['1003', '2004'])
  // The underscore acts as a wildcard for one character, so four codes that differ in their third
  // digit match.
  expect(await search('10_1')).toEqual(['1001', '1011', '1021', '1031'])
  expect(await search('%')).toHaveLength(20)
  expect(await search('无此科目')).toEqual([])
})

test('auxiliary items are kept by category and code', async () => {
  const first = await addItem('supplier', '9')
  await addItem('supplier', '10')
  await addItem('customer', '9')
  const custom = await addItem('custom', '9')
  const list = async (category?: string) => {
    const items = await runCommand(admin, commands.listAuxiliaryItemsCommand, { ledgerId, category })
    return items.map((item) => `${item.category} ${item.code} ${item.name}`)
  }
  // A blank category lists all of them. Codes are ordered as text, which puts '10' before '9'.
  expect(await list(' ')).toEqual([
    'custom 9 辅助9',
    'customer 9 辅助9',
    'supplier 10 辅助10',
    'supplier 9 辅助9',
  ])

  // An empty code keeps the stored one, here '9'. A code of one space is refused instead, as a
  // case further down shows.
  const update = { id: first, code: '', name: ' 甲 ' }
  await runCommand(admin, commands.updateAuxiliaryItemCommand, update)
  expect(await list('supplier')).toEqual(['supplier 10 辅助10', 'supplier 9 甲'])
  expect(lastLog().slice(2)).toEqual(['auxiliary', 'update', 'auxiliary_item', String(first), '{}'])

  const taken =
    'UNIQUE constraint failed: auxiliary_items.ledger_id, auxiliary_items.category, auxiliary_items.code'
  // Code 9 is sent as a number and still collides with the stored '9'. The clash is within the
  // category: customer 9 and custom 9 exist beside supplier 9.
  const again = { ledgerId, category: 'supplier', code: 9, name: '乙' }
  for (const [command, payload, refusal] of [
    [commands.createAuxiliaryItemCommand, again, `INTERNAL_ERROR ${taken}`],
    [
      commands.createAuxiliaryItemCommand,
      { ...again, category: 'Customer' },
      'INTERNAL_ERROR 辅助项类别不合法',
    ],
    [
      commands.createAuxiliaryItemCommand,
      { ...again, category: '' },
      'VALIDATION_ERROR 辅助核算类别不能为空',
    ],
    [commands.updateAuxiliaryItemCommand, { id: first, code: 10 }, `INTERNAL_ERROR ${taken}`],
    [commands.updateAuxiliaryItemCommand, { id: first, code: ' ' }, 'VALIDATION_ERROR code 必须为字符串'],
    [commands.updateAuxiliaryItemCommand, { id: 99 }, 'INTERNAL_ERROR 辅助账不存在'],
    [commands.updateAuxiliaryItemCommand, {}, 'VALIDATION_ERROR 缺少辅助核算 id'],
    [commands.deleteAuxiliaryItemCommand, {}, 'VALIDATION_ERROR 缺少 id'],
  ] as const) {
    expect(await refuse(command, payload)).toBe(refusal)
  }

  // The custom item is held in two ways, by this subject's setup and by the voucher entry below,
  // and the test releases one hold at a time.
  const setup = { auxiliaryCategories: ['custom'], customAuxiliaryItemIds: [custom] }
  const subjectId = await addSubject('1122', '112201', setup)
  const remove = () => refuse(commands.deleteAuxiliaryItemCommand, { id: custom })
  db.exec(`INSERT INTO vouchers (ledger_id, period, voucher_date, voucher_number) VALUES (${ledgerId}, '2026-01', '2026-01-01', 1);
    INSERT INTO voucher_entries (voucher_id, subject_code, auxiliary_item_id) VALUES (1, '112201', ${custom})`)
  expect(await remove()).toBe('INTERNAL_ERROR 该辅助账已被凭证使用，无法删除')
  db.exec('DELETE FROM voucher_entries')
  // Without the entry, the link from the subject still holds the item, now through the foreign
  // key. Clearing the subject's categories removes that link, and the delete goes through.
  expect(await remove()).toBe('INTERNAL_ERROR FOREIGN KEY constraint failed')
  await runCommand(admin, commands.updateSubjectCommand, { subjectId, auxiliaryCategories: [] })
  await runCommand(admin, commands.deleteAuxiliaryItemCommand, { id: custom })
  expect(await list('custom')).toEqual([])
})

test('reading needs the ledger, writing the permission too', async () => {
  const item = await addItem('customer', '1')
  const subjectId = await addSubject('1122', '112201')
  // One payload serves all the commands: each normaliser picks the fields it knows and ignores the
  // rest.
  const payload = {
    ledgerId,
    subjectId,
    id: item,
    keyword: '1',
    parentCode: '1122',
    code: '112202',
    name: '甲',
  }
  // The two actors are opposites: the clerk has the ledger without the permission, the stranger
  // the permission without the ledger.
  const clerk = createTestContext({ db, ledgerIds: [ledgerId] })
  const stranger = createTestContext({ db, permissions: { ledger_settings: true } })
  // Whatever the module exports beyond the three reads lands in writes, so a newly added command
  // is held to the stricter rules here unless it is named as a read.
  const { listSubjectsCommand, searchSubjectsCommand, listAuxiliaryItemsCommand, ...writes } = commands
  for (const command of [listSubjectsCommand, searchSubjectsCommand, listAuxiliaryItemsCommand]) {
    expect((await command(clerk, payload)).status).toBe('success')
    expect(await refuse(command, payload, stranger)).toBe(DENIED)
  }
  for (const command of Object.values(writes)) {
    const request = { ...payload, category: 'customer' }
    expect(await refuse(command, request, clerk)).toBe('FORBIDDEN 无权限执行该操作')
    expect(await refuse(command, request, stranger)).toBe(DENIED)
    expect(await refuse(command, request, { ...admin, actor: null })).toBe(DENIED)
  }
  // The ledger is known only from the stored row, so an unknown id is reported as missing before
  // ledger access can be checked.
  expect(await refuse(commands.updateSubjectCommand, { subjectId: 9999 }, stranger)).toBe(
    'INTERNAL_ERROR 科目不存在',
  )
})
