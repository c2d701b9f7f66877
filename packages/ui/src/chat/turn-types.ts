import type { AnnotationV1 } from '@lumet/shared/sessions/annotation-types'
import type { Message, ShownFile, ToolDisplayMeta } from '@lumet/shared/sessions/message-types'

export type ActivityStatus = 'pending' | 'running' | 'completed' | 'error'

/** One step of the agent: a tool call, or a remark between two of them. */
export interface ActivityItem {
  id: string
  type: 'tool' | 'intermediate'
  status: ActivityStatus
  timestamp: number
  toolName?: string
  toolUseId?: string
  toolInput?: Record<string, unknown>
  /** A tool's result, or the remark. */
  content?: string
  intent?: string
  displayName?: string
  toolDisplayMeta?: ToolDisplayMeta
  error?: string
  /** The `toolUseId` of the sub-agent's call that this step belongs to. */
  parentId?: string
  depth?: number
}

export interface ResponseContent {
  text: string
  isStreaming: boolean
  streamStartTime?: number
  messageId?: string
  isPlan?: boolean
  annotations?: AnnotationV1[]
  shownFiles?: ShownFile[]
}

export interface TodoItem {
  content: string
  status: 'pending' | 'in_progress' | 'completed'
  activeForm?: string
}

export interface AssistantTurn {
  type: 'assistant'
  turnId: string
  /** When it was asked for: the time of its own first message still moves while that is written. */
  timestamp: number
  activities: ActivityItem[]
  response?: ResponseContent
  intent?: string
  isStreaming: boolean
  isComplete: boolean
  todos?: TodoItem[]
}

export interface MessageTurn {
  type: 'user' | 'system' | 'auth-request'
  message: Message
}

export type Turn = AssistantTurn | MessageTurn
