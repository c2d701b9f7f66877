/** Requests that a server sends to a client: things that must happen where the user sits. */
export const CLIENT_OPEN_EXTERNAL = 'client:openExternal'
export const CLIENT_OPEN_PATH = 'client:openPath'
export const CLIENT_SHOW_IN_FOLDER = 'client:showItemInFolder'
export const CLIENT_CONFIRM_DIALOG = 'client:confirmDialog'
export const CLIENT_OPEN_FILE_DIALOG = 'client:openFileDialog'

/** What every desktop window offers in its handshake. */
export const LOCAL_CLIENT_CAPABILITIES = [
  CLIENT_OPEN_EXTERNAL,
  CLIENT_OPEN_PATH,
  CLIENT_SHOW_IN_FOLDER,
  CLIENT_CONFIRM_DIALOG,
  CLIENT_OPEN_FILE_DIALOG,
] as const

export interface ConfirmDialogSpec {
  type?: 'none' | 'info' | 'error' | 'question' | 'warning'
  buttons?: string[]
  defaultId?: number
  cancelId?: number
  title?: string
  message: string
  detail?: string
}

export interface ConfirmDialogResult {
  /** Index of the chosen button. */
  response: number
}

export interface FileDialogSpec {
  title?: string
  defaultPath?: string
  filters?: { name: string; extensions: string[] }[]
  properties?: ('openFile' | 'openDirectory' | 'multiSelections' | 'createDirectory')[]
}

export interface FileDialogResult {
  canceled: boolean
  filePaths: string[]
}

export interface OpenPathResult {
  /** The operating system's error text when opening failed. */
  error?: string
}
