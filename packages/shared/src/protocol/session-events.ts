/*
 * Describes what is told about a session while it runs and changes: streamed text, tool calls,
 * requests for permission or credentials, background work and changed settings. SessionEventBody
 * is a union told apart by `type` and doesn't itself say which session is meant. DadudEvent adds
 * the session's id, and SessionEvent adds a few more kinds, such as creation and deletion, that
 * DadudEvent leaves out. A new kind therefore goes into the body if a page's event processor is to
 * fold it into its state, and into SessionEvent alone if not.
 */
import type {
  AvailableSkillDetail,
  AvailableSlashCommand,
  BackgroundTaskStatus,
  IntermediateKind,
  TypedError,
} from '../dadud/backend-events'
import type { PermissionMode } from '../dadud/permission-mode'
import type { PermissionRequest } from '../dadud/permission-request'
import type { AnnotationV1 } from '../sessions/annotation-types'
import type {
  AuthRequestType,
  CredentialInputMode,
  Message,
  ShownFile,
  ToolDisplayMeta,
} from '../sessions/message-types'
import type { FormerFolder, TokenUsage } from '../sessions/session-types'

export type PermissionModeChangedBy = 'user' | 'system' | 'restore' | 'automation' | 'unknown'

/** What is asked for by a form that takes the credentials of a source. */
export interface CredentialPrompt {
  /**
   * All of these are optional, so a form has to work without any of them. `headerName` and
   * `headerNames` may both be set as far as the type goes.
   */
  mode?: CredentialInputMode
  headerName?: string
  headerNames?: string[]
  labels?: { credential?: string; username?: string; password?: string }
  hint?: string
  sourceUrl?: string
  /** Of all the servers that get the secret. */
  sourceOrigins?: string[]
  passwordRequired?: boolean
}

export interface CredentialRequest extends CredentialPrompt {
  /**
   * The `auth_completed` event carries a `requestId` too, by which an outcome can be matched to
   * its request.
   */
  requestId: string
  sessionId: string
  sourceSlug: string
  sourceName: string
  description?: string
}

/** A source's wish to be signed in to, as shown in the session. */
export interface AuthRequest extends CredentialRequest {
  type: AuthRequestType
  /**
   * Lets further fields through, but only as unknown, so they have to be checked before use. The
   * declared fields keep their own types.
   */
  [key: string]: unknown
}

/** A text of the catalogue and what stands in it: each window says it in its own language. */
export interface WindowText {
  key: string
  /**
   * Values have to be texts, so a number must be turned into one first. None of them can be named
   * `key`, for that field already names the text itself.
   */
  [value: string]: string
}

/**
 * Handlers should switch on `type`. Several kinds share one member where they carry the same
 * fields, and this matters to EventOf below.
 */
