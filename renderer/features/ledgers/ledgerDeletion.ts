import type { LedgerDeletionRisk } from '../../../shared/contracts/requests/ledger.ts'

/** A ledger about to be deleted, with the risk that was shown for it and what the user has answered. */
export interface LedgerDeletion {
  ledgerId: number
  ledgerName: string
  risk: LedgerDeletionRisk
  code: string
  typedCode: string
  isRiskAccepted: boolean
}

const CODE_SIGNS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789!@#$%^&*'

/** A code to be typed by hand: it makes sure that somebody is paying attention, and guards no secret. */
export function generateRandomString(length = 10): string {
  return Array.from({ length }, () => CODE_SIGNS[Math.floor(Math.random() * CODE_SIGNS.length)]).join('')
}

/** The risk as an answer tells it; what it leaves out is no copy and no warning. */
export function readRisk(answer: Partial<LedgerDeletionRisk>): LedgerDeletionRisk {
  return {
    validatedBackupCount: answer.validatedBackupCount ?? 0,
    validatedArchiveCount: answer.validatedArchiveCount ?? 0,
    missingValidatedBackup: answer.missingValidatedBackup === true,
    missingValidatedArchive: answer.missingValidatedArchive === true,
  }
}

/** Without a checked copy the ledger can't be brought back, and the user must say that this is known. */
export function mustAcceptRisk({
  missingValidatedBackup,
  missingValidatedArchive,
}: LedgerDeletionRisk): boolean {
  return missingValidatedBackup || missingValidatedArchive
}

/** What still keeps the ledger from being deleted; null when nothing does. */
export function findObstacle({ code, typedCode, risk, isRiskAccepted }: LedgerDeletion): string | null {
  if (typedCode !== code) return '验证码输入不一致，删除取消。'
  if (mustAcceptRisk(risk) && !isRiskAccepted) return '请先确认已知晓当前账套缺少备份或电子档案归档的风险。'
  return null
}
