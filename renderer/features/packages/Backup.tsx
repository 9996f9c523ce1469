/*
 * Shows the screen on which a ledger's backups and archives are made, imported and listed. One
 * call of usePackages feeds the toolbar and both sections, so they share the lists, the message
 * and the source of their button props. The toolbar turns the current ledger and the chosen year
 * into actions and hands them to buttonFor, while the sections receive the whole packages object
 * and build their cards' buttons from it.
 */
import { Archive, DatabaseBackup, FolderInput, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { useLedgerStore } from '../../state/ledgers/ledgerStore.ts'
import { bridge } from '../../state/requests/bridge.ts'
import { Button, Field, MessageLine, Page, PageHead, Select, Toolbar } from '../../ui/index.ts'
import { ArchiveCard, BackupCard } from './PackageCards.tsx'
import { PackageSection } from './PackageSection.tsx'
import { createArchive, createBackup, importBackupFromPath } from './packageActions.ts'
import { pickArchiveYear } from './packageLists.ts'
import { usePackages } from './usePackages.ts'

/**
 * The note and the empty text appear in the panel, the browserNote in the dialog with all records.
 */
const BACKUP_TEXTS = {
  title: '账套备份包',
  note: '账套当前状态备份支持导入为新账套，并会覆盖当前应用的全局设置与用户偏好；历史整库备份仅保留校验和删除，不再作为新流程入口。',
  empty: '当前账套暂无备份记录',
  browserNote: '在独立交互框中查看并操作全部账套备份包；legacy 历史整库备份不会提供导入入口。',
}

const ARCHIVE_TEXTS = {
  title: '电子档案导出',
  empty: '当前账套暂无电子档案导出记录',
  browserNote: '在独立交互框中查看并操作全部电子档案导出记录。',
}

/**
 * Its empty value matches the empty year, so the disabled select shows this label instead of a
 * blank.
 */
const NO_YEAR = [{ value: '', label: '暂无可归档年度' }]

/** The backups of the current ledger and the archives of its years. */
export function Backup() {
  // 0 stands for no current ledger. It also serves as the key of the sections, so a change of
  // ledger mounts them anew.
  const ledgerId = useLedgerStore((state) => state.currentLedger?.id ?? 0)
  const packages = usePackages()
  // Holds what the user picked, which may be a year that the present lists don't offer.
  const [chosenYear, setChosenYear] = useState('')
  const { lists, buttonFor } = packages
  // Worked out in each render from the listed years and the choice, so no effect has to reset the
  // choice when the lists change. An empty year disables the select, and createArchive answers it
  // with an error of its own before any request is sent.
  const year = pickArchiveYear(lists.archiveYears, chosenYear)
  // Creating a backup or an archive needs a ledger as well as the desktop; the import asks for the
  // desktop alone.
  const canAct = bridge.isDesktop && ledgerId !== 0

  return (
    <Page>
      <PageHead
        title="合规备份与归档"
        note="账套备份已升级为“当前状态备份”，创建时直接打包账套现状，包括账套数据、自定义设置和关联设置资产；历史整库备份仅保留校验与删除能力。"
      />
      <Toolbar>
        <Button
          kind="primary"
          icon={DatabaseBackup}
          disabled={!canAct}
          {...buttonFor('create', createBackup(ledgerId))}
        >
          创建备份
        </Button>
        {/* An import makes a ledger of its own: on a new machine it is the first. */}
        <Button
          icon={FolderInput}
          disabled={!bridge.isDesktop}
          {...buttonFor('import', importBackupFromPath())}
        >
          从路径导入备份
        </Button>
        <div className="ml-auto flex items-center gap-2">
          <Field label="归档年度" inline>
            <Select
              value={year}
              options={year ? lists.archiveYears.map((value) => ({ value, label: value })) : NO_YEAR}
              onValueChange={setChosenYear}
              disabled={!canAct || !year}
              className="w-[150px]"
            />
          </Field>
          <Button icon={Archive} disabled={!canAct} {...buttonFor('archive', createArchive(ledgerId, year))}>
            创建归档
          </Button>
          <Button icon={RefreshCw} busy={packages.isRefreshing} onClick={packages.refresh}>
            刷新
          </Button>
        </div>
      </Toolbar>
      {/* The dialogs of one ledger do not stay open over another. */}
      <div key={ledgerId} className="grid min-h-0 grid-cols-2 gap-3 overflow-y-auto">
        <PackageSection
          texts={BACKUP_TEXTS}
          rows={lists.backups}
          packages={packages}
          renderCard={(backup, card) => <BackupCard key={backup.id} backup={backup} {...card} />}
        />
        <PackageSection
          texts={ARCHIVE_TEXTS}
          rows={lists.archives}
          versionKey={(archive) => archive.fiscal_year}
          packages={packages}
          renderCard={(archive, card) => <ArchiveCard key={archive.id} archive={archive} {...card} />}
        />
      </div>
      <MessageLine className="shrink-0 wrap-anywhere" message={packages.message} />
    </Page>
  )
}
