import type { PermissionMode } from '../../dadud/permission-mode'
import { deriveAutomationName } from '../automation-name'
import type { AppEvent, AutomationEventPayload } from '../automation-events'
import type { AutomationMatcher, PromptAction } from '../automations-schema'
import { buildEnvFromPayload } from '../matching/event-variables'
import { whenDue } from '../matching/due-run'
import { expandEnvVars } from '../matching/expand-variables'
import { parsePromptReferences } from '../matching/prompt-references'

/** A prompt that an automation wants to have run, in a session of its own. */
export interface PendingPrompt {
  matcherId?: string
  automationName: string
  prompt: string
  mentions: string[]
  labels?: string[]
  permissionMode?: PermissionMode
  llmConnection?: string
  model?: string
  timezone?: string
  event: AppEvent
  /** When it should have run, if the machine was asleep then: its "today" is that day. */
  dueAt?: number
  /** Whose change it was. */
  changedSessionId?: string
}

/** The prompts of the automations that an event set off, with the event's variables filled in. */
export function collectPrompts(
  matchers: readonly AutomationMatcher[],
  event: AppEvent,
  payload: AutomationEventPayload,
): PendingPrompt[] {
  return matchers.flatMap((matcher) => {
    const own = whenDue(matcher, payload)
    const env = buildEnvFromPayload(event, own, matcher.timezone)
    return matcher.actions.filter(isPrompt).map((action) => {
      const prompt = expandEnvVars(action.prompt, env)
      return {
        matcherId: matcher.id,
        automationName: deriveAutomationName(event, matcher),
        prompt,
        mentions: parsePromptReferences(prompt),
        labels: matcher.labels?.map((label) => expandEnvVars(label, env)),
        permissionMode: matcher.permissionMode,
        llmConnection: action.llmConnection,
        model: action.model,
        timezone: matcher.timezone,
        event,
        dueAt: own === payload ? undefined : own.timestamp,
        changedSessionId: payload.sessionId,
      }
    })
  })
}

export function isPrompt(action: { type: string }): action is PromptAction {
  return action.type === 'prompt'
}
