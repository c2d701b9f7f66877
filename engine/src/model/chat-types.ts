import type { TranscriptPart } from '@lumet/shared/dadud/engine-transcript'

export type ChatContent =
  string | ({ type: 'text'; text: string } | { type: 'image_url'; image_url: { url: string } })[]

export type ChatMessage =
  | { role: 'system' | 'user'; content: ChatContent }
  | { role: 'assistant'; content: string | null; reasoning_content?: string; tool_calls?: ChatToolCall[] }
  | { role: 'tool'; tool_call_id: string; content: string }

export interface ChatToolCall {
  id: string
  type: 'function'
  function: { name: string; arguments: string }
  extra_content?: unknown
}

export interface ChatTool {
  type: 'function'
  function: { name: string; description: string; parameters: object }
}

export interface TokenCounts {
  inputTokens: number
  outputTokens: number
  totalTokens: number
}

/** Filled while the answer streams in, so that what came before a stop or a failure is at hand. */
export interface ModelAnswer {
  /** Stretches of text and of reasoning, in the order in which they came. */
  parts: TranscriptPart[]
  toolCalls: { id: string; name: string; arguments: string; index?: number; extraContent?: unknown }[]
  usage?: TokenCounts
  finishReason?: string
}
