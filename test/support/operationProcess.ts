// A process of its own that runs one file operation: node operationProcess.ts <database> <identity> <moment>.
// It ends itself without warning at the given moment, or holds still in the middle of its work.
import { writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import {
  fileOperationArtifactRecovery,
  prepareFileOperationArtifact,
} from '../../main/services/operations/fileOperationArtifact.ts'
import { FileOperationJournal } from '../../main/services/operations/fileOperationJournal.ts'
import { FileOperationLifecycle } from '../../main/services/operations/fileOperationLifecycle.ts'

export type OperationMoment = 'held' | 'prepared' | 'committed'

const [databasePath, identityJson, moment] = process.argv.slice(2) as [string, string, OperationMoment]
const identity = JSON.parse(identityJson)
const db = new DatabaseSync(databasePath, { timeout: 5000 })
const journal = new FileOperationJournal(databasePath)

function reach(reached: OperationMoment): void {
  if (reached !== moment) return
  if (moment !== 'held') process.kill(process.pid, 'SIGKILL')
  writeFileSync(1, 'held\n')
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 60_000)
}

new FileOperationLifecycle(journal, db).execute(
  identity,
  { ...fileOperationArtifactRecovery, complete: () => reach('committed') },
  (lease) => {
    const write = (staging: string) => {
      writeFileSync(join(staging, 'package'), 'content')
      reach('held')
    }
    prepareFileOperationArtifact(journal, lease, identity.operationId, dirname(databasePath), write)
    reach('prepared')
  },
  () => {
    db.exec(`INSERT INTO operation_logs (module, action) VALUES ('backup', 'create')`)
    return { rows: 1 }
  },
)
