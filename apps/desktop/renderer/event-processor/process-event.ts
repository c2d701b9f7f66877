import type { DadudEvent } from '@lumet/shared/protocol/session-events'
import { foldEvent } from '@lumet/shared/sessions/fold-event'
import { getListedRole } from '@lumet/shared/sessions/listed-role'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { serverNow } from '@lumet/ui/lib/server-clock'
import { getEffects, type Effect } from './effects'
import { addPageMessages, nameAsServer } from './page-messages'
import { getChangedFields } from './session-fields'

/** The session is the given one itself when nothing about it changed. */
export interface ProcessResult {
  session: Session
  effects: Effect[]
}

/**
 * Folds one pushed event into the page's copy of its session. Pure but for the clock and new ids: it changes no record
 * that it is given, and shares what stays the same.
 */
export function processEvent(session: Session, event: DadudEvent): ProcessResult {
  const messages = addPageMessages(foldEvent(nameAsServer(session.messages, event), event), event)
  const fields = getChangedFields(session, event)
  const effects = getEffects(event)
  if (messages === session.messages && !fields) return { session, effects }
  const lastMessageRole = getListedRole(messages.at(-1)?.role) ?? session.lastMessageRole
  return { session: { ...session, messages, lastMessageRole, ...fields }, effects }
}

export function createEmptySession(id: string, workspaceId: string): Session {
  return {
    id,
    workspaceId,
    workspaceName: '',
    workspaceRootPath: '',
    lastMessageAt: serverNow(),
    messages: [],
    isProcessing: true,
  }
}
