export type ApplicationPath = 'appData' | 'userData' | 'documents' | 'temp' | 'executable'

/** The browser, or one of its helper processes, is gone. What the browser does not tell is null. */
export interface ChildProcessGone {
  type: string | null
  reason: string | null
  exitCode: number | null
  serviceName: string | null
  name: string | null
}

/** The running desktop application: its places, its moments and its end. */
export interface Application {
  readonly isDevelopment: boolean
  readonly isPackaged: boolean
  /** The whole argument list of the process, the executable first. */
  readonly argv: readonly string[]
  getPath(name: ApplicationPath): string
  /** Replaces a folder before the application is ready; every later reader sees the replaced one. */
  setPath(name: 'appData' | 'userData', path: string): void
  whenReady(): Promise<void>
  onAllWindowsClosed(listener: () => void): void
  onChildProcessGone(listener: (gone: ChildProcessGone) => void): void
  /** Closes what is open and ends the process. */
  quit(): void
  /** Ends the process at once. */
  exit(code: number): void
  /** Starts the application again with these arguments once this process has ended. */
  relaunch(args: readonly string[]): void
  /** Opens a folder in the system's file manager; answers an error text, empty on success. */
  openFolder(path: string): Promise<string>
}
