import type { DadudEvent, SessionEvent } from '@lumet/shared/protocol/session-events'
import { i18n } from '@lumet/shared/i18n/setup'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { toast } from 'sonner'
import { applyBackgroundTaskEventAtom, moveBackgroundTasksAtom } from '@/atoms/background-tasks'
import { renameDiagnosisAtom } from '@/atoms/diagnosis-sessions'
import { sessionSelection } from '@/atoms/entity-selection'
import { NEW_SESSION_DRAFT_ID } from '@/atoms/page-cells'
import { forceSessionMessagesReloadAtom } from '@/atoms/session-messages'
import { addSessionAtom, removeSessionAtom, updateSessionAtom } from '@/atoms/session-writes'
import { sessionAtomFamily, sessionMetaMapAtom } from '@/atoms/sessions'
import { isChatShown } from '@/atoms/shown-messages'
import { isBetweenServersAtom, sessionOptionsAtom, windowWorkspaceIdAtom } from '@/atoms/window-state'
import { createEmptySession, processEvent } from '@/event-processor/process-event'
import { renameKeptSessions } from '@/lib/sessions/kept-sessions'
import * as storage from '@/lib/storage/local-storage'
import { renameInSelection } from '@/lib/multi-select'
import { dispatchPageEvent } from '@/lib/page-events'
import { noteRenamedSession } from '@/lib/sessions/renamed-sessions'
import { handleEffects } from './effects'
import { findListedSession } from './find-listed-session'
import { holdSession } from './hold-session'
import { moveKbCitations } from './kb-citations'
import { watchServer } from './leave-server'
import { notifyOfAnswer } from './notifications'
import { dropRequestsOfSession, endRequestsOfSession } from './pending-requests'
import { takeFormerId } from './reused-session-ids'
import type { Root } from './root'
import { loadSessionsFromServer } from './session-list'

/** Every event that the server pushes passes here, one at a time, before any panel sees what it changes. */
export function dispatchSessionEvent(root: Root, event: SessionEvent): void {
  const { sessionId } = event
  // All is read anew where the window arrives.
  if (!sessionId || root.store.get(isBetweenServersAtom)) return
  switch (event.type) {
    case 'session_created':
      takeFormerId(root, sessionId)
      return void takeInNewSession(root, sessionId)
    case 'session_deleted':
      leaveDeletedChat(root, sessionId)
      return forgetSession(root, sessionId)
    case 'session_id_changed':
      return renameSession(root, event.previousId, sessionId)
    default:
      // Nobody says anything in a chat that is gone: another window has begun one whose id was free again.
      if (event.type === 'user_message' && root.goneSessionIds.has(sessionId)) takeFormerId(root, sessionId)
      if (!root.goneSessionIds.has(sessionId)) foldEvent(root, event)
  }
}

type FoldedEvent = Exclude<SessionEvent, { type: 'session_created' }>

/** The server may speak another language than this window. */
function inOwnWords(event: FoldedEvent): FoldedEvent {
  const text = event.type === 'status' || event.type === 'info' ? event.text : undefined
  return text && i18n.exists(text.key)
    ? ({ ...event, message: i18n.t(text.key as string, text) } as FoldedEvent)
    : event
}

function foldEvent(root: Root, pushed: FoldedEvent): void {
  const event = inOwnWords(pushed)
  const { store } = root
  const { sessionId } = event
  root.staleSessions.trackSessionActivity(sessionId)
  if (event.type === 'info' && event.statusType === 'compaction_complete') {
    dispatchPageEvent('lumet:compaction-complete', { sessionId })
  }
  const held = store.get(sessionAtomFamily(sessionId)) ?? createUnknownSession(root, event)
  const { session, effects } = processEvent(held, event as DadudEvent)
  if (event.type === 'session_archived' && !held.isArchived && isOpen(root, sessionId)) {
    // Somebody else has put it away, and the lists have it no more.
    toast.info(i18n.t('toast.sessionArchived'), { description: i18n.t('toast.sessionArchivedDesc') })
  }
  if (session !== held) store.set(updateSessionAtom, sessionId, () => session)
  handleEffects(root, sessionId, effects)
  store.set(applyBackgroundTaskEventAtom, event)
  if (event.type !== 'complete') return
  endRequestsOfSession(root, sessionId)
  notifyOfAnswer(root, session)
}

