/*
 * Decides what is shown large for one step of a turn, for its file changes or for the whole turn.
 * Both ways to a diff collect the changes of the whole turn, so a diff opened from one step also
 * holds those of the others. Undefined means that there is no change to show.
 */
import { formatTurnAsMarkdown } from '@lumet/ui/chat/format-turn'
import { nameShownFiles } from '@lumet/ui/chat/name-shown-files'
import type { ActivityItem, AssistantTurn } from '@lumet/ui/chat/turn-types'
import type { FileChange } from '@lumet/ui/overlays/file-change'
import { collectFileChangesFromActivities, getFirstFileChangeIdForActivity } from './file-changes'

export interface MultiDiffOverlayState {
  type: 'multi-diff'
  changes: FileChange[]
  /** All changes of a file together. */
  consolidated: boolean
  /**
   * Set when the diff is opened from one activity, and left out when it is opened for the turn.
   */
  focusedChangeId?: string
}

export interface MarkdownOverlayState {
  type: 'markdown'
  content: string
  shownFiles?: ReturnType<typeof nameShownFiles>
  /** Its source instead of the document. */
  forceCodeView?: boolean
}

/** What is shown large above a conversation. */
export type OverlayState =
  { type: 'activity'; activity: ActivityItem } | MultiDiffOverlayState | MarkdownOverlayState

export function overlayOfActivity(
  turn: AssistantTurn,
  activity: ActivityItem,
  workingFolder?: string,
): OverlayState | undefined {
  const { id, toolName, toolInput } = activity
  // `file_path` wins where both are given. The input is not typed as text, hence the check before
  // the pattern is tried.
  const path = toolInput?.file_path ?? toolInput?.path
  // Writing 'notes.MD' shows the activity itself, while an Edit of the same file leads to the
  // diff.
  const isDocument = toolName === 'Write' && typeof path === 'string' && /\.(md|txt)$/i.test(path)
  if ((toolName !== 'Edit' && toolName !== 'Write') || isDocument) return { type: 'activity', activity }
  const changes = collectFileChangesFromActivities(turn.activities, workingFolder)
  if (changes.length === 0) return undefined
  const focusedChangeId = getFirstFileChangeIdForActivity(id, changes)
  return { type: 'multi-diff', changes, consolidated: false, focusedChangeId }
}

export function overlayOfChanges(turn: AssistantTurn, workingFolder?: string): OverlayState | undefined {
  const changes = collectFileChangesFromActivities(turn.activities, workingFolder)
  return changes.length > 0 ? { type: 'multi-diff', changes, consolidated: true } : undefined
}

/**
 * The content is made from the whole turn, but the files are named by the text of the response
 * alone, which is empty where there is none.
 */
export function overlayOfTurn(turn: AssistantTurn): OverlayState {
  const { text = '', shownFiles } = turn.response ?? {}
  return {
    type: 'markdown',
    content: formatTurnAsMarkdown(turn),
    shownFiles: nameShownFiles(text, shownFiles),
  }
}
