/*
 * Translates one pushed event into the session fields that it changes, while the messages are
 * folded elsewhere. Null means that no field changes, which lets processEvent return the very same
 * session if the messages are the same too. Otherwise the fields are spread last over the session:
 * a key with the value undefined clears what was there, and a lastMessageRole given here wins over
 * the one read from the messages.
 */
import type { DadudEvent } from '@lumet/shared/protocol/session-events'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { EMPTY_TOKEN_USAGE, withoutContextWindow } from '@lumet/shared/sessions/token-usage'
import { serverNow } from '@lumet/ui/lib/server-clock'

/**
 * Shared by the events that end a turn. The undefined must be written out, or the old status would
 * survive the spread.
 */
const AT_REST = { isProcessing: false, currentStatus: undefined }

/** What an event says about the session itself. Every event is named: the compiler asks about a new one. */
export function getChangedFields(session: Session, event: DadudEvent): Partial<Session> | null {
  switch (event.type) {
    case 'user_message': {
      const said = { lastMessageAt: serverNow(), lastMessageRole: 'user' } as const
      // A queued message does not touch isProcessing, whatever it is at that moment; any other
      // status marks the session as working.
      return event.status === 'queued' ? said : { ...said, isProcessing: true }
    }
    case 'message_content_updated':
      return {
        lastMessageAt: event.message.timestamp,
        lastMessageRole: 'user',
        isProcessing: true,
        currentStatus: undefined,
      }
    case 'text_delta':
    case 'tool_start':
      // Text or a tool call shows that the waiting is over. Another status, such as compacting,
      // stays until its own end.
      return session.currentStatus?.statusType === 'waiting' ? { currentStatus: undefined } : null
    case 'text_complete':
      // Text on the way to the answer does not move the session's time.
      return event.isIntermediate ? null : { lastMessageAt: serverNow() }
    case 'status':
      return { currentStatus: { message: event.message, statusType: event.statusType } }
    case 'info':
      return event.statusType === 'compaction_complete' ? { currentStatus: undefined } : null
    case 'auth_request':
      // The agent waits for a sign-in; a new message lets it go on.
      return { isProcessing: false }
    case 'complete': {
      // The defaults step in for undefined alone, so a hasUnread of false from the event does
      // replace a stored true.
      const { tokenUsage = session.tokenUsage, hasUnread = session.hasUnread } = event
      return { ...AT_REST, tokenUsage, hasUnread }
    }
    case 'error':
    case 'typed_error':
    case 'interrupted':
      return AT_REST

    case 'title_generated':
      return { name: event.title, isRegeneratingTitle: false }
    case 'title_regenerating':
      return { isRegeneratingTitle: event.isRegenerating }
    case 'async_operation':
      return { isAsyncOperationOngoing: event.isOngoing }
    case 'name_changed':
      return { name: event.name }
    case 'read_state_changed':
      return { hasUnread: event.hasUnread }
    case 'labels_changed':
      return { labels: event.labels }
    case 'session_status_changed':
      return { sessionStatus: event.sessionStatus }
    case 'session_flagged':
      return { isFlagged: true }
    case 'session_unflagged':
      return { isFlagged: false }
    case 'session_archived':
      return { isArchived: true, archivedAt: serverNow() }
    case 'session_unarchived':
      return { isArchived: false, archivedAt: undefined }
    case 'sources_changed':
      return { enabledSourceSlugs: event.enabledSourceSlugs }
    case 'working_directory_changed':
      return { workingDirectory: event.workingDirectory, formerFolders: event.formerFolders }
    case 'data_source_changed':
      return { dataSourceId: event.dataSourceId, database: event.database }
    case 'session_model_changed':
      // A null model becomes undefined, that is, no model of the session's own. The context window
      // goes too, because it was reported for the former model.
      return { model: event.model ?? undefined, tokenUsage: withoutContextWindow(session.tokenUsage) }
    case 'connection_changed':
      // When the event does not say whether branching is supported, the former answer stays; a
      // plain false is taken over.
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
      // The order matters: empty counts first, then what the session has, then the new input
      // count.
      const tokenUsage = { ...EMPTY_TOKEN_USAGE, ...session.tokenUsage, inputTokens }
      // A missing or zero window keeps the known one: 5 of 100 followed by an update with just 6
      // gives 6 of 100.
      return { tokenUsage: contextWindow ? { ...tokenUsage, contextWindow } : tokenUsage }
    }
    case 'available_commands_update': {
      const { availableCommands, availableSkills, availableSkillDetails } = event
      // All three are replaced together, so a list that the event leaves out is cleared.
      return { availableCommands, availableSkills, availableSkillDetails }
    }

    // Messages alone change: see `foldEvent`.
    case 'tool_result':
    case 'message_annotations_updated':
    case 'shown_files_kept':
    case 'plan_submitted':
    case 'auth_completed':
    case 'task_backgrounded':
    case 'shell_backgrounded':
    case 'task_progress':
    case 'task_completed':
      return null
    // They ask for something else: see `getEffects`.
    case 'permission_request':
    case 'permission_answered':
    case 'credential_request':
    case 'permission_mode_changed':
    case 'working_directory_error':
    case 'draft_returned':
      return null
  }
}
