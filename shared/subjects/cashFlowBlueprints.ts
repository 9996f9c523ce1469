/*
 * Holds, for each of two charts of accounts, a fixed list that ties a counterpart subject and a
 * direction of money to a cash-flow item. A caller picks the list by standard and gets it whole;
 * matching entries against it is left to the caller. The order of a list is part of its meaning,
 * since the first blueprint that names a subject and direction decides.
 */
import type { CashFlowDirection } from '../contracts/requests/cashFlow.ts'

/** Money that a cash subject receives from, or pays to, any of these subjects belongs to this item. */
export interface CashFlowMappingBlueprint {
  cashFlowItemCode: string
  /**
   * Part of the key, not a detail: in the enterprise list 2221 gives CF02 as an inflow but CF06 as
   * an outflow.
   */
  entryDirection: CashFlowDirection
  /**
   * Codes belong to one standard's chart. An outflow against 1501 is CF13 in the enterprise list
   * and CF12 in the non-profit one, so entries can't be copied between the lists unchecked.
   */
  counterpartSubjectCodes: readonly string[]
}

/** Where two blueprints name the same subject and direction, the earlier one holds: 6603 is paid under CF07. */
const ENTERPRISE_BLUEPRINTS: readonly CashFlowMappingBlueprint[] = [
  { cashFlowItemCode: 'CF01', entryDirection: 'inflow', counterpartSubjectCodes: ['1121', '1122', '2203'] },
  { cashFlowItemCode: 'CF02', entryDirection: 'inflow', counterpartSubjectCodes: ['2221'] },
  { cashFlowItemCode: 'CF03', entryDirection: 'inflow', counterpartSubjectCodes: ['2241', '6301'] },
  { cashFlowItemCode: 'CF04', entryDirection: 'outflow', counterpartSubjectCodes: ['2202', '1123'] },
  { cashFlowItemCode: 'CF05', entryDirection: 'outflow', counterpartSubjectCodes: ['2211'] },
  { cashFlowItemCode: 'CF06', entryDirection: 'outflow', counterpartSubjectCodes: ['2221'] },
  {
    cashFlowItemCode: 'CF07',
    entryDirection: 'outflow',
    counterpartSubjectCodes: ['2241', '6601', '6602', '6603', '6711'],
  },
  { cashFlowItemCode: 'CF08', entryDirection: 'inflow', counterpartSubjectCodes: ['1501', '1503', '1511'] },
  { cashFlowItemCode: 'CF09', entryDirection: 'inflow', counterpartSubjectCodes: ['6111'] },
  { cashFlowItemCode: 'CF10', entryDirection: 'inflow', counterpartSubjectCodes: ['1606'] },
  {
    cashFlowItemCode: 'CF12',
    entryDirection: 'outflow',
    counterpartSubjectCodes: ['1601', '1604', '1701', '1801'],
  },
  { cashFlowItemCode: 'CF13', entryDirection: 'outflow', counterpartSubjectCodes: ['1501', '1503', '1511'] },
  { cashFlowItemCode: 'CF15', entryDirection: 'inflow', counterpartSubjectCodes: ['4001', '4002'] },
  { cashFlowItemCode: 'CF16', entryDirection: 'inflow', counterpartSubjectCodes: ['2001', '2501'] },
  { cashFlowItemCode: 'CF18', entryDirection: 'outflow', counterpartSubjectCodes: ['2001', '2501'] },
  {
    cashFlowItemCode: 'CF19',
    entryDirection: 'outflow',
    counterpartSubjectCodes: ['2231', '2232', '4104', '6603'],
  },
  { cashFlowItemCode: 'CF20', entryDirection: 'outflow', counterpartSubjectCodes: ['2701'] },
]

/**
 * No subject appears twice for the same direction here, so order decides nothing yet; a new entry
 * that repeats a pair would make it matter. The income subjects are listed with their
 * sub-accounts, such as 4101 with 410101 and 410102, while the 5xxx subjects stand by their
 * four-digit codes alone.
 */
const NPO_BLUEPRINTS: readonly CashFlowMappingBlueprint[] = [
  {
    cashFlowItemCode: 'CF03',
    entryDirection: 'inflow',
    counterpartSubjectCodes: [
      '4101',
      '410101',
      '410102',
      '4201',
      '420101',
      '420102',
      '4301',
      '430101',
      '430102',
      '4401',
      '440101',
      '440102',
      '4501',
      '450101',
      '450102',
      '4601',
      '460101',
      '460102',
      '4701',
      '470101',
      '470102',
      '4901',
      '490101',
      '490102',
    ],
  },
  { cashFlowItemCode: 'CF04', entryDirection: 'outflow', counterpartSubjectCodes: ['2202', '1141'] },
  { cashFlowItemCode: 'CF05', entryDirection: 'outflow', counterpartSubjectCodes: ['2204'] },
  { cashFlowItemCode: 'CF06', entryDirection: 'outflow', counterpartSubjectCodes: ['2206'] },
  {
    cashFlowItemCode: 'CF07',
    entryDirection: 'outflow',
    counterpartSubjectCodes: ['2209', '5101', '5201', '5301', '5401', '5501', '5601', '5901'],
  },
  { cashFlowItemCode: 'CF08', entryDirection: 'inflow', counterpartSubjectCodes: ['1401', '1402', '1403'] },
  {
    cashFlowItemCode: 'CF12',
    entryDirection: 'outflow',
    counterpartSubjectCodes: ['1501', '1505', '1601', '1701'],
  },
  { cashFlowItemCode: 'CF13', entryDirection: 'outflow', counterpartSubjectCodes: ['1401', '1402', '1403'] },
  { cashFlowItemCode: 'CF16', entryDirection: 'inflow', counterpartSubjectCodes: ['2101', '2501', '2502'] },
  { cashFlowItemCode: 'CF18', entryDirection: 'outflow', counterpartSubjectCodes: ['2101', '2501', '2502'] },
]

/** The cash-flow rules that a standard brings for each of its cash subjects. */
export function getCashFlowBlueprints(standardType: string): readonly CashFlowMappingBlueprint[] {
  // Anything but the exact text 'npo' gets the enterprise list, an empty or unknown standard
  // included. The result is the shared array itself, read-only just to the type checker, so a
  // caller that wants to change it must copy it first.
  return standardType === 'npo' ? NPO_BLUEPRINTS : ENTERPRISE_BLUEPRINTS
}
