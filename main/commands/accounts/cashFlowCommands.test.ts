/*
 * Runs the cash flow commands against a fresh test database and checks what they list, store, log
 * and refuse. Before each test two ledgers are created and the second is used, with its mapping
 * rules removed, so a test meets only the rules it adds itself. Successful calls go through
 * `runCommand`; expected failures go through `refuse`, which also proves that neither the rules
 * nor the operation log changed. The database, the admin context and the ids are shared variables
 * that the hook sets anew each time.
 */
import type { DatabaseSync } from 'node:sqlite'
import { beforeEach, expect, test } from 'vitest'
import { createTestLedger, runCommand } from '../../../test/support/books.ts'
import { createTestContext } from '../../../test/support/commandContext.ts'
import { openTestDatabase } from '../../../test/support/testDatabase.ts'
import type { Command, CommandContext } from '../framework/types.ts'
import * as commands from './cashFlowCommands.ts'

const DENIED = 'UNAUTHORIZED 登录态已失效或无权访问，请重新登录'
const TAKEN =
  'INTERNAL_ERROR UNIQUE constraint failed: cash_flow_mappings.ledger_id, cash_flow_mappings.subject_code, ' +
  'cash_flow_mappings.counterpart_subject_code, cash_flow_mappings.entry_direction'

let db: DatabaseSync
let admin: CommandContext
let ledgerId: number
let cf01: number
let cf04: number

beforeEach(async () => {
  db = openTestDatabase()
  admin = createTestContext({ db, username: 'boss', isAdmin: true })
  // Taking the second ledger makes ledger 1 a different set of books, which the update test below
  // relies on.
  await createTestLedger(admin)
  ledgerId = await createTestLedger(admin)
  const items = await runCommand(admin, commands.listCashFlowItemsCommand, { ledgerId })
  expect(items).toHaveLength(20)
  // The tests take item ids by position: index 0 is CF01 and index 3 is CF04, as the codes in the
  // listed rules confirm.
  cf01 = items[0]!.id
  cf04 = items[3]!.id
  // Any rules that a new ledger starts with would upset the exact lists and the unique key cases
  // below.
  db.exec(`DELETE FROM cash_flow_mappings WHERE ledger_id = ${ledgerId}`)
})

/** The payload of a rule for a plain cash sale. */
function cashSale(changes: object = {}) {
  const rule = { subjectCode: '1002', counterpartSubjectCode: '6001', entryDirection: 'inflow' }
  return { ledgerId, ...rule, cashFlowItemId: cf01, ...changes }
}

async function addRule(changes: object = {}): Promise<number> {
  return (await runCommand(admin, commands.createCashFlowMappingCommand, cashSale(changes))).mappingId
}

async function listRules(): Promise<string[]> {
  const rules = await runCommand(admin, commands.listCashFlowMappingsCommand, { ledgerId })
  return rules.map((rule) =>
    [
      rule.subject_code,
      rule.subject_name,
      rule.counterpart_subject_code,
      rule.counterpart_subject_name,
      rule.entry_direction,
      rule.cash_flow_item_code,
    ].join(' '),
  )
}

/** Why a command did nothing. */
async function refuse(command: Command, payload: unknown, context = admin): Promise<string> {
  // Whole tables are compared, so a stray row in another ledger or a log entry written before the
  // failure is noticed too.
  const dump = () =>
    ['cash_flow_mappings', 'operation_logs'].map((table) => db.prepare(`SELECT * FROM ${table}`).all())
  const before = dump()
  // The command is called directly because a refusal comes back as `error` in the result. Had it
  // succeeded, the text returned would be `undefined undefined`.
  const { error } = await command(context, payload)
  expect(dump()).toEqual(before)
  return `${error?.code} ${error?.message}`
}

test('rules are added, changed and deleted', async () => {
  // A numeric code and padded text must end up as plain 1002, 6001 and inflow in the list below.
  const id = await addRule({
    subjectCode: 1002,
    counterpartSubjectCode: ' 6001 ',
    entryDirection: ' inflow ',
  })
  // The direction is part of the unique key, so the same two subjects may have one rule for each
  // direction.
  await addRule({ entryDirection: 'outflow' })
  await addRule({ subjectCode: '1001', counterpartSubjectCode: '6602' })
  await addRule({ subjectCode: '1001', counterpartSubjectCode: '1001' })
  // Subject 0999 does not exist, so the list has no name for it; `join` adds nothing for a missing
  // name, which leaves two spaces after the code.
  db.exec(`INSERT INTO cash_flow_mappings
    (ledger_id, subject_code, counterpart_subject_code, entry_direction, cash_flow_item_id)
    VALUES (${ledgerId}, '1001', '', 'inflow', ${cf01}), (${ledgerId}, '0999', '1002', 'inflow', ${cf01})`)
  expect(await listRules()).toEqual([
    '0999  1002 银行存款 inflow CF01',
    '1001 库存现金 1001 库存现金 inflow CF01',
    '1001 库存现金 6602 管理费用 inflow CF01',
    '1002 银行存款 6001 主营业务收入 inflow CF01',
    '1002 银行存款 6001 主营业务收入 outflow CF01',
  ])

  const update = (changes: object) =>
    runCommand(admin, commands.updateCashFlowMappingCommand, { ...cashSale(changes), id: String(id) })
  // The payload names ledger 1, but an update takes the ledger from the stored rule: the next list
  // still finds the rule in its own ledger.
  expect(await update({ ledgerId: 1 })).toEqual({ mappingId: id })
  await update({ counterpartSubjectCode: '2202', entryDirection: 'outflow', cashFlowItemId: cf04 })
  expect(await listRules()).toContain('1002 银行存款 2202 应付账款 outflow CF04')
  expect(await runCommand(admin, commands.deleteCashFlowMappingCommand, { id })).toEqual({ mappingId: id })
  expect(await listRules()).toHaveLength(4)

  const logs = db
    .prepare("SELECT * FROM operation_logs WHERE module = 'cashflow' AND target_id = ? ORDER BY id")
    .all(String(id))
  expect(logs.map(({ action }) => action)).toEqual([
    'create_mapping',
    'update_mapping',
    'update_mapping',
    'delete_mapping',
  ])
  expect(logs[3]).toMatchObject({
    ledger_id: ledgerId,
    username: 'boss',
    target_type: 'cash_flow_mapping',
    details_json: '{}',
  })
})

