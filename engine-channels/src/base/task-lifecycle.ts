interface TaskEventBase {
  chatId: string
  sessionId: string
  messageId?: string
}

export type CancelReason = 'steer' | 'clear' | 'stop' | 'cancel_command' | 'timeout' | 'dropped'

/** The life of one turn: it is started, says and does things, and ends at most once. */
export type TaskLifecycleEvent = TaskEventBase &
  (
    | { type: 'started' | 'completed' }
    | { type: 'text_chunk'; chunk: string }
    | {
        type: 'tool_call'
        toolCall: { sessionId: string; toolCallId: string; kind: string; title: string; status: string }
      }
    | { type: 'cancelled'; reason: CancelReason }
    | { type: 'failed'; error: string; phase: 'dadud' | 'delivery' }
  )

export function isTerminalTaskLifecycleType(type: TaskLifecycleEvent['type']): boolean {
  return type === 'completed' || type === 'cancelled' || type === 'failed'
}
