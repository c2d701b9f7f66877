import type { SessionContext } from './session-context'

/** What a window shows. Several people look at several sessions of one workspace. */
export interface View {
  workspaceId: string
  sessionId: string
}

type Views = Pick<SessionContext, 'viewedSessions'>

export function isViewed({ viewedSessions }: Views, sessionId: string): boolean {
  return [...viewedSessions.values()].some((view) => view.sessionId === sessionId)
}

/** The one that somebody turned to last. */
export function getLastViewed({ viewedSessions }: Views, workspaceId: string): string | undefined {
  return [...viewedSessions.values()].findLast((view) => view.workspaceId === workspaceId)?.sessionId
}

/** Whoever is gone looks at nothing. */
export function endViewing({ viewedSessions }: Views, clientId: string): void {
  viewedSessions.delete(clientId)
}
