import { i18n } from '@lumet/shared/i18n/setup'
import type { SessionCommand } from '@lumet/shared/protocol/session-commands'
import type { CreateSessionOptions } from '@lumet/shared/protocol/session-requests'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { findLastFinalMessageId } from '@/atoms/session-meta'
import { updateSessionAtom } from '@/atoms/session-writes'
import { workspaceSessionsAtom } from '@/atoms/sessions'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { getWorkspaceSessionMetas } from '@/atoms/workspace-sessions'
import { serverNow } from '@lumet/ui/lib/server-clock'
import { findListedSession } from './find-listed-session'
import { holdSession } from './hold-session'
import { requireShownServer, watchServer } from './leave-server'
import type { Root } from './root'
import { orSayWhyNot, sayWhyNot } from './say-why-not'
import { takeFormerId } from './reused-session-ids'
import { forgetSession } from './session-events'

/** What the user changes about a session. It shows at once; the server's events correct it if need be. */
export function createSessionActions(root: Root) {
  const { api, store, view } = root

  const send = async (
    id: string,
    command: SessionCommand,
    fields: Partial<Session> | ((session: Session) => Partial<Session>),
  ) => {
    requireShownServer(root)
    const isHere = watchServer(root)
    let undo = (session: Session) => session
    store.set(updateSessionAtom, id, (held) => {
      // That of another workspace may be listed only.
      const session = held ?? findListedSession(store, id)
      if (!session) return held
      const changes = typeof fields === 'function' ? fields(session) : fields
      const names = Object.keys(changes) as (keyof Session)[]
      if (names.length === 0) return held
      undo = (current) => {
        // What was changed again since stays.
        const undone = names.filter((name) => current[name] === changes[name])
        return { ...current, ...Object.fromEntries(undone.map((name) => [name, session[name]])) }
      }
      return { ...session, ...changes }
    })
    try {
      await api.sessionCommand(id, command)
    } catch (error) {
      if (isHere()) store.set(updateSessionAtom, id, (session) => session && undo(session))
      throw error
    }
  }
  /** Whether it was done. Says why not. */
  const change = async (...command: Parameters<typeof send>): Promise<boolean> => {
    try {
      await send(...command)
      return true
    } catch (error) {
      sayWhyNot(error, 'toast.failedToChangeSession')
      return false
    }
  }
  /** The user did not ask for it, and hears nothing of it. */
  const note = (...command: Parameters<typeof send>) =>
    void send(...command).catch((error: unknown) => {
      console.error(`[App] Session command ${command[1].type} failed:`, error)
    })

  return {
    onFlagSession: (id: string) => change(id, { type: 'flag' }, { isFlagged: true }),
    onUnflagSession: (id: string) => change(id, { type: 'unflag' }, { isFlagged: false }),
    onArchiveSession: (id: string) =>
      change(id, { type: 'archive' }, { isArchived: true, archivedAt: serverNow() }),
    onUnarchiveSession: (id: string) =>
      change(id, { type: 'unarchive' }, { isArchived: false, archivedAt: undefined }),
    /** None while the user is on another page. */
    onSetActiveViewingSession: (id: string | null) => {
      const workspaceId = store.get(windowWorkspaceIdAtom) ?? ''
      // Unchanged, the record draws nothing anew.
      note(id ?? '', { type: 'setActiveViewing', workspaceId }, ({ hasUnread }) =>
        hasUnread ? { hasUnread: false } : {},
      )
    },
    onMarkSessionRead: (id: string) =>
      note(id, { type: 'markRead' }, ({ messages, lastReadMessageId }) => ({
        hasUnread: false,
        lastReadMessageId: findLastFinalMessageId(messages) ?? lastReadMessageId,
      })),
    onMarkSessionUnread: (id: string) =>
      change(id, { type: 'markUnread' }, { hasUnread: true, lastReadMessageId: undefined }),
    onMarkAllSessionsRead: () => orSayWhyNot(markAllRead(root), 'toast.failedToMarkAllRead'),
    onSessionStatusChange: (id: string, state: string) =>
      change(id, { type: 'setSessionStatus', state }, { sessionStatus: state }),
    onRenameSession: (id: string, name: string) => change(id, { type: 'rename', name }, { name }),
    onSessionLabelsChange: (id: string, labels: string[]) =>
      change(id, { type: 'setLabels', labels }, { labels }),
    onSessionSourcesChange: (id: string, sourceSlugs: string[]) =>
      change(id, { type: 'setSources', sourceSlugs }, { enabledSourceSlugs: sourceSlugs }),

    async onCreateSession(workspaceId: string, options?: CreateSessionOptions): Promise<Session> {
      requireShownServer(root)
      const isHere = watchServer(root)
      const session = await api.createSession(workspaceId, options)
      // Its first message would go to the next server, and there into any chat of that id.
      requireShownServer(root, isHere)
      takeFormerId(root, session.id)
      // Its first message is sent at once, so it must be there.
      holdSession(root, session)
      return session
    },

    async onDeleteSession(id: string, skipConfirmation = false, displayTitle = ''): Promise<boolean> {
      const { language } = i18n
      const isHere = watchServer(root)
      if (!skipConfirmation && !(await api.showDeleteSessionConfirmation(displayTitle, language)))
        return false
      const wasSelected = view.getSelectedSessionId() === id
      // The question may have stood there while the window went to another server.
      if (!isHere()) return false
      requireShownServer(root)
      root.deletingSessionIds.add(id)
      await api.deleteSession(id).finally(() => root.deletingSessionIds.delete(id))
      if (!isHere()) return true
      forgetSession(root, id)
      // On a slow line the user may be elsewhere by now.
      const shown = view.getSelectedSessionId()
      if (wasSelected && view.isAtChats() && (shown === null || shown === id)) view.showNewChat()
      return true
    },
  }
}

/** All of the window's workspace, except those that an agent works on: it will have more to say. */
async function markAllRead(root: Root): Promise<void> {
  requireShownServer(root)
  const { api, store } = root
  const workspaceId = store.get(windowWorkspaceIdAtom)
  if (!workspaceId) return
  await api.markAllSessionsRead(workspaceId)
  const listed = getWorkspaceSessionMetas(store.get(workspaceSessionsAtom), workspaceId)
  for (const { id, hasUnread, isArchived, isProcessing } of listed) {
    if (!hasUnread || isArchived || isProcessing) continue
    store.set(updateSessionAtom, id, (session) => session && { ...session, hasUnread: false })
  }
}
