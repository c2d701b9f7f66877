export type ProcessKind = 'main' | 'page' | 'command-line'

/** Told from the mark that the desktop shell puts on its processes; code without process information is a page. */
export function getProcessKind(): ProcessKind {
  if (typeof process === 'undefined' || !process.versions?.node) return 'page'
  const mark = (process as { type?: string }).type
  if (mark === 'browser') return 'main'
  return mark === 'renderer' || mark === 'worker' ? 'page' : 'command-line'
}
