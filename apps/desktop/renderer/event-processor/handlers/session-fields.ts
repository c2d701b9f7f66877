/*
 * Maps events about the session's own properties to the fields they change, leaving it to the
 * caller to merge them. The session is read only where an event may leave a value out and the old
 * one has to hold. A field given as undefined is meant to clear the old value, which differs from
 * a field that is not named.
 */
import type { DadudEvent } from '@lumet/shared/protocol/session-events'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { EMPTY_TOKEN_USAGE } from '@lumet/shared/sessions/token-usage'

/** What an event says about the session itself; nothing for one that says something else. */
export function getChangedFields(session: Session, event: DadudEvent): Partial<Session> | undefined {
  switch (event.type) {
    case 'title_generated':
      // The new title also ends the regenerating state, without a separate event for it.
      return { name: event.title, isRegeneratingTitle: false }
    case 'title_regenerating':
      return { isRegeneratingTitle: event.isRegenerating }
    case 'async_operation':
      return { isAsyncOperationOngoing: event.isOngoing }
    case 'name_changed':
      return { name: event.name }
    case 'labels_changed':
      return { labels: event.labels }
    case 'session_status_changed':
      return { sessionStatus: event.sessionStatus }
    case 'session_flagged':
      return { isFlagged: true }
    case 'session_unflagged':
      return { isFlagged: false }
    case 'session_archived':
      // The time comes from this machine's clock, as the event's own is not used.
      return { isArchived: true, archivedAt: Date.now() }
    case 'session_unarchived':
      return { isArchived: false, archivedAt: undefined }
    case 'sources_changed':
      return { enabledSourceSlugs: event.enabledSourceSlugs }
    case 'working_directory_changed':
      return { workingDirectory: event.workingDirectory }
    case 'session_model_changed':
      // Null in the event means no model of the session's own and is kept as undefined.
      return { model: event.model ?? undefined }
    case 'connection_changed':
      // An explicit false replaces the old `supportsBranching`; only a missing value keeps it.
      return {
        llmConnection: event.connectionSlug,
        supportsBranching: event.supportsBranching ?? session.supportsBranching,
      }
    case 'session_shared':
      return { sharedUrl: event.sharedUrl }
    case 'session_unshared':
      return { sharedUrl: undefined, sharedId: undefined }
    case 'usage_update': {
      const { inputTokens, contextWindow } = event.tokenUsage
      // Only the input tokens are new; other counts stay as the session had them, or as in the
      // empty usage. If the session knows a window of 200000 and the event brings 1200 input
      // tokens without a window, the result has 1200 and still 200000.
      const tokenUsage = { ...EMPTY_TOKEN_USAGE, ...session.tokenUsage, inputTokens }
      return { tokenUsage: contextWindow ? { ...tokenUsage, contextWindow } : tokenUsage }
    }
    case 'available_commands_update': {
      const { availableCommands, availableSkills, availableSkillDetails } = event
      return { availableCommands, availableSkills, availableSkillDetails }
    }
  }
}
