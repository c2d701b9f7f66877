/*
 * Reads the content of an automations file, whose shape nobody has checked, into items for lists.
 * An entry is kept if at least one of its actions can run; what else is wrong with it is told in
 * its problem. The casts are only for the compiler, so toItem checks most fields again.
 */
import { isRecord } from '@lumet/core/is-record'
import { setsOffAutomations } from '@lumet/shared/automations/automation-events'
import { deriveAutomationName } from '@lumet/shared/automations/automation-name'
import type { AutomationMatcher } from '@lumet/shared/automations/automations-schema'
import { validateAutomationsConfig } from '@lumet/shared/automations/check-automations-config'
import type { AutomationListItem, ShownAction } from './automation-item'

/** The automations of the workspace's file, in its order. One that is damaged is left out alone. */
export function parseAutomationsConfig(content: unknown): AutomationListItem[] {
  if (!isRecord(content) || !isRecord(content.automations)) return []
  const items: AutomationListItem[] = []
  for (const [event, matchers] of Object.entries(content.automations)) {
    if (!Array.isArray(matchers)) continue
    // The index counts entries that are skipped below, so it still points to the right place in
    // the file.
    for (const [matcherIndex, matcher] of (matchers as unknown[]).entries()) {
      const actions = listActions(matcher)
      if (actions.length === 0) continue
      // The length so far goes into a made-up id. It counts over all events, and changes when an
      // earlier entry comes or goes.
      items.push(toItem(event, matcherIndex, matcher as AutomationMatcher, actions, items.length))
    }
  }
  return items
}

/** Those that can run. */
function listActions(matcher: unknown): ShownAction[] {
  if (!isRecord(matcher) || !Array.isArray(matcher.actions)) return []
  // A prompt needs a text and a webhook a url. For other types the expression is false, whose type
  // is not string. An empty string passes.
  return (matcher.actions as unknown[]).filter((action): action is ShownAction => {
    if (!isRecord(action)) return false
    return (
      typeof (action.type === 'prompt' ? action.prompt : action.type === 'webhook' && action.url) === 'string'
    )
  })
}

function toItem(
  event: string,
  matcherIndex: number,
  stored: AutomationMatcher,
  actions: ShownAction[],
  count: number,
): AutomationListItem {
  // An empty text counts as missing, so an empty id gets a made-up one.
  const text = (value: unknown) => (typeof value === 'string' && value ? value : undefined)
  const list = <Entry>(value: Entry[] | undefined) => (Array.isArray(value) ? value : undefined)
  const id = text(stored.id)
  const fields = {
    matcher: text(stored.matcher),
    cron: text(stored.cron),
    timezone: text(stored.timezone),
    permissionMode: stored.permissionMode,
    labels: list(stored.labels),
    conditions: list(stored.conditions),
  }
  // Only a literal false disables an automation; a missing value leaves it enabled.
  return {
    id: id ?? `${event}-${count}`,
    hasStoredId: id !== undefined,
    event,
    matcherIndex,
    name: deriveAutomationName(event, { name: text(stored.name), actions }),
    enabled: stored.enabled !== false,
    problem: findProblem(event, stored),
    ...fields,
    actions,
  }
}

/**
 * The entry is checked as stored, with the actions that listActions left out. Only the first error
 * is told.
 */
function findProblem(event: string, stored: AutomationMatcher): string | undefined {
  if (!setsOffAutomations(event)) return `The event ${event} sets nothing off`
  // Checked in a file of its own, so that faults of its neighbours don't show up here. It is
  // always at place 0 there, whatever its matcherIndex.
  const [error] = validateAutomationsConfig({ automations: { [event]: [stored] } }).errors
  // Its place is that in a file of its own.
  return error?.replace(`automations.${event}`, '').replace(/^(\[0\]|\.0)\.?/, '')
}
