import type { FileAttachment } from '@lumet/shared/utils/file-attachments'

/** What the window's root tells the pages and composers that show a session. */
export interface PageEvents {
  /** What a chat's composer holds has changed: this is the whole of it. */
  'lumet:restore-input': { sessionId: string; text: string; attachments: FileAttachment[] }
  /** The user wants its agent to stop. */
  'lumet:session-stopped': { sessionId: string }
  'lumet:compaction-complete': { sessionId: string }
  'lumet:focus-input': { sessionId?: string }
  /** As if it were typed where the caret is. */
  'lumet:insert-text': { text: string; sessionId?: string }
  'lumet:submit-input': { sessionId?: string }
  /** Files pasted while no text field had the focus. */
  'lumet:paste-files': { files: File[]; sessionId?: string }
  'lumet:approve-plan': PlanApproval
  /** The conversation is compacted first. */
  'lumet:approve-plan-with-compact': PlanApproval
  /** The name that was typed for a label that isn't there, and where. */
  'lumet:add-label': { name: string; x: number; y: number }
  'open-sql-editor': { workspaceId: string }
  /** Copies of sessions have arrived in another workspace. */
  'lumet:sessions-sent': { workspaceId: string }
}

export interface PlanApproval {
  sessionId?: string
  planPath?: string
  /** That of the plan which the user saw. */
  planId?: string
  /** What is typed in the composer goes along, unless this is false. */
  includeDraftInput?: boolean
  source?: string
}

export function dispatchPageEvent<Name extends keyof PageEvents>(name: Name, detail: PageEvents[Name]): void {
  window.dispatchEvent(new CustomEvent(name, { detail }))
}

/** Gives back its undo. */
export function onPageEvent<Name extends keyof PageEvents>(
  name: Name,
  callback: (detail: PageEvents[Name]) => void,
): () => void {
  const listener = (event: Event) => callback((event as CustomEvent<PageEvents[Name]>).detail)
  window.addEventListener(name, listener)
  return () => window.removeEventListener(name, listener)
}
