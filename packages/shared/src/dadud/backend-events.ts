import type { ProviderInfo } from '../config/connections/provider-metadata'
import type { ErrorAction } from '../sessions/message-types'

export interface AvailableSlashCommand {
  /** Without leading slashes. */
  name: string
  description?: string
  input?: Record<string, unknown> | null
}

export interface AvailableSkillDetail {
  name: string
  description?: string
  body?: string
  filePath?: string
  level?: string
  modelInvocable?: boolean
}

export interface TypedError {
  code: string
  title: string
  message: string
  actions: ErrorAction[]
  canRetry: boolean
  /** After which the same request may go out again by itself. */
  retryDelayMs?: number
  details?: string[]
  originalError?: string
  /** Whose service failed. */
  providerInfo?: ProviderInfo
}

export interface TurnUsage {
  inputTokens: number
  outputTokens: number
  costUsd?: number
  cacheReadTokens?: number
  cacheCreationTokens?: number
  contextWindow?: number
}

export type IntermediateKind = 'commentary' | 'thought'
export type BackgroundTaskStatus = 'completed' | 'failed' | 'stopped'

/** What an agent yields, one by one, while a turn runs. */
export type DadudBackendEvent =
  | {
      type: 'text_delta'
      text: string
      /** Set for thoughts. What is said may still turn out to be the answer or a comment on the way to it. */
      intermediateKind?: IntermediateKind
      turnId?: string
      parentToolUseId?: string
    }
  | {
      type: 'text_complete'
      text: string
      /** Under which the engine's history gives the text again. */
      messageId?: string
      isIntermediate?: boolean
      intermediateKind?: IntermediateKind
      turnId?: string
      parentToolUseId?: string
    }
  | {
      type: 'tool_start'
      toolName: string
      toolUseId: string
      input: Record<string, unknown>
      intent?: string
      displayName?: string
      turnId?: string
      parentToolUseId?: string
    }
  | {
      type: 'tool_result'
      toolUseId: string
      toolName?: string
      result: string
      isError: boolean
      input?: Record<string, unknown>
      turnId?: string
      parentToolUseId?: string
    }
  | { type: 'usage_update'; usage: { inputTokens: number; contextWindow?: number } }
  | {
      type: 'available_commands_update'
      availableCommands: AvailableSlashCommand[]
      availableSkills?: string[]
      availableSkillDetails?: AvailableSkillDetail[]
    }
  | { type: 'source_activated'; sourceSlug: string; originalMessage: string }
  | { type: 'status'; message: string }
  /** The turn can't go on before these servers answer, or their time is up. */
  | { type: 'waiting'; servers: string[] }
  /** Some news only matter to a plan that waits for them. */
  | { type: 'info'; message: string; isForPlanOnly?: boolean }
  | { type: 'error'; message: string }
  | { type: 'typed_error'; error: TypedError }
  | { type: 'task_backgrounded'; toolUseId: string; taskId: string; intent?: string; turnId?: string }
  | { type: 'task_progress'; toolUseId: string; elapsedSeconds: number; turnId?: string }
  | {
      type: 'task_completed'
      taskId: string
      outputFile?: string
      summary?: string
      status: BackgroundTaskStatus
      turnId?: string
    }
  | {
      type: 'shell_backgrounded'
      toolUseId: string
      shellId: string
      command?: string
      intent?: string
      turnId?: string
    }
  | { type: 'steer_undelivered'; message: string }
  | { type: 'complete'; usage?: TurnUsage; wasCancelled?: boolean }
