/*
 * Goes through a parsed automations config and gathers the problems found in each matcher as a
 * flat list of errors and warnings. Checks add to the list and go on, so one pass reports several
 * faults of the same matcher. The path of an issue grows on the way down, from the event and index
 * to the nested condition, so that it names the exact place in the file. Expressions are compiled
 * just to see whether they throw; the results are thrown away.
 */
import { CronPattern } from 'croner'
import { errorText } from '@lumet/core/error-text'
import { errorIssue, warningIssue } from '../config/validation/validation-result'
import type { ValidationIssue } from '../config/validation/validation-types'
import { TRANSITION_EVENTS } from './automation-events'
import type { AutomationCondition, AutomationMatcher, AutomationsConfig } from './automations-schema'
import { isTimeZone } from '../utils/time-zone'
import { MAX_CONDITION_DEPTH_EXCLUSIVE } from './matching/conditions'

/**
 * Depth counts from 0 for the matcher's own list, so the warning begins at depth 5, the sixth
 * list.
 */
const CONDITION_DEPTH_WARNING_THRESHOLD = 4

const MAX_REGEX_LENGTH = 500

// Read as plain text, so harmless expressions are refused too; a dangerous one would freeze the whole process.
const CATASTROPHIC_PATTERNS = [/\([^)]*[+*][^)]*\)[+*{]/, /(?:\.\*){2}|(?:\.\+){2}/, /\([^)]*\|[^)]*\)[+*{]/]

/** What the schema cannot tell of the matchers: expressions that do not compile, times and zones that do not exist. */
export function runMatcherSemanticValidations(config: AutomationsConfig, file: string): ValidationIssue[] {
  return Object.entries(config.automations).flatMap(([event, matchers]) =>
    matchers.flatMap((matcher, index) =>
      checkMatcher(matcher, event, `automations.${event}[${index}]`, file),
    ),
  )
}

function checkMatcher(
  matcher: AutomationMatcher,
  event: string,
  path: string,
  file: string,
): ValidationIssue[] {
  const { cron, timezone } = matcher
  const issues: ValidationIssue[] = []
  if (matcher.permissionMode === 'allow-all') {
    issues.push(
      warningIssue(
        file,
        `${path}.permissionMode`,
        'permissionMode "allow-all" bypasses all security checks — use with caution',
        'Consider using "safe" or "ask" permission mode instead',
      ),
    )
  }
  // An empty expression is skipped here, just as an empty cron or timezone is below.
  if (matcher.matcher) issues.push(...checkExpression(matcher.matcher, `${path}.matcher`, file))
  if (cron) {
    try {
      // The mode has to match the one the scheduler's clock uses: five fields, with none for
      // seconds.
      new CronPattern(cron, undefined, { mode: '5-part' })
    } catch (error) {
      issues.push(
        errorIssue(
          file,
          `${path}.cron`,
          `Invalid cron expression: ${errorText(error)}`,
          'Use standard 5-field cron format: minute hour day-of-month month day-of-week',
        ),
      )
    }
  }
  // An empty cron text counts as none, so it gets this warning and no syntax error.
  if (!cron && event === 'SchedulerTick') {
    const message = 'Without "cron", this automation never runs'
    issues.push(warningIssue(file, `${path}.cron`, message, 'Say when it shall run, as in "0 9 * * 1-5"'))
  }
  if (timezone && !isTimeZone(timezone)) {
    issues.push(
      errorIssue(
        file,
        `${path}.timezone`,
        `Invalid timezone: ${timezone}`,
        'Use IANA timezone format like "Europe/Budapest" or "America/New_York"',
      ),
    )
  }
  for (const [index, action] of matcher.actions.entries()) {
    if (action.type !== 'prompt' && action.type !== 'webhook') {
      const message = `Nothing runs an action of the type '${action.type}'`
      issues.push(
        warningIssue(file, `${path}.actions[${index}].type`, message, 'Use the type prompt or webhook'),
      )
    }
    // String() lets a url that is missing or no text pass through without throwing. A "$" means
    // that the final address is not known yet, so this is a warning and no error.
    if (action.type !== 'webhook' || !String(action.url).includes('$')) continue
    issues.push(
      warningIssue(
        file,
        `${path}.actions[${index}].url`,
        'Webhook URL contains variable templates — will be validated at runtime after expansion',
        'Ensure the referenced LUMET_WH_* variables are set in your shell profile',
      ),
    )
  }
  // The counterpart of the check above: there a tick without cron, here a cron without a tick. At
  // most one of the two applies to a matcher.
  if (cron && event !== 'SchedulerTick') {
    issues.push(
      warningIssue(
        file,
        `${path}.cron`,
        'Cron expressions are only used for SchedulerTick events',
        'Move this automation to the SchedulerTick event or use matcher instead',
      ),
    )
  }
  if (matcher.conditions) {
    issues.push(...validateConditionsArray(matcher.conditions, `${path}.conditions`, event, file, 0))
  }
  return issues
}

