/*
 * Puts notes with sound, ill-typed and unreadable contents into the user data folder, flushes
 * them, and checks the log row and whether the file is gone. One temporary folder serves as both
 * data paths, so the note lies where the flush looks for it.
 */
import { existsSync, writeFileSync } from 'node:fs'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createTemporaryFolder } from '../../../test/support/temporaryFolder.ts'
import { closeDatabase, getDatabase } from '../../database/connection.ts'
import { createCurrentSchema } from '../../database/schema.ts'
import {
  clearRuntimeContext,
  createNodeRuntimeContext,
  setRuntimeContext,
} from '../../runtime/runtimeContext.ts'
import { flushPendingRestoreLog, getPendingRestoreLogPath } from './pendingRestoreLog.ts'

let folder: string
beforeEach(() => {
  folder = createTemporaryFolder()
  setRuntimeContext(createNodeRuntimeContext({ appDataPath: folder, userDataPath: folder }))
  createCurrentSchema(getDatabase())
})
afterEach(() => {
  closeDatabase()
  clearRuntimeContext()
})

/**
 * Left without its closing brace, so that a case can add `backupMode`. When the note has none,
 * JSON drops the undefined value and only the brace follows.
 */
const DETAILS =
  '{"state":"recovery_required","errorCode":"LEGACY_RESTORE_UNVERIFIED","compensation":"manual_review_required"'

test.each([
  [
    '{"ledgerId":3,"userId":1,"username":" admin ","targetId":9,"backupMode":"full"}',
    {
      ledger_id: 3,
      user_id: 1,
      username: 'admin',
      target_id: '9',
      details_json: `${DETAILS},"backupMode":"full"}`,
    },
  ],
  [
    '{"ledgerId":"3","userId":1.5,"username":7,"targetId":"9"}',
    { ledger_id: null, user_id: null, username: null, target_id: null, details_json: `${DETAILS}}` },
  ],
  ['null', undefined],
  ['not JSON', undefined],
])('a note of a restore is logged once: %s', (note, row) => {
  const path = getPendingRestoreLogPath(folder)
  writeFileSync(path, note)
  flushPendingRestoreLog()
  // After a success the file is gone, so this second call must not add another row. A note that
  // cannot be understood, or is just `null`, is passed over both times and stays where it is.
  flushPendingRestoreLog()
  const rows = getDatabase().prepare('SELECT * FROM operation_logs').all()
  expect(rows).toEqual(
    row
      ? [
          expect.objectContaining({
            ...row,
            module: 'backup',
            action: 'restore_legacy_unverified',
            target_type: 'legacy_restore',
          }),
        ]
      : [],
  )
  expect(existsSync(path)).toBe(row === undefined)
})
