import { useMemo } from 'react'
import type { StandardType } from '../../../shared/accountingStandards.ts'
import type { AuxiliaryItemRow } from '../../../shared/contracts/requests/auxiliary.ts'
import type { SubjectRow } from '../../../shared/contracts/requests/subject.ts'
import { useLedgerStore } from '../../state/ledgers/ledgerStore.ts'
import { bridge } from '../../state/requests/bridge.ts'
import { useLedgerRows } from '../../state/requests/useLedgerRows.ts'
import { buildSubjectTree, type SubjectTree } from './subjectTree.ts'

/** The subjects of the current ledger, with what the screen and its dialogs look up in them. */
export interface SubjectChart {
  standard: StandardType | undefined
  /** The subjects stand in the order of their codes. */
  subjects: SubjectRow[]
  subjectByCode: ReadonlyMap<string, SubjectRow>
  tree: SubjectTree
  /** The auxiliary items of the category `custom`, which subjects choose one by one. */
  customItems: AuxiliaryItemRow[]
}

interface ChartRows {
  subjects: SubjectRow[]
  customItems: AuxiliaryItemRow[]
}

const NO_ROWS: ChartRows = { subjects: [], customItems: [] }

export function useSubjectChart(onFailure: (error: unknown) => void) {
  const standard = useLedgerStore((state) => state.currentLedger?.standard_type)
  const { rows, isLoading, reload } = useLedgerRows(readChart, NO_ROWS, onFailure)
  const chart = useMemo(
    (): SubjectChart => ({
      ...rows,
      standard,
      subjectByCode: new Map(rows.subjects.map((subject) => [subject.code, subject])),
      tree: buildSubjectTree(rows.subjects, standard),
    }),
    [rows, standard],
  )
  return { chart, isLoading, reload }
}

async function readChart(ledgerId: number): Promise<ChartRows> {
  const [subjects, customItems] = await Promise.all([
    bridge.api.subject.list(ledgerId),
    bridge.api.auxiliary.listByCategory(ledgerId, 'custom'),
  ])
  return { subjects, customItems }
}