/**
 * Gives one issue at most, since each step needs the one before it: the length is checked first,
 * then whether the text compiles, and last whether its shape may backtrack without end.
 */
function checkExpression(expression: string, path: string, file: string): ValidationIssue[] {
  if (expression.length > MAX_REGEX_LENGTH) {
    return [
      errorIssue(
        file,
        path,
        `Regex pattern too long (${expression.length} chars, max ${MAX_REGEX_LENGTH})`,
        'Simplify the regex pattern or split into multiple matchers',
      ),
    ]
  }
  try {
    new RegExp(expression)
  } catch (error) {
    return [
      errorIssue(
        file,
        path,
        `Invalid regex pattern: ${errorText(error)}`,
        'Fix the regex pattern or remove the matcher to match all events',
      ),
    ]
  }
  // "(a+)+" meets the first pattern and "(foo|bar)*" the third, so both are refused, though the
  // second is harmless. The patterns have no g flag, so test() keeps no position between calls.
  if (!CATASTROPHIC_PATTERNS.some((pattern) => pattern.test(expression))) return []
  return [
    errorIssue(
      file,
      path,
      'Regex pattern rejected: potential catastrophic backtracking (ReDoS)',
      'Avoid nested quantifiers like (a+)+, (.*)+, (.+)*, ([a-z]+)+, and repeated alternation like (a|a)+',
    ),
  ]
}

/**
 * Calls itself for nested groups, one depth further each time, and returns the issues of the whole
 * subtree in the order of the file.
 */
function validateConditionsArray(
  conditions: AutomationCondition[],
  path: string,
  event: string,
  file: string,
  depth: number,
): ValidationIssue[] {
  const issues: ValidationIssue[] = []
  if (depth > CONDITION_DEPTH_WARNING_THRESHOLD) {
    issues.push(warningIssue(file, path, `Condition nesting depth ${depth} — consider simplifying`))
  }
  // Returning here also ends the recursion: conditions below the limit are not looked at, and the
  // list that is too deep gets a single error. A warning about its depth, if there was one, is
  // kept.
  if (depth >= MAX_CONDITION_DEPTH_EXCLUSIVE) {
    const message = `Condition nesting exceeds maximum depth of ${MAX_CONDITION_DEPTH_EXCLUSIVE}`
    return [...issues, errorIssue(file, path, message)]
  }
  for (const [index, condition] of conditions.entries()) {
    const place = `${path}[${index}]`
    if (condition.condition === 'time') {
      for (const field of ['after', 'before'] as const) {
        const time = condition[field]
        // Two digits are needed for the hour, and the day ends at 23:59: "09:00" passes, "9:00"
        // and "24:00" do not. A missing bound is fine, and each bound is checked by itself.
        if (time === undefined || /^(?:[01]\d|2[0-3]):[0-5]\d$/.test(time)) continue
        issues.push(errorIssue(file, `${place}.${field}`, `Invalid time value: "${time}"`))
      }
      if (condition.timezone && !isTimeZone(condition.timezone)) {
        issues.push(errorIssue(file, `${place}.timezone`, `Invalid timezone: "${condition.timezone}"`))
      }
    } else if (condition.condition === 'state') {
      // Asks whether the key is there, not what it holds, so a "from" set to undefined counts too.
      // Conditions without either key pass for every event.
      if (!('from' in condition || 'to' in condition) || TRANSITION_EVENTS.includes(event)) continue
      issues.push(
        warningIssue(
          file,
          place,
          `from/to transition checks are typically used with PermissionModeChange or SessionStatusChange events, not ${event}`,
        ),
      )
    } else {
      // What is neither time nor state is taken for a group with a list of its own. The second
      // condition of a matcher, if it is a group, continues at "conditions[1].conditions" with
      // depth 1.
      issues.push(
        ...validateConditionsArray(condition.conditions, `${place}.conditions`, event, file, depth + 1),
      )
    }
  }
  return issues
}
