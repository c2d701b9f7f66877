/*
 * Turns the shared map of managed sessions into what callers ask of it: a sorted list, a folder,
 * the sessions at work and their number. Each call walks the map afresh, so nothing here can grow
 * old. The count is taken from the active list, so both follow one rule for what is at work.
 */
import type { ActiveSessionInfo } from '@lumet/shared/protocol/session-requests'
import { getSessionPath as getFolder } from '@lumet/shared/sessions/session-folders'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { isUnresolvedOrvanCanonicalMirror } from './engine-sessions/mirrored-sessions'
import { followWorkspaces } from './followed-workspaces'
import { isAskingUser } from './requests/permission-answers'
import type { SessionContext } from './session-context'
import { compareManagedSessionsByActivityDesc, managedToSession } from './session-projection'

/** Without messages, the newest activity first. */
export function getSessions(context: SessionContext, workspaceId?: string): Session[] {
  // Comes before the map is read, so that what it changes there is already in this answer.
  followWorkspaces(context)
  // In these workspaces even unresolved mirrors stay listed; elsewhere they are left out.
  const { unreachable } = context.engineMirror
  return [...context.sessions.values()]
    .filter(({ workspace }) => !workspaceId || workspace.id === workspaceId)
    .filter((managed) => unreachable.has(managed.workspace.id) || !isUnresolvedOrvanCanonicalMirror(managed))
    .sort(compareManagedSessionsByActivityDesc)
    .map((managed) => managedToSession(managed, isAskingUser(context, managed.id) ? { isAsking: true } : {}))
}

export function getSessionPath({ sessions }: SessionContext, sessionId: string): string | null {
  // A former id is found too. The path is built from `managed.id`, so it names the present folder
  // and not the one asked for.
  const managed = sessions.get(sessionId)
  return managed ? getFolder(managed.workspace.rootPath, managed.id) : null
}

/** The sessions that are at work. */
export function getActiveSessionsInfo({ sessions }: SessionContext): ActiveSessionInfo[] {
  return [...sessions.values()]
    .filter(({ isProcessing }) => isProcessing)
    .map(({ id, workspace, name, stopRequested, triggeredBy, lastMessageAt }) => ({
      sessionId: id,
      workspaceId: workspace.id,
      workspaceName: workspace.name,
      title: name || undefined,
      status: stopRequested ? 'idle' : 'processing',
      triggeredBy: triggeredBy && {
        automationName: triggeredBy.automationName ?? 'Unknown',
        timestamp: triggeredBy.timestamp ?? 0,
      },
      createdAt: lastMessageAt,
    }))
}

/**
 * Includes a session that was asked to stop, until its `isProcessing` is off: one running and one
 * stopping give 2, though the second is listed as idle.
 */
export function getActiveSessionCount(context: SessionContext, workspaceId: string): number {
  return getActiveSessionsInfo(context).filter((session) => session.workspaceId === workspaceId).length
}
