import type { DatabaseSync } from 'node:sqlite'
import type { RuntimeDefaults } from '../../../shared/contracts/requests/settings.ts'
import { findSystemSetting } from './systemSettings.ts'

/** What each of them may be, the default first. */
const CHOICES: { [Key in keyof RuntimeDefaults]: readonly RuntimeDefaults[Key][] } = {
  default_voucher_word: ['记', '转', '收', '付'],
  new_voucher_date_strategy: ['last_voucher_date', 'period_start'],
  voucher_list_default_status: ['all', 'pending', 'audited', 'posted'],
}

/** The values with which the voucher screens start. What the books hold beside the known choices never shows. */
export function getRuntimeDefaults(db: DatabaseSync): RuntimeDefaults {
  const read = <Key extends keyof RuntimeDefaults>(key: Key): RuntimeDefaults[Key] => {
    const stored = findSystemSetting(db, key)?.trim()
    return CHOICES[key].find((choice) => choice === stored) ?? CHOICES[key][0]!
  }
  return {
    default_voucher_word: read('default_voucher_word'),
    new_voucher_date_strategy: read('new_voucher_date_strategy'),
    voucher_list_default_status: read('voucher_list_default_status'),
  }
}
