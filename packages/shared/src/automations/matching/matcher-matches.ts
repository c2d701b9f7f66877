import type { AppEvent, AutomationEvent, AutomationEventPayload, DadudEvent } from '../automation-events'
import { matchesAny } from '../../utils/match-patterns'
import type { AutomationMatcher } from '../automations-schema'
import { evaluateConditions } from './conditions'
import type { DadudEventInput } from './dadud-event-input'
import { getMatchValue, getMatchValueForSdkInput } from './match-value'
import { matchesCron } from './matches-cron'

/** Whether an automation does its work on this event of the app. */
export function matcherMatches(
  matcher: AutomationMatcher,
  event: AppEvent,
  payload: AutomationEventPayload,
): boolean {
  return matcherMatchesWithContext(matcher, event, getMatchValue(event, payload), payload)
}

export function matcherMatchesSdk(
  matcher: AutomationMatcher,
  event: DadudEvent,
  input: DadudEventInput,
): boolean {
  return matcherMatchesWithContext(matcher, event, getMatchValueForSdkInput(event, input), input)
}

export function matcherMatchesWithContext(
  matcher: AutomationMatcher,
  event: AutomationEvent,
  matchValue: string,
  payload: object,
): boolean {
  if (!matchesBasePredicate(matcher, event, matchValue, payload)) return false
  return evaluateConditions(matcher.conditions ?? [], { payload, matcherTimezone: matcher.timezone })
}

const MAX_COMPILED = 1000
/** Each event is held against all of them. */
const compiled = new Map<string, RegExp>()

/** Raises for what is no pattern. */
function compile(expression: string): RegExp {
  const known = compiled.get(expression)
  if (known) return known
  if (compiled.size >= MAX_COMPILED) compiled.clear()
  const pattern = new RegExp(expression)
  compiled.set(expression, pattern)
  return pattern
}

export function matchesBasePredicate(
  { enabled, cron, timezone, matcher: expression }: AutomationMatcher,
  event: AutomationEvent,
  matchValue: string,
  { since }: { since?: number } = {},
): boolean {
  if (enabled === false) return false
  if (event === 'SchedulerTick') return Boolean(cron) && matchesCron(cron!, timezone, since)
  if (!expression) return true
  try {
    return matchesAny([compile(expression)], matchValue)
  } catch {
    return false
  }
}
