/** A folder as the file list shows it. The names are unsorted: the page sorts them. */
export interface FolderListing {
  path: string
  folders: string[]
  files: string[]
  /** The folder doesn't exist yet; choosing it, or a file in it, makes it. */
  isMissing: boolean
}

export interface FileDetails {
  sizeBytes: number
  modifiedMs: number
}

export interface Place {
  label: string
  icon: 'documents' | 'home' | 'drive'
  path: string
}

/** What the page of a file dialog starts with. */
export interface FileJob {
  mode: 'open' | 'folder' | 'save'
  title: string
  places: Place[]
  /** One label for each file type to choose from; empty when every file will do. */
  filterLabels: string[]
  canCreateFolder: boolean
  /** Where the dialog starts; the list comes as the answer to its first question. */
  folder: string
  fileName: string
}

/** An entry of the list by its exact name, or what the user typed: a name or a path. */
export type Target = { name: string } | { text: string }

/** What the page asks the main process; `folder` is the shown one, `filter` the index of the file type. */
export type FileQuestion =
  | { kind: 'start' }
  | { kind: 'go'; folder: string; target: Target; filter: number }
  | { kind: 'choose'; folder: string; target: Target; filter: number; replace: string | null }
  | { kind: 'newFolder'; folder: string; name: string }
  | { kind: 'details'; folder: string; names: string[] }

export type FileReply =
  | { kind: 'listing'; listing: FolderListing }
  | { kind: 'refused'; message: string }
  /** The chosen file exists: choosing it again with `replace` set to this path replaces it. */
  | { kind: 'exists'; path: string; name: string }
  | { kind: 'details'; details: (FileDetails | null)[] }
  | { kind: 'chosen'; path: string }
