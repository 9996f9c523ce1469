// Finds the program with which the tests read PDFs, or installs it where that is possible.
import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { stopWith } from './prepare.mjs'
import { aptInstall } from './setup/apt.mjs'
import { planPdfTools } from './setup/decisions.mjs'
import { withPreparationLock } from './setup/lock.mjs'

const makePlan = () =>
  planPdfTools({
    isInstalled: spawnSync('pdftotext', ['-v']).error === undefined,
    platform: process.platform,
    isRoot: process.getuid?.() === 0,
    hasApt: existsSync('/usr/bin/apt-get'),
  })

const plan = makePlan()
if (plan.action === 'stop') stopWith(new Error(plan.message))
if (plan.action === 'apt')
  await withPreparationLock(async () => {
    if (makePlan().action === 'apt') await aptInstall(['poppler-utils'])
  }).catch(stopWith)
