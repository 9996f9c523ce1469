import { isAbsolute, resolve } from 'node:path'
import { parseDigits } from '../../../shared/isPositiveInteger.ts'
import { assertUsablePlace } from '../../files/userFile.ts'
import { invalid } from '../../runtime/commandError.ts'
import type { UserData } from '../../runtime/runtimeContext.ts'
import { withoutLinks } from '../../runtime/withoutLinks.ts'
import { findPackageAround } from '../../services/packages/packageContents.ts'
import { normalizePositiveInteger } from '../framework/payloadNormalizers.ts'

export function readPackagedLedgerId(value: unknown): number {
  const message = parseDigits(value) === undefined ? undefined : 'ledgerId 必须为有效正整数'
  return normalizePositiveInteger(value, 'ledgerId', message)
}

/** Anything else matches no row, and would give an empty archive that passes for the ledger's. */
export function readFiscalYear(value: unknown): string {
  if (typeof value === 'string' && /^\d{4}$/.test(value)) return value
  throw invalid('fiscalYear 必须为四位数字的字符串，例如 "2025"', { field: 'fiscalYear' })
}

/** A number, or the digits that a flag brings as text. Anything else names nothing. */
export function readOptionalId(value: unknown): number | undefined {
  return typeof value === 'number' ? value : parseDigits(value)
}

export function readPackagePath(value: unknown): string {
  return typeof value === 'string' ? value.trim() : ''
}

/** The folder that is to receive a package. */
export interface ChosenFolder {
  /** As it was sent: this is answered and remembered. */
  directoryPath: string
  /** Where it really lies. Operations work behind no link. */
  realPath: string
}

/** The application clears out parts of its own folder: no package is safe there. */
export function readChosenFolder(runtime: UserData, value: unknown): ChosenFolder {
  if (typeof value !== 'string' || !isAbsolute(value)) throw new Error('产物目录必须是显式绝对路径')
  assertUsablePlace(runtime, value)
  const realPath = withoutLinks(resolve(value))
  const packagePath = findPackageAround(realPath)
  if (packagePath) {
    throw invalid(`不能把备份或归档保存到已有的包中，请选择其他文件夹：${packagePath}`, { packagePath })
  }
  return { directoryPath: value, realPath }
}
