import { createContext } from 'react'

/** The id of the workspace tab that holds a page; null outside every tab. */
export const WorkspaceTab = createContext<string | null>(null)
