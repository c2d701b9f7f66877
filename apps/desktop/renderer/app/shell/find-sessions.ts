/*
 * Finds sessions by title over all workspaces and hands each one back with its workspace, leaving
 * out hidden and archived ones. A workspace without a loaded list counts as empty.
 */
import { asSearched } from '@lumet/core/plain-signs'
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { compareSessionsByActivityDesc, type SessionMeta } from '@/atoms/session-meta'
import { getSessionTitle } from '@/lib/sessions/session-title'

export const MAX_RESULTS = 12

export interface SessionSearchResult {
  session: SessionMeta
  workspace: Workspace
}

/** The sessions of all workspaces whose title holds the text, the most recent first; without a text, any. */
export function findSessions(
  workspaces: Workspace[],
  lists: ReadonlyMap<string, SessionMeta[]>,
  query: string,
): { shown: SessionSearchResult[]; hasMore: boolean } {
  // Text and titles take the same form before they are compared, so " OLD" finds Old.
  const text = asSearched(query.trim())
  const found = workspaces
    .flatMap((workspace) =>
      (lists.get(workspace.id) ?? [])
        .filter(({ hidden, isArchived }) => !hidden && !isArchived)
        .filter((session) => !text || asSearched(getSessionTitle(session)).includes(text))
        .map((session) => ({ session, workspace })),
    )
    .sort((a, b) => compareSessionsByActivityDesc(a.session, b.session))
  // With 13 matches, 12 are shown and hasMore is true; with exactly 12 it is false.
  return { shown: found.slice(0, MAX_RESULTS), hasMore: found.length > MAX_RESULTS }
}
