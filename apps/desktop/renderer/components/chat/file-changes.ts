import type { ActivityItem } from '@lumet/ui/chat/turn-types'
import type { FileChange } from '@lumet/ui/overlays/file-change'

type Input = Record<string, unknown>

/** The first that is a text with something in it. */
const textOf = (...values: unknown[]): string =>
  values.find((value): value is string => typeof value === 'string' && value !== '') ?? ''

const recordsOf = (value: unknown): Input[] =>
  Array.isArray(value) ? value.map((item) => (item ?? {}) as Input) : []

/** Agents name the same file now as a whole path and now from the folder in which they work. */
function nameInFolder(path: string, folder: string): string {
  const rest = path.slice(folder.length)
  const isInside = folder !== '' && path.startsWith(folder) && /^[/\\]/.test(rest)
  return (isInside ? rest.slice(1) : path).replace(/^\.[/\\]/, '')
}

/** What the steps of a turn changed in files, in the order in which it happened. */
export function collectFileChangesFromActivities(
  activities: readonly ActivityItem[],
  workingFolder = '',
): FileChange[] {
  return activities.flatMap((activity) => {
    const { id, toolName, toolInput: input, status, content, error } = activity
    if (!input || (toolName !== 'Edit' && toolName !== 'Write')) return []
    const filePath = nameInFolder(textOf(input.file_path, input.path), workingFolder) || 'unknown'
    const isOpen = status === 'running' || status === 'pending'
    const shared: FileChange = {
      id,
      filePath,
      toolType: toolName,
      original: '',
      modified: '',
      ...(error && { error }),
      ...(isOpen && { isOpen }),
      ...(input.replace_all === true && { isEverywhere: true }),
    }
    if (toolName === 'Edit') return readEdits(input, shared)
    const replacesFile = content?.startsWith('Replaced ')
    return [{ ...shared, modified: textOf(input.content), ...(replacesFile && { replacesFile }) }]
  })
}

/** Tools name their edits in four ways; `old_text` is that of our own engine. */
function readEdits(input: Input, shared: FileChange): FileChange[] {
  if (Array.isArray(input.changes)) {
    return recordsOf(input.changes).map(({ path, diff }) => {
      const filePath = textOf(path) || 'unknown'
      return { ...shared, id: `${shared.id}-${filePath}`, filePath, unifiedDiff: textOf(diff) || undefined }
    })
  }
  const edits = recordsOf(input.edits)
  if (edits.length === 0) {
    const original = textOf(input.old_string, input.oldText, input.old_text)
    return [{ ...shared, original, modified: textOf(input.new_string, input.newText, input.new_text) }]
  }
  return edits.map(({ oldText, newText }, i) => ({
    ...shared,
    id: edits.length === 1 ? shared.id : `${shared.id}:${i}`,
    original: textOf(oldText),
    modified: textOf(newText),
  }))
}

export function getFirstFileChangeIdForActivity(
  activityId: string,
  changes: readonly FileChange[],
): string | undefined {
  const isOwn = ({ id }: FileChange) => id.startsWith(`${activityId}:`) || id.startsWith(`${activityId}-`)
  return (changes.find(({ id }) => id === activityId) ?? changes.find(isOwn))?.id
}
