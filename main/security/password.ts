import { randomBytes, scryptSync, timingSafeEqual } from 'node:crypto'

export interface PasswordVerification {
  valid: boolean
  /** The password matched a value that an older release stored as plain text: store its hash instead. */
  needsUpgrade: boolean
}

const HASH_PREFIX = 'scrypt'
const SALT_LENGTH = 16
const SCRYPT_KEY_LENGTH = 64
// Not part of the stored value: changing them would lock everybody out.
const SCRYPT_COST = { N: 16384, r: 8, p: 1 }

/** The value to store for a password. An account without a password stores the empty text. */
export function hashPassword(password: string): string {
  if (password === '') return ''
  const salt = randomBytes(SALT_LENGTH)
  return encodeHash(salt, deriveKey(password, salt))
}

/**
 * Locks an account until an administrator sets a password: no password has a key of zeros, while an empty or a plain
 * text would be one.
 */
export const LOCKED_PASSWORD_HASH = encodeHash(Buffer.alloc(SALT_LENGTH), Buffer.alloc(SCRYPT_KEY_LENGTH))

export function verifyPassword(password: string, stored: string): PasswordVerification {
  if (stored === '') return { valid: password === '', needsUpgrade: false }
  const hash = decodeHash(stored)
  if (!hash) {
    const valid = password === stored
    return { valid, needsUpgrade: valid }
  }
  const valid =
    hash.key.length === SCRYPT_KEY_LENGTH && timingSafeEqual(deriveKey(password, hash.salt), hash.key)
  return { valid, needsUpgrade: false }
}

/** Whether an older release stored this value as plain text. */
export function isPlainTextPassword(stored: string): boolean {
  return stored !== '' && !decodeHash(stored)
}

function deriveKey(password: string, salt: Buffer): Buffer {
  return scryptSync(password, salt, SCRYPT_KEY_LENGTH, SCRYPT_COST)
}

function encodeHash(salt: Buffer, key: Buffer): string {
  return [HASH_PREFIX, salt.toString('base64'), key.toString('base64')].join('$')
}

function decodeHash(stored: string): { salt: Buffer; key: Buffer } | undefined {
  const [prefix, salt, key] = stored.split('$')
  if (prefix !== HASH_PREFIX || !salt || !key) return undefined
  return { salt: Buffer.from(salt, 'base64'), key: Buffer.from(key, 'base64') }
}
