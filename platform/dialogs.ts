import type { AppWindow } from './windows.ts'

export interface FileFilter {
  name: string
  /** Without the dot; "*" admits every file. */
  extensions: string[]
}

export interface OpenFileOptions {
  title?: string
  defaultPath?: string
  filters?: FileFilter[]
}

export interface ChooseFolderOptions {
  title?: string
  defaultPath?: string
  canCreateFolder?: boolean
}

export interface SaveFileOptions {
  title?: string
  defaultPath?: string
  filters?: FileFilter[]
  /** An existing file is refused instead of being replaced: for who never writes over one. */
  mustBeNew?: boolean
}

export interface MessageBoxOptions {
  type: 'info' | 'warning' | 'error' | 'question'
  title: string
  message: string
  buttons: string[]
  /** Index of the button that Enter presses; the first when absent. */
  defaultId?: number
  /** Index that Escape and closing answer; the first when absent. */
  cancelId?: number
}

/**
 * Dialogs cover the asking window when it still exists and stand free otherwise. A closed dialog counts as
 * cancelled and answers null. They are no windows: closing one never ends the application.
 *
 * A default path may name a folder, a file in one, or a file alone, which then belongs to the documents. Where new
 * folders are allowed, a proposed folder that doesn't exist yet is made once it, or a file in it, is chosen.
 */
export interface Dialogs {
  /** Works before any window exists; without a display the text goes to standard error. */
  showError(title: string, message: string): Promise<void>
  /** The index of the pressed button. */
  showMessage(owner: AppWindow | null, options: MessageBoxOptions): Promise<number>
  openFile(owner: AppWindow | null, options: OpenFileOptions): Promise<string | null>
  chooseFolder(owner: AppWindow | null, options: ChooseFolderOptions): Promise<string | null>
  /** Asks before an existing file is replaced, and answers only a path of the wanted type that may be written. */
  saveFile(owner: AppWindow | null, options: SaveFileOptions): Promise<string | null>
  /** Asks for a new password: hidden, typed twice, not empty. */
  askNewPassword(options: { title: string; message: string }): Promise<string | null>
}
