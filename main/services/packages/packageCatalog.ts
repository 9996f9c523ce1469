import type { DatabaseSync } from 'node:sqlite'
import type { PackageRow } from '../../../shared/contracts/packages.ts'

export interface PackageListScope {
  /** The caller has checked that the user may open this ledger. */
  ledgerId?: number
  userId: number
  isAdmin: boolean
}

export interface PackageValidation {
  valid: boolean
  validatedAt: string | null
}

export type PackageCatalog<Row extends PackageRow> = ReturnType<typeof createPackageCatalog<Row>>

/**
 * What the records of backups and those of archives have in common. Every list comes newest first. Records with the same
 * values in the given columns are versions of one package.
 */
export function createPackageCatalog<Row extends PackageRow>(
  table: 'backup_packages' | 'archive_exports',
  versionColumns: readonly (keyof Row & string)[],
) {
  return {
    getById(db: DatabaseSync, id: number): Row | undefined {
      return db.prepare(`SELECT * FROM ${table} WHERE id = ?`).get(id) as Row | undefined
    },

    listVersionIds(db: DatabaseSync, row: Row): number[] {
      const condition = versionColumns.map((column) => `${column} = ?`).join(' AND ')
      const rows = db
        .prepare(`SELECT id FROM ${table} WHERE ${condition} ORDER BY id DESC`)
        .all(...versionColumns.map((column) => row[column] as string | number))
      return rows.map(({ id }) => id as number)
    },

    list(db: DatabaseSync, { ledgerId, userId, isAdmin }: PackageListScope): Row[] {
      const select = (condition: string, ...values: number[]) =>
        db
          .prepare(`SELECT * FROM ${table} WHERE ${condition} ORDER BY id DESC`)
          .all(...values) as unknown as Row[]
      if (ledgerId !== undefined) return select('ledger_id = ?', ledgerId)
      if (isAdmin) return select('TRUE')
      return select('ledger_id IN (SELECT ledger_id FROM user_ledger_permissions WHERE user_id = ?)', userId)
    },

    /** A failure keeps the time of the last success. */
    updateValidation(db: DatabaseSync, id: number, { valid, validatedAt }: PackageValidation): void {
      if (valid) {
        db.prepare(`UPDATE ${table} SET status = 'validated', validated_at = ? WHERE id = ?`).run(
          validatedAt,
          id,
        )
      } else {
        db.prepare(`UPDATE ${table} SET status = 'failed' WHERE id = ?`).run(id)
      }
    },

    deleteRecord(db: DatabaseSync, id: number): void {
      db.prepare(`DELETE FROM ${table} WHERE id = ?`).run(id)
    },
  }
}
