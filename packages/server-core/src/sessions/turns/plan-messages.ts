/*
 * Turns a submitted plan into a chat message: it closes the tool call that handed the plan in,
 * appends the plan, and returns the new list with one event for the new message.
 */
import { generatePlanMessageId } from '@lumet/shared/sessions/message-ids'
import type { Message } from '@lumet/shared/sessions/message-types'
import type { MessageChange } from './messages-from-agent-events'

const SUBMITTED = 'Plan submitted for review'

export function addPlan(
  messages: Message[],
  plan: { path: string; text: string },
  timestamp: number,
): MessageChange {
  // The turn is handed to the user now, so the submitting call would never get its result.
  const call = messages.find(
    (message) => message.toolName?.includes('SubmitPlan') && message.toolStatus === 'executing',
  )
  // Compared by identity, so one call at most is closed; when none is executing, the list is
  // merely copied.
  const submitted = messages.map((message): Message =>
    message === call
      ? { ...message, toolStatus: 'completed', content: SUBMITTED, toolResult: SUBMITTED }
      : message,
  )
  const message: Message = {
    id: generatePlanMessageId(),
    role: 'plan',
    content: plan.text,
    timestamp,
    planPath: plan.path,
  }
  return { messages: [...submitted, message], events: [{ type: 'plan_submitted', message }] }
}
