/*
 * Runs the real commands on books of either standard and feeds the rows they list to
 * `countOwnSetup`. Untouched books must count as nothing, and one subject and one mapping added by
 * hand must show up as one subject and two rules.
 */
import { expect, test } from 'vitest'
import { createSubjectCommand, listSubjectsCommand } from '../../../main/commands/accounts/accountCommands.ts'
import {
  createCashFlowMappingCommand,
  listCashFlowItemsCommand,
  listCashFlowMappingsCommand,
} from '../../../main/commands/accounts/cashFlowCommands.ts'
import { listCarryForwardRulesCommand } from '../../../main/commands/closing/periodCommands.ts'
import { openClosingBooks } from '../../../test/support/features/closingBooks.ts'
import { countOwnSetup } from './ownSetup.ts'

test.each([
  { standard: 'enterprise', expense: '6602', asset: '1405' },
  { standard: 'npo', expense: '5301', asset: '1201' },
] as const)(
  'of the $standard chart only what users have added counts',
  async ({ standard, expense, asset }) => {
    const { run } = await openClosingBooks({ standard })
    // Lists everything anew on each call, so the second count sees what was added in between.
    const count = async () =>
      countOwnSetup(
        standard,
        await run(listSubjectsCommand),
        await run(listCashFlowMappingsCommand),
        await run(listCarryForwardRulesCommand),
      )
    // Holds only if every built-in mapping and rule matches the defaults that the count compares
    // with.
    expect(await count()).toEqual({ subjectCount: 0, ruleCount: 0 })

    // The new subject brings a carry-forward rule of its own.
    await run(createSubjectCommand, { parentCode: expense, code: `${expense}01`, name: '办公费' })
    const [item] = await run(listCashFlowItemsCommand)
    await run(createCashFlowMappingCommand, {
      subjectCode: '1002',
      counterpartSubjectCode: asset,
      entryDirection: 'inflow',
      cashFlowItemId: item!.id,
    })
    // The two rules are the carry-forward rule that came with the new subject and the mapping from
    // 1002.
    expect(await count()).toEqual({ subjectCount: 1, ruleCount: 2 })
  },
)
