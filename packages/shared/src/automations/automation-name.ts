/*
 * Finds a name to show for an automation. A given name wins; otherwise the first action supplies
 * one, and without a usable action the event's name does.
 */
import { cutText } from '@lumet/core/cut-text'
import type { AutomationMatcher, PromptAction, WebhookAction } from './automations-schema'
import { DEFAULT_WEBHOOK_METHOD } from './history/history-entry'

const LONGEST_NAME = 40

/** What an automation is called that has no name: after the first thing that it does. */
export function deriveAutomationName(event: string, { name, actions }: AutomationMatcher): string {
  if (name) return name
  const first = actions[0]
  if (first?.type === 'webhook') {
    const { method = DEFAULT_WEBHOOK_METHOD, url } = first as WebhookAction
    return shorten(`Webhook ${method} ${url}`)
  }
  if (first?.type !== 'prompt') return event
  const { prompt } = first as PromptAction
  const mention = /@(\S+)/.exec(prompt)?.[1]
  return mention ? `${mention} prompt` : shorten(prompt)
}

function shorten(text: string): string {
  // The three dots come on top of the 40 characters.
  return text.length > LONGEST_NAME ? `${cutText(text, LONGEST_NAME)}...` : text
}
