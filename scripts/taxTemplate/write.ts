// Writes the blank tax declaration form anew, after a change of its lines or look: node scripts/taxTemplate/write.ts

import { resolve } from 'node:path'
import { TAX_TEMPLATE_PATH } from '../../main/services/reporting/tax/taxTemplatePaths.ts'
import { buildTemplate } from './buildTemplate.ts'

await buildTemplate().xlsx.writeFile(resolve(import.meta.dirname, '../..', TAX_TEMPLATE_PATH))
