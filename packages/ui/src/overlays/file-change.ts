/** One change that the agent made to a file. */
export interface FileChange {
  /** Unique within its list. */
  id: string
  filePath: string
  toolType: 'Edit' | 'Write'
  /** Empty for a new file. */
  original: string
  modified: string
  /** There was a file before, of which nobody knows the text. */
  replacesFile?: boolean
  /** It was made wherever the text stands in the file. */
  isEverywhere?: boolean
  /** A ready diff in place of the two texts. */
  unifiedDiff?: string
  error?: string
  /** Not made yet: the agent may still wait for a permission. */
  isOpen?: boolean
}

export interface FileSection {
  key: string
  filePath: string
  changes: FileChange[]
}

/** Each change by itself, or all changes of a file together. */
export function groupChanges(changes: FileChange[], consolidated: boolean): FileSection[] {
  if (!consolidated) {
    return changes.map((change, index) => ({
      key: `${index} ${change.id}`,
      filePath: change.filePath,
      changes: [change],
    }))
  }
  const sections = new Map<string, FileSection>()
  for (const change of changes) {
    const { filePath } = change
    const section = sections.get(filePath) ?? { key: filePath, filePath, changes: [] }
    section.changes.push(change)
    sections.set(filePath, section)
  }
  return [...sections.values()]
}
