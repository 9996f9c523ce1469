/*
 * Asks for confirmation before a ledger is deleted: it names the ledger, shows which backups and
 * archive exports have been validated, and takes a typed code and, where the risk calls for it, a
 * ticked consent. It keeps no state of its own. Each answer goes out through the dialog's change
 * function and comes back in the deletion object, from which the delete button is locked or
 * released.
 */
import { TriangleAlert } from 'lucide-react'
import type { LedgerDeletionRisk } from '../../../shared/contracts/requests/ledger.ts'
import { useUIStore } from '../../state/workspace/uiStore.ts'
import { Button, Checkbox, DialogPanel, Root, TextInput } from '../../ui/index.ts'
import { findObstacle, type LedgerDeletion, mustAcceptRisk } from './ledgerDeletion.ts'
import type { LedgerDeletionDialog } from './useLedgerDeletion.ts'

export function DeleteLedgerDialog({ dialog }: { dialog: LedgerDeletionDialog }) {
  // Read before the early return below, since React needs the same hooks in the same order on each
  // render.
  const isShown = useUIStore((state) => state.ledgerDialog === 'delete')
  const { deletion, isDeleting, cancel, submit } = dialog
  // Without a deletion nothing is drawn, even if the store names this dialog. Everything below
  // relies on there being one.
  if (!deletion) return null
  return (
    <Root open={isShown} disablePointerDismissal>
      <DialogPanel
        className="border-t-4 border-bad"
        title={
          <span className="flex items-center gap-2 text-bad">
            <TriangleAlert size={20} aria-hidden />
            高危操作：删除账套
          </span>
        }
        description={
          <>
            <p>
              您正在尝试删除账套 <strong className="text-ink">{deletion.ledgerName}</strong>。
            </p>
            <p>
              该操作将永久清空该账套下的所有凭证、科目和期初数据，并且
              <strong className="text-bad">绝对无法恢复</strong>！
            </p>
          </>
        }
        footer={
          <>
            <Button onClick={cancel}>取消操作</Button>
            <Button
              kind="danger"
              disabled={findObstacle(deletion) !== null}
              busy={isDeleting}
              onClick={submit}
            >
              确认删除
            </Button>
          </>
        }
      >
        <RiskBox risk={deletion.risk} />
        <Answers deletion={deletion} change={dialog.change} />
      </DialogPanel>
    </Root>
  )
}

/**
 * The two counts are shown in any case, while each red line follows its own flag and not the count
 * above it. A change to what counts as missing therefore belongs where the risk is put together.
 */
function RiskBox({ risk }: { risk: LedgerDeletionRisk }) {
  return (
    <section className="rounded-control bg-bad-weak px-3 py-2.5">
      <h3 className="font-semibold text-bad">删除前风险提示</h3>
      <p>已校验账套备份：{risk.validatedBackupCount} 份</p>
      <p>已校验电子档案导出：{risk.validatedArchiveCount} 份</p>
      {risk.missingValidatedBackup && (
        <p className="text-bad">当前账套缺少已校验账套备份，删除后将无法通过账套包回滚。</p>
      )}
      {risk.missingValidatedArchive && (
        <p className="text-bad">当前账套缺少已校验电子档案导出，删除后将失去归档留存保障。</p>
      )}
    </section>
  )
}

/**
 * Each field passes on just its own part of the answers. The code can't be marked with the mouse,
 * so it has to be typed. Hiding the consent box does not release the button: that depends on
 * findObstacle alone, so the two must agree on when consent is needed.
 */
function Answers({ deletion, change }: { deletion: LedgerDeletion; change: LedgerDeletionDialog['change'] }) {
  return (
    <>
      <div className="flex flex-col gap-2">
        <p className="text-muted">请在下方输入验证码以解锁删除按钮</p>
        <p className="rounded-control border border-line bg-ground py-1.5 text-center font-mono text-title tracking-widest select-none">
          {deletion.code}
        </p>
        <TextInput
          aria-label="验证码"
          placeholder="请准确输入上方提示字符"
          className="font-mono"
          value={deletion.typedCode}
          onValueChange={(typedCode) => change({ typedCode })}
        />
      </div>
      {mustAcceptRisk(deletion.risk) && (
        <Checkbox
          className="items-start! [&>:first-child]:mt-0.5"
          checked={deletion.isRiskAccepted}
          onCheckedChange={(isRiskAccepted) => change({ isRiskAccepted })}
        >
          我已知晓当前账套缺少必要备份或电子档案归档，仍决定继续删除，并接受由此带来的恢复与留档风险。
        </Checkbox>
      )}
    </>
  )
}