// Where two faults meet, the message shows which check runs first: INFLOW with subject 9 reports
// the direction, not the subject. The last case takes the key of the second rule that the test
// adds.
test.each<[changes: object, refusal: string]>([
  [{ subjectCode: ' ' }, 'VALIDATION_ERROR subjectCode 必须为字符串'],
  [{ counterpartSubjectCode: null }, 'VALIDATION_ERROR counterpartSubjectCode 必须为字符串'],
  [{ entryDirection: 1 }, 'VALIDATION_ERROR entryDirection 必须为字符串'],
  [{ cashFlowItemId: '' }, 'VALIDATION_ERROR 缺少现金流量项目 cashFlowItemId'],
  [{ entryDirection: 'INFLOW', subjectCode: '9' }, 'INTERNAL_ERROR 现金流方向不合法'],
  [{ subjectCode: '9' }, 'INTERNAL_ERROR 科目不存在：9'],
  [{ subjectCode: '1122' }, 'INTERNAL_ERROR 现金流科目必须是已启用现金流标记的科目'],
  [{ counterpartSubjectCode: '600' }, 'INTERNAL_ERROR 科目不存在：600'],
  [{ cashFlowItemId: 1 }, 'INTERNAL_ERROR 现金流量项目无效'],
  [{ entryDirection: 'outflow' }, TAKEN],
])('a rule with %j is refused', async (changes, refusal) => {
  const id = await addRule()
  await addRule({ entryDirection: 'outflow' })
  expect(await refuse(commands.createCashFlowMappingCommand, cashSale(changes))).toBe(refusal)
  // Here the first rule is the one being changed, so turning it to outflow collides with the
  // second rule just as a creation does.
  expect(await refuse(commands.updateCashFlowMappingCommand, { ...cashSale(changes), id })).toBe(refusal)
})

test('reading needs the ledger, writing the permission too', async () => {
  const id = await addRule()
  // The clerk has the ledger without the permission, the stranger the permission without the
  // ledger; a write needs both.
  const clerk = createTestContext({ db, ledgerIds: [ledgerId] })
  const stranger = createTestContext({ db, permissions: { ledger_settings: true } })
  const nobody = { ...admin, actor: null }
  // The rest pattern gathers whatever else the module exports, so a newly exported command is
  // tested as a write unless it is named here.
  const { listCashFlowItemsCommand, listCashFlowMappingsCommand, ...writes } = commands
  for (const list of [listCashFlowItemsCommand, listCashFlowMappingsCommand]) {
    expect((await list(clerk, { ledgerId })).status).toBe('success')
    expect(await refuse(list, { ledgerId }, stranger)).toBe(DENIED)
    expect(await refuse(list, { ledgerId }, nobody)).toBe(DENIED)
    // The payload is read before the actor is checked, so a missing ledger id is reported even to
    // a caller who is not signed in.
    expect(await refuse(list, {}, nobody)).toBe('VALIDATION_ERROR 缺少账套 ledgerId')
    expect(await refuse(list, { ledgerId: 99 })).toBe('INTERNAL_ERROR 账套不存在')
  }
  for (const write of Object.values(writes)) {
    expect(await refuse(write, cashSale({ id }), clerk)).toBe('FORBIDDEN 无权限执行该操作')
    expect(await refuse(write, cashSale({ id }), stranger)).toBe(DENIED)
  }
  for (const write of [commands.updateCashFlowMappingCommand, commands.deleteCashFlowMappingCommand]) {
    // For an unknown rule the permission is checked before the lookup, so the clerk is not told
    // that rule 999 is missing. The stranger passes that check and learns it, as there is no
    // ledger to test access against.
    expect(await refuse(write, cashSale({ id: 999 }), clerk)).toBe('FORBIDDEN 无权限执行该操作')
    expect(await refuse(write, cashSale({ id: 999 }), stranger)).toBe('INTERNAL_ERROR 现金流匹配规则不存在')
  }
})
