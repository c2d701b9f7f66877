import type { DadudEvent } from '../automation-events'

/** What is known of an agent's event; a field stands there only when its event has it. */
export interface DadudEventInput {
  hook_event_name: DadudEvent
  tool_name?: string
  tool_input?: Record<string, unknown>
  tool_response?: string
  error?: string
  prompt?: string
  source?: string
  model?: string
  dadud_id?: string
  dadud_type?: string
  message?: string
  title?: string
}
