/*
 * Describes, in types alone, what a client may ask of one session. The commands form a union told
 * apart by `type`, so a check of that field gives a handler just the fields that go with it.
 * Commands that need no further fields share a member whose `type` lists several names. The
 * command that refreshes the available commands takes in the same options that describe a chat's
 * settings, and those for the agent engine's settings form a union of their own that is folded in.
 */
import type { AvailableSkillDetail, AvailableSlashCommand } from '../dadud/backend-events'
import type {
  OrvanHookDefinition,
  OrvanMcpServerConfig,
  OrvanPermissionRuleType,
  OrvanSettingsScope,
} from '../dadud/core/engine-settings-types'
import type { PermissionMode } from '../dadud/permission-mode'
import type { ThinkingLevel } from '../dadud/thinking-level'
import type { AnnotationV1 } from '../sessions/annotation-types'
import type { MessageTextElement } from '../sessions/message-types'

/** The settings of a chat, also of one whose session does not exist yet. */
export interface AvailableCommandsOptions {
  /**
   * Each of these settings may be left out, so even an empty object is valid, and code that reads
   * them has to cope with any that are missing.
   */
  workspaceId?: string
  workingDirectory?: string
  llmConnection?: string
  model?: string
  permissionMode?: PermissionMode
  thinkingLevel?: ThinkingLevel
  enabledSourceSlugs?: string[]
}

/**
 * The type doesn't tie `success` to the other fields: a check of it narrows nothing, and the lists
 * and `error` still have to be tested for undefined.
 */
export interface AvailableCommandsResult {
  success: boolean
  availableCommands?: AvailableSlashCommand[]
  availableSkills?: string[]
  availableSkillDetails?: AvailableSkillDetail[]
  error?: string
}

/** What a client can ask of one session with "sessions:command". */
export type SessionCommand =
  | { type: 'flag' | 'unflag' | 'archive' | 'unarchive' | 'markRead' | 'markUnread' }
  | { type: 'rename'; name: string }
  | { type: 'setSessionStatus'; state: string }
  | { type: 'setActiveViewing'; workspaceId: string }
  | { type: 'setPermissionMode'; mode: PermissionMode }
  | { type: 'setThinkingLevel'; level: ThinkingLevel }
  | { type: 'updateWorkingDirectory'; dir: string }
  | { type: 'setSources'; sourceSlugs: string[] }
  | { type: 'setLabels'; labels: string[] }
  | { type: 'setConnection'; connectionSlug: string }
  | { type: 'showInFinder' | 'copyPath' }
  | { type: 'shareToViewer' | 'updateShare' | 'revokeShare' }
  | { type: 'refreshTitle' }
  | ({ type: 'refreshAvailableCommands' } & AvailableCommandsOptions)
  | { type: 'setPendingPlanExecution'; planPath: string; planId?: string; draftInputSnapshot?: string }
  | { type: 'markCompactionComplete' | 'markPendingPlanExecutionDispatched' | 'clearPendingPlanExecution' }
  | { type: 'retryMessage'; messageId: string }
  | {
      /**
       * Names the message by its id and carries the new text in full, not as a change to the old
       * one.
       */
      type: 'updateMessageContent'
      messageId: string
      content: string
      /** Of the new text. */
      textElements?: MessageTextElement[]
      /** Of whoever writes it. */
      timeZone?: string
    }
  | { type: 'addAnnotation'; messageId: string; annotation: AnnotationV1 }
  | { type: 'removeAnnotation'; messageId: string; annotationId: string }
  | { type: 'updateAnnotation'; messageId: string; annotationId: string; patch: Partial<AnnotationV1> }
  | EngineSettingsCommand

/** `scope` names the settings file of the agent engine that is read or written. */
type EngineSettingsCommand =
  | { type: 'getOrvanPermissionSettings' | 'getOrvanCoreSettings' }
  | {
      type: 'setOrvanPermissionRules'
      scope: OrvanSettingsScope
      ruleType: OrvanPermissionRuleType
      /**
       * A list for one scope and one rule type; rules of another type need a command of their own.
       */
      rules: string[]
    }
  | { type: 'setOrvanCoreSetting'; scope: OrvanSettingsScope; key: string; value: unknown }
  | { type: 'setOrvanMcpServer'; scope: OrvanSettingsScope; name: string; server: OrvanMcpServerConfig }
  | { type: 'removeOrvanMcpServer'; scope: OrvanSettingsScope; name: string }
  | {
      type: 'setOrvanHook'
      scope: OrvanSettingsScope
      /**
       * A hook has no id of its own: scope, event and index together say which one is meant. That
       * is why removing one requires the index, while setting one doesn't.
       */
      event: string
      /** Left out for a new hook. */
      index?: number
      hook: OrvanHookDefinition
    }
  | { type: 'removeOrvanHook'; scope: OrvanSettingsScope; event: string; index: number }
  | {
      type: 'setOrvanExtensionSetting'
      extensionId: string
      settingKey: string
      scope: OrvanSettingsScope
      /**
       * Like the value of `setOrvanCoreSetting`, this is unknown to the compiler, so whoever
       * receives it has to check it before use.
       */
      value: unknown
    }
