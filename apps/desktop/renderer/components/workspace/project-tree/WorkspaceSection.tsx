/*
 * Draws one workspace: its header and, unless it is collapsed or a drag is on, its sessions in
 * chunks. Whether it is collapsed or shown at full length is kept in shared atoms by workspace id,
 * so it outlives the component. A session to reveal arrives through another atom; the section that
 * holds it opens itself, lengthens its list if need be and then clears the request. When there are
 * no sessions, a note tells why.
 */
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { atom, useAtom, useAtomValue, useSetAtom } from 'jotai'
import { memo, useEffect, useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import { collapsedWorkspacesAtom, longWorkspacesAtom, revealedSessionAtom } from '@/atoms/project-tree'
import { ListChunk, toChunks } from '@/components/entity-list/ListChunk'
import { getWorkspaceDisplayName } from '../workspace-name'
import { ProjectSessionRow } from './ProjectSessionRow'
import { useVisibleSessions } from './use-visible-sessions'
import { WorkspaceHeader } from './WorkspaceHeader'

/** So many sessions stand under a workspace until the user asks for all. */
const PROJECT_SESSION_PREVIEW_LIMIT = 5
/** All may be thousands; only the pieces near the view are drawn. */
const CHUNK_SIZE = 50
/**
 * Gives a chunk a height before its rows are drawn: 50 rows are taken as 50 × 29 = 1450. It has to
 * follow the real row height when the row's style changes.
 */
const ROW_HEIGHT = 29

export interface WorkspaceSectionProps {
  workspace: Workspace
  isActive: boolean
  iconUrl?: string
  /**
   * Worked out by the tree with isOnWindowServer; the section only hands it on to the header.
   */
  hasDataSource: boolean
  /** A workspace of its group is being moved: only the names are shown. */
  isSorting: boolean
  onSelectSession: (workspaceId: string, sessionId: string) => void
  onNewSession: (workspaceId: string) => void
  onOpenInNewWindow: (workspaceId: string) => void
}

/** A workspace with its sessions. */
export const WorkspaceSection = memo(function WorkspaceSection(props: WorkspaceSectionProps) {
  const { workspace, isActive, isSorting } = props
  const { id } = workspace
  const { t } = useTranslation()
  const [isCollapsed, setCollapsed] = useIsIn(collapsedWorkspacesAtom, id)
  const [isLong, setLong] = useIsIn(longWorkspacesAtom, id)
  const { sessions, hasArchived, isAwaited, error } = useVisibleSessions(id)
  const [revealed, setRevealed] = useAtom(revealedSessionAtom)
  // Stays -1 while the request is for another workspace or the session isn't listed yet. The
  // request then waits in the atom, and the effect below acts once the session turns up in the
  // list.
  const place =
    revealed?.workspaceId === id ? sessions.findIndex((each) => each.id === revealed.sessionId) : -1
  useEffect(() => {
    if (place < 0) return
    setCollapsed(false)
    // Places count from 0: a session at 4 is the fifth and already in the preview, one at 5 needs
    // the long list.
    if (place >= PROJECT_SESSION_PREVIEW_LIMIT) setLong(true)
    // Uses the request up, which brings place back to -1. If it stayed, a later shift of the
    // session in the list would open a section the user had closed since.
    setRevealed(null)
  }, [place, setCollapsed, setLong, setRevealed])

  const shown = isLong ? sessions : sessions.slice(0, PROJECT_SESSION_PREVIEW_LIMIT)
  // A drag hides the sessions without touching the stored state, so sections that were open open
  // again after the drop.
  const isHidden = isCollapsed || isSorting
  // The window's own workspace says so over everything.
  const isOutOfReach = !isActive && error !== undefined
  // In the chunk loop below, place is the index of a chunk and hides the session place from above.
  return (
    <section aria-label={getWorkspaceDisplayName(t, workspace)}>
      <WorkspaceHeader
        workspace={workspace}
        isActive={isActive}
        iconUrl={props.iconUrl}
        isCollapsed={isHidden}
        isOutOfReach={isOutOfReach}
        hasDataSource={props.hasDataSource}
        onToggleCollapsed={() => setCollapsed(!isCollapsed)}
        onNewSession={() => {
          // Opens a collapsed section first, so that the new session doesn't start out of sight.
          setCollapsed(false)
          props.onNewSession(id)
        }}
        onOpenInNewWindow={() => props.onOpenInNewWindow(id)}
      />
      {!isHidden && (
        <div data-no-dnd="true" className="flex cursor-default flex-col gap-px pb-1">
          {toChunks(shown, CHUNK_SIZE).map((chunk, place) => (
            <ListChunk key={place} estimatedHeight={chunk.length * ROW_HEIGHT} isKept={place === 0}>
              {() => (
                <div className="flex flex-col gap-px">
                  {chunk.map((session) => (
                    <ProjectSessionRow
                      key={session.id}
                      workspaceId={id}
                      session={session}
                      isInWindow={isActive}
                      onSelect={props.onSelectSession}
                    />
                  ))}
                </div>
              )}
            </ListChunk>
          ))}
          {sessions.length > PROJECT_SESSION_PREVIEW_LIMIT && (
            <button
              type="button"
              aria-expanded={isLong}
              onClick={() => setLong(!isLong)}
              className="h-6 rounded-md pl-7 text-left text-xs text-muted-foreground transition-colors hover:bg-foreground/5 hover:text-foreground"
            >
              {t(isLong ? 'sidebar.collapseDisplay' : 'sidebar.expandDisplay')}
            </button>
          )}
          {sessions.length === 0 && (
            <EmptyNote isAwaited={isAwaited} isOutOfReach={isOutOfReach} hasArchived={hasArchived} />
          )}
        </div>
      )}
    </section>
  )
})

interface EmptyNoteProps {
  isAwaited: boolean
  isOutOfReach: boolean
  hasArchived: boolean
}

/** Stands in place of the sessions. */
function EmptyNote({ isAwaited, isOutOfReach, hasArchived }: EmptyNoteProps) {
  const { t } = useTranslation()
  // Used only when the list is neither awaited nor out of reach: loading goes before an error, and
  // an error before both texts for an empty list.
  const none = hasArchived ? 'session.allArchived' : 'session.noSessionsYet'
  return (
    <p className="flex min-h-6 items-center gap-1.5 pl-7 text-xs text-muted-foreground select-none">
      {isAwaited && <Spinner className="size-3" />}
      {t(isAwaited ? 'common.loading' : isOutOfReach ? 'session.serverOutOfReach' : none)}
    </p>
  )
}

/**
 * Reads and changes whether one id is in a shared set. The derived atom yields a boolean, so a
 * change to another id doesn't draw this section again. It must be memoised, as a new atom on each
 * render would mean a new subscription each time.
 */
function useIsIn(idsAtom: typeof collapsedWorkspacesAtom, id: string) {
  const isIn = useAtomValue(useMemo(() => atom((get) => get(idsAtom).has(id)), [idsAtom, id]))
  const change = useSetAtom(idsAtom)
  // The pair keeps its identity until isIn or id changes; the effect in WorkspaceSection lists the
  // setters as dependencies.
  return useMemo(() => [isIn, (isIn: boolean) => change(id, isIn)] as const, [isIn, change, id])
}
