/*
 * Turns the movements of subjects into the named amounts of the income statement. Each subject
 * code is assigned to one booked amount through its root, the nets are added up per amount, and
 * the profits are then derived step by step from operating to net. Movements are debit less
 * credit, so income arrives negative and is turned round here.
 */
import { sumAmounts } from '../../../../../shared/money.ts'
import { isCarryForwardSourceCategory } from '../../../../../shared/subjects/subjectCategoryRules.ts'
import { getRootCode } from '../../../../../shared/subjects/subjectParents.ts'
import { addAmount, type Movements } from '../basis/entrySums.ts'
import { indexByRoot, type StatementChart } from '../basis/statementChart.ts'

// biome-ignore format: one amount a line
const ROOTS_BY_AMOUNT = {
  operatingRevenue: ['6001', '6021', '6031', '6041', '6051'],
  operatingCost: ['6201', '6202', '6203', '6401', '6402', '6421', '6501', '6502', '6511', '6521', '6531', '6541', '6542'],
  taxesAndSurcharges: ['6403'],
  sellingExpenses: ['6601'],
  administrativeExpenses: ['6602', '6604'],
  researchExpenses: ['5301'],
  otherFinanceExpenses: ['6061', '6603'],
  interestExpenses: ['6411'],
  interestIncome: ['6011'],
  otherIncome: [],
  investmentIncome: ['6111'],
  fairValueChangeGain: ['6101'],
  assetImpairmentLoss: ['6701'],
  nonOperatingIncome: ['6301'],
  nonOperatingExpense: ['6711'],
  incomeTaxExpense: ['6801'],
  // No part of this year's profit.
  earlierYears: ['6901'],
}

type BookedAmount = keyof typeof ROOTS_BY_AMOUNT

/**
 * Turns the table round, from amount by roots to root by amount, so that a code needs a single
 * lookup.
 */
const AMOUNT_BY_ROOT = indexByRoot(Object.entries(ROOTS_BY_AMOUNT) as [BookedAmount, string[]][])

/** In cents; income and expenses are both positive as a rule, and a loss is a negative profit. */
export type EnterpriseProfitAmounts = ReturnType<typeof buildEnterpriseProfitAmounts>

export function buildEnterpriseProfitAmounts(movements: Movements, chart: StatementChart) {
  const nets = new Map<BookedAmount, bigint>()
  for (const [code, netCents] of movements) {
    const amount = findAmount(code, chart)
    // Subjects that don't belong to profit, such as cash or receivables, have no amount and are
    // passed over.
    if (amount) addAmount(nets, amount, netCents)
  }
  // An amount without movements counts as 0.
  const expense = (...amounts: BookedAmount[]) => sumAmounts(amounts.map((amount) => nets.get(amount) ?? 0n))
  const income = (amount: BookedAmount) => -expense(amount)

  const gains = {
    operatingRevenue: income('operatingRevenue'),
    otherIncome: income('otherIncome'),
    investmentIncome: income('investmentIncome'),
    fairValueChangeGain: income('fairValueChangeGain'),
  }
  // Interest income keeps its credit sign in finance expenses and so lowers them: 15 of fees, 400
  // of interest paid and -115 give 300.
  const costs = {
    operatingCost: expense('operatingCost'),
    taxesAndSurcharges: expense('taxesAndSurcharges'),
    sellingExpenses: expense('sellingExpenses'),
    administrativeExpenses: expense('administrativeExpenses'),
    researchExpenses: expense('researchExpenses'),
    financeExpenses: expense('otherFinanceExpenses', 'interestExpenses', 'interestIncome'),
    assetImpairmentLoss: expense('assetImpairmentLoss'),
  }
  // Every value in gains and costs enters this sum, so a field added to either changes the profit.
  // Non-operating items, tax and the separate interest figures therefore stay outside. For
  // example, 30,000 less 12,000, 2,400 and 300 gives 15,300.
  const operatingProfit = sumAmounts(Object.values(gains)) - sumAmounts(Object.values(costs))
  const totalProfit = operatingProfit + income('nonOperatingIncome') - expense('nonOperatingExpense')
  return {
    ...gains,
    ...costs,
    interestExpenses: expense('interestExpenses'),
    interestIncome: income('interestIncome'),
    operatingProfit,
    nonOperatingIncome: income('nonOperatingIncome'),
    nonOperatingExpense: expense('nonOperatingExpense'),
    totalProfit,
    incomeTaxExpense: expense('incomeTaxExpense'),
    netProfit: totalProfit - expense('incomeTaxExpense'),
  }
}

function findAmount(code: string, chart: StatementChart): BookedAmount | undefined {
  // The root decides first, whatever the category; this also catches earlierYears, which is
  // collected but left out of the result.
  const named = AMOUNT_BY_ROOT.get(getRootCode(code))
  if (named) return named
  // A subject that a template added.
  const subject = chart.get(code)
  if (!subject || !isCarryForwardSourceCategory('enterprise', subject.category)) return undefined
  // The subject's normal side decides, not the sign of its net, so a refund stays on the line of
  // what it corrects.
  return subject.isCreditSubject ? 'otherIncome' : 'administrativeExpenses'
}
