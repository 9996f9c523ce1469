/*
 * Draws one backup or archive as a list item with its buttons. The two exported cards turn their
 * row into the same plain props and pass the button that brings the package back as a child; the
 * shared card adds details, validation and deletion. The record kind carries the requests and
 * words, so the shared card needs no case for either sort.
 */
import type { ReactNode } from 'react'
import type { ArchiveExportRow } from '../../../shared/contracts/requests/archive.ts'
import type { BackupPackageRow } from '../../../shared/contracts/requests/backup.ts'
import { Button } from '../../ui/index.ts'
import {
  ARCHIVES,
  BACKUPS,
  deleteRecord,
  importBackup,
  type RecordKind,
  validateRecord,
} from './packageActions.ts'
import {
  describeArchive,
  describeBackup,
  formatArchiveCardTitle,
  getBackupCardTitle,
  getBackupPackageModeLabel,
  type PackageDetail,
} from './packageTexts.ts'
import type { ButtonFor } from './usePackages.ts'

export interface CardProps {
  /** The newest backup of a ledger always stays, and the newest archive of each year. */
  isNewest: boolean
  /**
   * Takes a name for the action and the action itself, and gives the props to spread on a button.
   */
  buttonFor: ButtonFor
  onShowDetail: (detail: PackageDetail) => void
}

/**
 * Packages of a type other than "ledger_backup" can be validated and deleted here, but not
 * imported.
 */
export function BackupCard({ backup, ...card }: CardProps & { backup: BackupPackageRow }) {
  return (
    <Card
      {...card}
      kind={BACKUPS}
      id={backup.id}
      title={getBackupCardTitle(backup)}
      note={`${backup.created_at} · ${getBackupPackageModeLabel(backup)}`}
      detail={describeBackup(backup)}
    >
      <Button
        disabled={backup.package_type !== 'ledger_backup'}
        {...card.buttonFor(`import ${backup.id}`, importBackup(backup.id))}
      >
        导入新账套
      </Button>
    </Card>
  )
}

/**
 * Archives can't be restored: the disabled button says so in the place where a backup has its
 * import.
 */
export function ArchiveCard({ archive, ...card }: CardProps & { archive: ArchiveExportRow }) {
  return (
    <Card
      {...card}
      kind={ARCHIVES}
      id={archive.id}
      title={formatArchiveCardTitle(archive.fiscal_year)}
      note={archive.created_at}
      detail={describeArchive(archive)}
    >
      <Button disabled>不支持恢复</Button>
    </Card>
  )
}

interface RecordProps {
  kind: RecordKind
  id: number
  title: string
  note: string
  detail: PackageDetail
  /** The button that brings the package back. */
  children: ReactNode
}

/**
 * The newest record keeps its delete button, but disabled. The question before a deletion names
 * the record by the title of its details, not by the card's heading.
 */
function Card({
  kind,
  id,
  title,
  note,
  detail,
  isNewest,
  buttonFor,
  onShowDetail,
  children,
}: CardProps & RecordProps) {
  // Backups and archives number their records separately, so the kind goes into the name: backup 7
  // gives "validate 备份 7" and archive 7 "validate 归档 7".
  const name = `${kind.texts.record} ${id}`
  return (
    <li aria-label={title} className="rounded-control border border-line px-3 py-2.5">
      <h4 className="truncate font-semibold" title={title}>
        {title}
      </h4>
      <p className="text-note text-muted">{note}</p>
      <div className="mt-2 flex flex-wrap gap-1.5">
        <Button onClick={() => onShowDetail(detail)}>详细信息</Button>
        <Button {...buttonFor(`validate ${name}`, validateRecord(kind, id))}>校验</Button>
        {children}
        <Button
          kind="dangerPlain"
          disabled={isNewest}
          {...buttonFor(`delete ${name}`, deleteRecord(kind, id, detail.title))}
        >
          删除旧版
        </Button>
      </div>
    </li>
  )
}
