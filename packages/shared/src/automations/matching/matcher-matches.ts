/*
 * Decides whether an automation answers an event. For agent events and most app events, the
 * enabled flag and the expression are tested first, then the conditions. A scheduler tick goes to
 * `findDueRun` instead, which weighs schedule and conditions and leaves the expression out.
 * Compiled expressions are kept in a map that all calls share.
 */
import type { AppEvent, AutomationEventPayload, DadudEvent } from '../automation-events'
import { matchesAny } from '../../utils/match-patterns'
import type { AutomationMatcher } from '../automations-schema'
import { evaluateConditions } from './conditions'
import { findDueRun } from './due-run'
import type { DadudEventInput } from './dadud-event-input'
import { getMatchValue, getMatchValueForSdkInput } from './match-value'

const MINUTE_MS = 60_000

/** Whether an automation does its work on this event of the app. */
export function matcherMatches(
  matcher: AutomationMatcher,
  event: AppEvent,
  payload: AutomationEventPayload,
  session?: object,
): boolean {
  if (event === 'SchedulerTick') {
    // Without `since`, only the current minute counts: at 07:00:59 the span is 07:00:00 up to, but
    // not including, 07:01:00.
    const minute = Math.floor(Date.now() / MINUTE_MS) * MINUTE_MS
    return findDueRun(matcher, payload.since ?? minute, minute + MINUTE_MS, payload) !== undefined
  }
  return matcherMatchesWithContext(matcher, getMatchValue(event, payload), payload, session)
}

export function matcherMatchesSdk(
  matcher: AutomationMatcher,
  event: DadudEvent,
  input: DadudEventInput,
): boolean {
  return matcherMatchesWithContext(matcher, getMatchValueForSdkInput(event, input), input)
}

export function matcherMatchesWithContext(
  matcher: AutomationMatcher,
  matchValue: string,
  payload: object,
  session?: object,
): boolean {
  if (!matchesBasePredicate(matcher, matchValue)) return false
  const context = { payload, session, matcherTimezone: matcher.timezone }
  return evaluateConditions(matcher.conditions ?? [], context)
}

const MAX_COMPILED = 1000
/** Each event is held against all of them. */
const compiled = new Map<string, RegExp>()

/** Raises for what is no pattern. */
function compile(expression: string): RegExp {
  const known = compiled.get(expression)
  if (known) return known
  if (compiled.size >= MAX_COMPILED) compiled.clear()
  // Without the g or y flag, a RegExp keeps no position between tests, so one object can serve
  // many events.
  const pattern = new RegExp(expression)
  compiled.set(expression, pattern)
  return pattern
}

export function matchesBasePredicate(
  { enabled, matcher: expression }: AutomationMatcher,
  matchValue: string,
): boolean {
  if (enabled === false) return false
  if (!expression) return true
  try {
    return matchesAny([compile(expression)], matchValue)
  } catch {
    // An expression that doesn't compile, such as `(`, matches nothing instead of stopping the
    // caller.
    return false
  }
}
