/*
 * Gathers what a section needs to list its sessions: those neither hidden nor archived, whether
 * some are archived, whether the list is still awaited, and an error. Narrow derived atoms pick
 * out the one workspace.
 */
import { atom, useAtomValue } from 'jotai'
import { useMemo } from 'react'
import type { SessionMeta } from '@/atoms/session-meta'
import { workspaceSessionsAtom } from '@/atoms/sessions'
import {
  workspaceSessionSnapshotLoadingIdsAtom,
  ownListAwaitedAtom,
  windowWorkspaceIdAtom,
} from '@/atoms/window-state'
import { getWorkspaceSessionMetas } from '@/atoms/workspace-sessions'

interface VisibleSessions {
  sessions: SessionMeta[]
  hasArchived: boolean
  isAwaited: boolean
  error?: string
}

/** What the sidebar lists of a workspace. Changes in the others draw nothing here. */
export function useVisibleSessions(workspaceId: string): VisibleSessions {
  const state = useAtomValue(
    useMemo(() => atom((get) => get(workspaceSessionsAtom).get(workspaceId)), [workspaceId]),
  )
  // The window's own workspace has a loading flag of its own; the others are looked up in a set of
  // ids.
  const isAwaited = useAtomValue(
    useMemo(
      () =>
        atom((get) =>
          get(windowWorkspaceIdAtom) === workspaceId
            ? get(ownListAwaitedAtom)
            : get(workspaceSessionSnapshotLoadingIdsAtom).has(workspaceId),
        ),
      [workspaceId],
    ),
  )
  return useMemo(() => {
    const listed = state ? getWorkspaceSessionMetas(new Map([[workspaceId, state]]), workspaceId) : []
    const shown = listed.filter(({ hidden }) => !hidden)
    const sessions = shown.filter(({ isArchived }) => !isArchived)
    // Hidden sessions don't count as archived: of five listed, with one hidden and one archived,
    // four are shown and three remain, so 3 < 4 gives true.
    return { sessions, hasArchived: sessions.length < shown.length, isAwaited, error: state?.error }
  }, [state, workspaceId, isAwaited])
}
