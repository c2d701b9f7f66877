// What clients get of the files on the server's machine.

export interface FileSearchResult {
  name: string
  path: string
  type: 'file' | 'directory'
  /** From the folder that was searched, with slashes on every system. */
  relativePath: string
}

export interface DirectoryListingResult {
  currentPath: string
  /** Null at the root. */
  parentPath: string | null
  /** From the root down to the folder itself. */
  breadcrumbs: { name: string; path: string }[]
  /** The server's, not the client's. */
  platform: string
  truncated: boolean
  /** Before the list was cut. */
  totalEntries: number
  /** Folders only. */
  entries: { name: string; path: string; isSymlink: boolean }[]
}

/** As much of a text file as was asked for. */
export interface FileStart {
  text: string
  isWhole: boolean
}