export type SessionEventBody =
  | { type: 'text_delta'; delta: string; turnId?: string; intermediateKind?: IntermediateKind }
  | {
      /**
       * Unlike the deltas before it, this carries the message's id and time, both required. A
       * delta has only its optional `turnId` to say where it belongs.
       */
      type: 'text_complete'
      text: string
      turnId?: string
      isIntermediate?: boolean
      intermediateKind?: IntermediateKind
      parentToolUseId?: string
      timestamp: number
      messageId: string
    }
  | {
      type: 'tool_start'
      messageId?: string
      /**
       * The one id that both `tool_start` and `tool_result` must have, so a result is matched to
       * its call by this and not by `messageId`, which either may lack. Events about backgrounded
       * work and its progress refer to the call by it as well.
       */
      toolUseId: string
      toolName: string
      toolInput?: Record<string, unknown>
      timestamp?: number
      turnId?: string
      parentToolUseId?: string
      toolIntent?: string
      toolDisplayName?: string
      toolDisplayMeta?: ToolDisplayMeta
    }
  | {
      type: 'tool_result'
      messageId?: string
      toolUseId: string
      toolName?: string
      toolDisplayMeta?: ToolDisplayMeta
      /**
       * Always a text, also for a failed call, which `isError` marks.
       */
      result: string
      isError?: boolean
      turnId?: string
      parentToolUseId?: string
      timestamp?: number
    }
  /** The turn has ended; cut short, when it didn't end by itself. Of one that a killed server ran, the next server tells. */
  | {
      type: 'complete'
      tokenUsage?: TokenUsage
      hasUnread?: boolean
      wasCutShort?: boolean
      wasKilled?: boolean
    }
  | { type: 'error'; error: string; messageId?: string; timestamp?: number }
  | { type: 'typed_error'; error: TypedError; messageId?: string; timestamp?: number }
  | { type: 'permission_request'; request: PermissionRequest }
  | { type: 'permission_answered'; requestId: string }
  | { type: 'credential_request'; request: CredentialRequest }
  | { type: 'sources_changed'; enabledSourceSlugs: string[] }
  | { type: 'labels_changed'; labels: string[] }
  | { type: 'session_status_changed'; sessionStatus?: string }
  | { type: 'session_flagged' | 'session_unflagged' | 'session_archived' | 'session_unarchived' }
  | { type: 'name_changed'; name?: string }
  /** Somebody has read it, or marked it. Of new answers the turn's end tells. */
  | { type: 'read_state_changed'; hasUnread: boolean }
  | { type: 'plan_submitted'; message: Message }
  | {
      type: 'status'
      /**
       * Required even when `text` is there, so a reader that knows nothing of the catalogue still
       * has something to show.
       */
      message: string
      text?: WindowText
      statusType?: 'compacting' | 'waiting'
      timestamp?: number
    }
  | {
      type: 'info'
      message: string
      text?: WindowText
      /**
       * The counterpart of `compacting` in the `status` event: the start and the end of a
       * compaction come as different kinds of event.
       */
      statusType?: 'compaction_complete'
      level?: 'info' | 'warning' | 'error' | 'success'
      messageId?: string
      timestamp?: number
    }
  | {
      type: 'interrupted'
      /**
       * All three fields are optional, so an interruption may come with nothing but its type.
       */
      message?: Message
      /** The texts of messages that waited, for the composer. */
      queuedMessages?: string[]
      /** All messages that waited, and now leave the conversation. */
      withdrawn?: Message[]
    }
  /** For the composer. */
  | { type: 'draft_returned'; text: string }
  | { type: 'title_generated'; title: string; preview?: string }
  | { type: 'title_regenerating'; isRegenerating: boolean }
  | { type: 'async_operation'; isOngoing: boolean }
  | { type: 'working_directory_changed'; workingDirectory: string; formerFolders?: FormerFolder[] }
  | { type: 'data_source_changed'; dataSourceId: string; database?: string }
  | { type: 'working_directory_error'; error: string }
  | {
      type: 'permission_mode_changed'
      permissionMode: PermissionMode
      previousPermissionMode?: PermissionMode
      transitionDisplay?: string
      modeVersion?: number
      /**
       * A text, unlike the `timestamp` of other events, which is a number; the two can't be
       * compared without converting one.
       */
      changedAt?: string
      changedBy?: PermissionModeChangedBy
    }
  | { type: 'session_model_changed'; model: string | null }
  | { type: 'connection_changed'; connectionSlug: string; supportsBranching?: boolean }
  | { type: 'task_backgrounded'; toolUseId: string; taskId: string; intent?: string; turnId?: string }
  | {
      type: 'shell_backgrounded'
      toolUseId: string
      /**
       * `shell_killed` names the shell by this id and carries no `toolUseId`, so whoever wants to
       * match the two has to remember the pair from here.
       */
      shellId: string
      command?: string
      intent?: string
      turnId?: string
    }
  | { type: 'task_progress'; toolUseId: string; elapsedSeconds: number; turnId?: string }
  | {
      type: 'task_completed'
      /**
       * The id that `task_backgrounded` gave out. The tool call isn't named here, so finding it
       * takes the pair of ids from that earlier event.
       */
      taskId: string
      status: BackgroundTaskStatus
      outputFile?: string
      summary?: string
      turnId?: string
    }
  | {
      type: 'user_message'
      message: Message
      status: 'accepted' | 'queued' | 'processing'
      optimisticMessageId?: string
    }
  | { type: 'message_content_updated'; message: Message; truncateAfterMessageId?: string }
  | { type: 'message_annotations_updated'; messageId: string; annotations: AnnotationV1[] }
  | { type: 'shown_files_kept'; messageId: string; shownFiles: ShownFile[] }
  | { type: 'session_shared'; sharedUrl: string }
  | { type: 'session_unshared' }
  | { type: 'auth_request'; message: Message; request: AuthRequest }
  | {
      type: 'auth_completed'
      requestId: string
      success: boolean
      /**
       * Kept apart from `error`, so that a sign-in that was called off can be told from one that
       * failed.
       */
      cancelled?: boolean
      error?: string
      email?: string
      workspace?: string
    }
  | { type: 'usage_update'; tokenUsage: { inputTokens: number; contextWindow?: number } }
  | {
      type: 'available_commands_update'
      /**
       * Required here, though optional in AvailableCommandsResult. The skills may be missing in
       * both.
       */
      availableCommands: AvailableSlashCommand[]
      availableSkills?: string[]
      availableSkillDetails?: AvailableSkillDetail[]
    }

/**
 * Picks the members whose `type` fits: EventOf<'title_generated'> has `title` and `preview`. A
 * member that shares several names fits only if all of them are asked for.
 * EventOf<'session_flagged'> is therefore `never`, since that member's `type` may also be one of
 * three others.
 */
export type EventOf<Type extends SessionEventBody['type']> = Extract<SessionEventBody, { type: Type }>

/** The kinds that a page's event processor folds into its session state. */
export type DadudEvent = SessionEventBody & { sessionId: string; workspaceId?: string }

/** Everything that travels on the session event channel. */
export type SessionEvent =
  | DadudEvent
  | ((
      | { type: 'session_created' | 'session_deleted' }
      | { type: 'session_id_changed'; previousId: string }
      | { type: 'shell_killed'; shellId: string }
    ) & { sessionId: string; workspaceId?: string })
