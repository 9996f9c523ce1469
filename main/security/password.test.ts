/*
 * Checks stored passwords from both ends: the text that hashing produces and the outcome of
 * verifying against it. One hash, made with a random salt when the module loads, is shared by the
 * tests.
 */
import { expect, test } from 'vitest'
import { hashPassword, isPlainTextPassword, verifyPassword } from './password.ts'

const hash = hashPassword('账簿 2025')

test('stores a salted hash, and nothing for an account without a password', () => {
  // 16 salt bytes give 22 base64 characters plus ==, and 64 key bytes give 86 plus ==.
  expect(hash).toMatch(/^scrypt\$[\w+/]{22}==\$[\w+/]{86}==$/)
  expect(hashPassword('账簿 2025')).not.toBe(hash)
  expect(hashPassword('')).toBe('')
})

// Made by another implementation of the same derivation: a changed cost would lock every user out.
const KNOWN =
  'scrypt$MDEyMzQ1Njc4OWFiY2RlZg==$' +
  'YjOzUY2VFY37r4JM43tRM6U7BjOFy+MHKdWtJe9HoAG+hcSudcydCfin5EYVtdVgNxxpG/DECXbbFo7nIdLzIA=='

// Text after a third $ is ignored. A key short of one character decodes to 63 bytes and must fail
// by its length, since timingSafeEqual throws on unequal lengths.
test.each<[string, string, boolean, boolean]>([
  ['账簿 2025', hash, true, false],
  ['账簿 2026', hash, false, false],
  ['', hash, false, false],
  ['账簿 2025', `${hash}$later`, true, false],
  ['账簿 2025', hash.replace(/.(?==+$)/, ''), false, false],
  ['known', KNOWN, true, false],
  ['', '', true, false],
  ['x', '', false, false],
  ['Abc', 'Abc', true, true],
  ['abc', 'Abc', false, false],
  ['Abc ', 'Abc', false, false],
  ['scrypt$$key', 'scrypt$$key', true, true],
])('verifies %j against %j', (password, stored, valid, needsUpgrade) => {
  expect(verifyPassword(password, stored)).toEqual({ valid, needsUpgrade })
})

test('tells plain text from what is stored today', () => {
  expect(['', hash, 'Abc', 'scrypt$salt'].map(isPlainTextPassword)).toEqual([false, false, true, true])
})