/** It is known by its list record only; or another window began it, and its name and whether it is shown are yet to come. */
function createUnknownSession(root: Root, { sessionId, workspaceId }: SessionEvent): Session {
  const { store } = root
  const listed = findListedSession(store, sessionId)
  if (listed) return listed
  void takeInNewSession(root, sessionId)
  const shown = store.get(windowWorkspaceIdAtom) ?? ''
  return { ...createEmptySession(sessionId, workspaceId ?? shown), hidden: true }
}

async function takeInNewSession(root: Root, sessionId: string): Promise<void> {
  const isHere = watchServer(root)
  const session = await root.api.getSessionMessages(sessionId).catch((error: unknown) => {
    console.error(`Failed to read the new session ${sessionId}:`, error)
    return null
  })
  if (!isHere()) return
  if (!session) await loadSessionsFromServer(root)
  else if (!root.goneSessionIds.has(sessionId)) holdSession(root, session)
}

/** Somebody else has deleted the chat that the user reads, or in which they are writing. */
function leaveDeletedChat(root: Root, sessionId: string): void {
  const { deletingSessionIds, drafts, goneSessionIds } = root
  if (deletingSessionIds.has(sessionId) || goneSessionIds.has(sessionId)) return
  // What was typed into its questions goes into the draft, too.
  endRequestsOfSession(root, sessionId)
  const [text, attachments] = [drafts.getText(sessionId), drafts.getAttachments(sessionId)]
  if (!isOpen(root, sessionId)) return
  const isWriting = text.trim() !== '' || attachments.length > 0
  if (isWriting) drafts.add(NEW_SESSION_DRAFT_ID, text, attachments)
  toast.info(i18n.t('toast.chatDeletedElsewhere'), {
    description: isWriting && i18n.t('toast.chatDeletedElsewhereDraft'),
  })
}

/** A second panel or a diagnosis shows it without selecting it. */
const isOpen = ({ view }: Root, sessionId: string): boolean =>
  view.getSelectedSessionId() === sessionId || isChatShown(sessionId)

export function forgetSession(root: Root, sessionId: string): void {
  const { drafts, store, view } = root
  root.goneSessionIds.add(sessionId)
  drafts.forget(sessionId)
  forgetOpenFolders(sessionId)
  store.set(removeSessionAtom, sessionId)
  dropRequestsOfSession(store, sessionId)
  view.replaceSession(sessionId, null)
}

function forgetOpenFolders(sessionId: string): void {
  storage.remove(storage.KEYS.sessionFilesExpandedFolders, sessionId)
}

/**
 * After its first turn a session takes the engine's own id. The open chat goes on under the new one: nothing waits for
 * the server here, since the next events name the new id already.
 */
function renameSession(root: Root, previousId: string, sessionId: string): void {
  const { drafts, store, view } = root
  if (previousId === sessionId) return
  noteRenamedSession(previousId, sessionId)
  renameKeptSessions(previousId, sessionId)
  // They were open under the former folder.
  forgetOpenFolders(previousId)
  const held = store.get(sessionAtomFamily(previousId))
  if (held && !store.get(sessionMetaMapAtom).has(sessionId)) {
    store.set(addSessionAtom, { ...held, id: sessionId }, { formerId: previousId })
  }
  drafts.move(previousId, sessionId)
  const sending = root.sending.get(previousId)
  if (sending) root.sending.set(sessionId, sending)
  moveSessionOptions(store, previousId, sessionId)
  moveKbCitations(store, previousId, sessionId)
  store.set(moveBackgroundTasksAtom, previousId, sessionId)
  store.set(renameDiagnosisAtom, previousId, sessionId)
  store.set(sessionSelection.stateAtom, (state) => renameInSelection(state, previousId, sessionId))
  root.goneSessionIds.add(previousId)
  store.set(removeSessionAtom, previousId)
  // The turn that asked is over: the page may have heard nothing of its end.
  endRequestsOfSession(root, previousId)
  view.replaceSession(previousId, sessionId)
  // After a start, all the chats since the last one take their new ids, and hardly any of them was shown.
  if (!held?.messages.length) return
  store.set(forceSessionMessagesReloadAtom, sessionId).catch((error: unknown) => {
    console.error('Failed to handle session_id_changed event:', error)
  })
}

function moveSessionOptions(store: Root['store'], previousId: string, sessionId: string): void {
  const options = new Map(store.get(sessionOptionsAtom))
  const previous = options.get(previousId)
  if (!previous) return
  options.delete(previousId)
  if (!options.has(sessionId)) options.set(sessionId, previous)
  store.set(sessionOptionsAtom, options)
}
