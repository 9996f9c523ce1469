import { Plus } from 'lucide-react'
import { useLedgerStore } from '../../state/ledgers/ledgerStore.ts'
import { useUIStore } from '../../state/workspace/uiStore.ts'
import { Button } from '../../ui/index.ts'
import { CreateLedgerDialog } from './CreateLedgerDialog.tsx'
import { DeleteLedgerDialog } from './DeleteLedgerDialog.tsx'
import { useLedgerCreation } from './useLedgerCreation.ts'
import { useLedgerDeletion } from './useLedgerDeletion.ts'

/** The header's buttons that make and delete ledgers, for users who may. */
export function LedgerActions() {
  const creation = useLedgerCreation()
  const deletion = useLedgerDeletion()
  // Before the first ledger there is nothing else to do. The first tab opens when the list has come.
  const hasNoLedger = useLedgerStore((state) => state.ledgers.length === 0)
  const isListLoaded = useUIStore((state) => state.tabs.length > 0)
  return (
    <>
      <Button kind={hasNoLedger && isListLoaded ? 'primary' : 'quiet'} icon={Plus} onClick={creation.open}>
        {creation.isPending ? '继续新建账套' : '新建账套'}
      </Button>
      <Button kind="quiet" aria-label="删除当期账套" disabled={creation.isPending} onClick={deletion.open}>
        删除账套
      </Button>
      <CreateLedgerDialog creation={creation} />
      <DeleteLedgerDialog dialog={deletion} />
    </>
  )
}
