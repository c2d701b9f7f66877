import type { SessionCommand } from '@lumet/shared/protocol/session-commands'
import type { CreateSessionOptions } from '@lumet/shared/protocol/session-requests'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { findLastFinalMessageId } from '@/atoms/session-meta'
import { updateSessionAtom } from '@/atoms/session-writes'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { holdSession } from './hold-session'
import type { Root } from './root'
import { forgetSession } from './session-events'

/** What the user changes about a session. It shows at once; the server's events correct it if need be. */
export function createSessionActions(root: Root) {
  const { api, store, view } = root

  const change = (
    id: string,
    command: SessionCommand,
    fields: Partial<Session> | ((session: Session) => Partial<Session>),
  ) => {
    store.set(
      updateSessionAtom,
      id,
      (session) => session && { ...session, ...(typeof fields === 'function' ? fields(session) : fields) },
    )
    api.sessionCommand(id, command).catch((error: unknown) => {
      console.error(`[App] Session command ${command.type} failed:`, error)
    })
  }

  return {
    onFlagSession: (id: string) => change(id, { type: 'flag' }, { isFlagged: true }),
    onUnflagSession: (id: string) => change(id, { type: 'unflag' }, { isFlagged: false }),
    onArchiveSession: (id: string) =>
      change(id, { type: 'archive' }, { isArchived: true, archivedAt: Date.now() }),
    onUnarchiveSession: (id: string) =>
      change(id, { type: 'unarchive' }, { isArchived: false, archivedAt: undefined }),
    onSetActiveViewingSession: (id: string) => {
      const workspaceId = store.get(windowWorkspaceIdAtom) ?? ''
      change(id, { type: 'setActiveViewing', workspaceId }, { hasUnread: false })
    },
    onMarkSessionRead: (id: string) =>
      change(id, { type: 'markRead' }, ({ messages, lastReadMessageId }) => ({
        hasUnread: false,
        lastReadMessageId: findLastFinalMessageId(messages) ?? lastReadMessageId,
      })),
    onMarkSessionUnread: (id: string) =>
      change(id, { type: 'markUnread' }, { hasUnread: true, lastReadMessageId: undefined }),
    onSessionStatusChange: (id: string, state: string) =>
      change(id, { type: 'setSessionStatus', state }, { sessionStatus: state }),
    onRenameSession: (id: string, name: string) => change(id, { type: 'rename', name }, { name }),
    onSessionLabelsChange: (id: string, labels: string[]) =>
      change(id, { type: 'setLabels', labels }, { labels }),
    onSessionSourcesChange: (id: string, sourceSlugs: string[]) =>
      change(id, { type: 'setSources', sourceSlugs }, { enabledSourceSlugs: sourceSlugs }),

    async onCreateSession(workspaceId: string, options?: CreateSessionOptions): Promise<Session> {
      const session = await api.createSession(workspaceId, options)
      // It may have the id of one that was deleted today.
      root.goneSessionIds.delete(session.id)
      // Its first message is sent at once, so it must be there.
      holdSession(root, session)
      return session
    },

    async onDeleteSession(id: string, skipConfirmation = false, displayTitle = ''): Promise<boolean> {
      if (!skipConfirmation && !(await api.showDeleteSessionConfirmation(displayTitle))) return false
      const wasSelected = view.getSelectedSessionId() === id
      await api.deleteSession(id)
      forgetSession(root, id)
      if (wasSelected) view.showNewChat()
      return true
    },
  }
}
