// Told once, when the page loads.
const name = globalThis.navigator?.platform?.toLowerCase() ?? ''

export const isMac = name.includes('mac')
export const isWindows = name.includes('win')
export const isLinux = name.includes('linux')
export const PATH_SEP = isWindows ? '\\' : '/'

export function getFileManagerName(): string {
  if (isMac) return 'Finder'
  return isWindows ? 'Explorer' : 'File Manager'
}
