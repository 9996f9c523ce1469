import { useState } from 'react'
import type { StandardType } from '../../../shared/accountingStandards.ts'
import type {
  CustomTopLevelSubjectTemplate,
  IndependentCustomSubjectTemplate,
  StandardTemplateSummary,
  TopLevelSubjectReference,
} from '../../../shared/contracts/subjectTemplates.ts'
import { createEmptyTemplate } from '../../../shared/subjects/subjectTemplateRules.ts'
import { bridge } from '../../state/requests/bridge.ts'
import { useLatestRequest } from '../../state/requests/latestRequest.ts'

export const EMPTY_CUSTOM_TEMPLATE: Record<StandardType, CustomTopLevelSubjectTemplate> = {
  enterprise: createEmptyTemplate('enterprise'),
  npo: createEmptyTemplate('npo'),
}

const NO_REFERENCES: Record<StandardType, TopLevelSubjectReference[]> = { enterprise: [], npo: [] }

/** Everything that the page shows of the standards and their templates. */
export function useTemplates(onFailure: (error: unknown) => void) {
  const [isRefreshing, setRefreshing] = useState(false)
  const summaries = useAnswer<StandardTemplateSummary[]>([], () => bridge.api.ledger.standardTemplates())
  const topLevel = useAnswer(EMPTY_CUSTOM_TEMPLATE, () =>
    readBoth((standardType) => bridge.api.settings.subjectTemplate(standardType)),
  )
  const references = useAnswer(NO_REFERENCES, () =>
    readBoth((standardType) => bridge.api.settings.subjectTemplateReference(standardType)),
  )
  const independent = useAnswer<IndependentCustomSubjectTemplate[]>([], () =>
    bridge.api.settings.customTemplates(),
  )

  /** What arrives is shown, whatever happens to the rest. */
  async function refreshAll() {
    setRefreshing(true)
    try {
      await Promise.all([summaries, topLevel, references, independent].map(({ load }) => load()))
    } catch (error) {
      onFailure(error)
    } finally {
      setRefreshing(false)
    }
  }

  /**
   * Opens an editor on what the books hold now: on an older reading, its save would undo what was changed since. Rows
   * that were typed in it and not saved stay while that is the same.
   */
  async function openCurrent({ load }: typeof topLevel | typeof independent, open: () => void) {
    try {
      await load({ keepsSame: true })
    } catch (error) {
      return onFailure(error)
    }
    open()
  }

  return { summaries, topLevel, references, independent, isRefreshing, refreshAll, openCurrent }
}

export type Templates = ReturnType<typeof useTemplates>

async function readBoth<Value>(
  read: (standardType: StandardType) => Promise<Value>,
): Promise<Record<StandardType, Value>> {
  const [enterprise, npo] = await Promise.all([read('enterprise'), read('npo')])
  return { enterprise, npo }
}

/** The answer to the last request; an older one that comes late is dropped. */
function useAnswer<Value>(none: Value, read: () => Promise<Value>) {
  const [answer, setAnswer] = useState<{ value: Value } | null>(null)
  const begin = useLatestRequest()
  return {
    value: answer ? answer.value : none,
    isLoaded: answer !== null,
    /** With `keepsSame` an answer that says nothing new leaves the last one standing. */
    async load({ keepsSame = false } = {}) {
      const counts = begin()
      const value = await read()
      if (!counts()) return
      const isKept = (last: Value) => keepsSame && JSON.stringify(last) === JSON.stringify(value)
      setAnswer((last) => (last && isKept(last.value) ? last : { value }))
    },
  }
}
