/*
 * Turns the unchecked content of the automations' file into an AutomationsConfig, or into a list
 * of issues. AutomationsConfigSchema nests the others: events hold matchers, matchers hold
 * conditions and actions, and logical conditions hold further conditions. Prompt and webhook
 * actions must fit their own schemas, while an action of another type passes whole. Only when all
 * shapes are right does foldEvents put the matchers under the events' current names.
 */
import { createLogger } from '@lumet/core/scoped-logger'
import * as z from 'zod'
import { PERMISSION_MODE_ORDER } from '../dadud/permission-mode'
import { DEPRECATED_EVENT_ALIASES, VALID_EVENTS } from './automation-events'

const log = createLogger('automations')

export const VALID_WEEKDAYS = ['mon', 'tue', 'wed', 'thu', 'fri', 'sat', 'sun'] as const

/**
 * Both parts need two digits: '09:05' passes, '9:05' does not.
 */
const TimeOfDay = z.string().regex(/^\d{2}:\d{2}$/, 'Must be HH:MM format')

const TimeConditionSchema = z.object({
  condition: z.literal('time'),
  after: TimeOfDay.optional(),
  before: TimeOfDay.optional(),
  weekday: z.array(z.enum(VALID_WEEKDAYS)).optional(),
  timezone: z.string().optional(),
})

const StateConditionSchema = z
  .object({
    condition: z.literal('state'),
    field: z.string().min(1, 'Field name cannot be empty'),
    value: z.unknown().optional(),
    from: z.unknown().optional(),
    to: z.unknown().optional(),
    contains: z.string().optional(),
    not_value: z.unknown().optional(),
  })
  .superRefine((condition, context) => {
    // Counts keys, not values, so that a value of null or false is an operator, too. `from` and
    // `to` are one group: both together count 1 and pass, while `value` beside `contains` counts 2
    // and is refused.
    const groups = [
      'value' in condition,
      'from' in condition || 'to' in condition,
      'contains' in condition,
      'not_value' in condition,
    ].filter(Boolean).length
    if (groups === 1) return
    const rule = groups === 0 ? 'have at least one operator' : 'use exactly one operator group'
    context.addIssue({
      code: 'custom',
      path: ['field'],
      message: `State condition must ${rule} (value, from/to, contains, or not_value)`,
    })
  })

export type TimeCondition = z.infer<typeof TimeConditionSchema>
export type StateCondition = z.infer<typeof StateConditionSchema>
/**
 * Written by hand, since it contains itself by way of AutomationCondition, and inferring it from
 * its schema would go round in a circle. A change here needs the same change in
 * LogicalConditionSchema.
 */
export interface LogicalCondition {
  condition: 'and' | 'or' | 'not'
  conditions: AutomationCondition[]
}
export type AutomationCondition = TimeCondition | StateCondition | LogicalCondition

const LogicalConditionSchema = z.object({
  condition: z.enum(['and', 'or', 'not']),
  // A getter puts off the look at AutomationConditionSchema, which is declared further down and
  // itself needs this schema. As a plain property it would be read before it is initialised, and
  // throw on import.
  get conditions(): z.ZodArray<z.ZodType<AutomationCondition>> {
    return z.array(AutomationConditionSchema).min(1, 'Logical condition must have at least one sub-condition')
  },
})

const AutomationConditionSchema: z.ZodType<AutomationCondition> = z.discriminatedUnion('condition', [
  TimeConditionSchema,
  StateConditionSchema,
  LogicalConditionSchema,
])

const PromptActionSchema = z.object({
  type: z.literal('prompt'),
  prompt: z.string().min(1, 'Prompt cannot be empty'),
  llmConnection: z.string().min(1).optional(),
  model: z.string().min(1).optional(),
})

/**
 * A URL with a $ anywhere skips isWebAddress, so passing this schema doesn't mean that the URL can
 * be parsed as it stands.
 */
export const WebhookActionSchema = z.object({
  type: z.literal('webhook'),
  url: z
    .string()
    .min(1, 'URL cannot be empty')
    .refine((url) => url.includes('$') || isWebAddress(url), {
      message: 'URL must be a valid http/https URL or contain $VAR templates',
    }),
  method: z.enum(['GET', 'POST', 'PUT', 'PATCH', 'DELETE']).optional(),
  headers: z.record(z.string(), z.string()).optional(),
  bodyFormat: z.enum(['json', 'form', 'raw']).optional(),
  body: z.unknown().optional(),
  captureResponse: z.boolean().optional(),
  auth: z
    .discriminatedUnion('type', [
      z.object({ type: z.literal('basic'), username: z.string().min(1), password: z.string() }),
      z.object({ type: z.literal('bearer'), token: z.string().min(1) }),
    ])
    .optional(),
})

function isWebAddress(url: string): boolean {
  // Asks canParse first, because `new URL` throws on what it can't parse. The protocol comes with
  // its colon: 'https:' fits, 'ftp:' does not.
  return URL.canParse(url) && /^https?:$/.test(new URL(url).protocol)
}

export type PromptAction = z.infer<typeof PromptActionSchema>
export type WebhookAction = z.infer<typeof WebhookActionSchema>
/** Nothing runs an action of another type, but it outlives every rewrite of the file. */
export type OtherAction = { type: string; [key: string]: unknown }
/**
 * As the type of OtherAction is any string, comparing `type` with 'webhook' doesn't narrow this
 * union to WebhookAction alone; that takes a type guard.
 */
export type AutomationAction = PromptAction | WebhookAction | OtherAction

const ActionDefinitionSchema = z
  .looseObject({ type: z.string() })
  .transform((action, context): AutomationAction => {
    // The loose object has kept all keys, so an unknown type goes on with everything that was
    // written in it.
    if (action.type !== 'prompt' && action.type !== 'webhook') return action
    const parsed = (action.type === 'prompt' ? PromptActionSchema : WebhookActionSchema).safeParse(action)
    if (parsed.success) return parsed.data
    // Paths are relative to the action, and Zod puts the way to it in front: an empty prompt is
    // reported at its own field, not at the whole action.
    for (const { path, message } of parsed.error.issues) {
      context.addIssue({ code: 'custom', path: [...path], message })
    }
    // Only satisfies the return type; the issues added above are what makes the parse fail.
    return z.NEVER
  })

const AutomationMatcherSchema = z.object({
  id: z.string().optional(),
  name: z.string().optional(),
  matcher: z.string().optional(),
  cron: z.string().optional(),
  timezone: z.string().optional(),
  permissionMode: z.enum(PERMISSION_MODE_ORDER).optional(),
  labels: z.array(z.string()).optional(),
  enabled: z.boolean().optional(),
  conditions: z.array(AutomationConditionSchema).optional(),
  actions: z.array(ActionDefinitionSchema).min(1, 'At least one action required'),
})

export type AutomationMatcher = z.infer<typeof AutomationMatcherSchema>

export interface AutomationsConfig {
  version?: number
  /** By event, with the events' current names. */
  automations: Record<string, AutomationMatcher[]>
}

export const AutomationsConfigSchema = z
  .object({
    version: z.number().optional(),
    automations: z.record(z.string(), z.array(AutomationMatcherSchema)).optional(),
  })
  .transform(({ version, automations }): AutomationsConfig => ({
    ...(version !== undefined && { version }),
    automations: foldEvents(automations ?? {}),
  }))

/** Puts matchers under the current names of their events, and drops those of events that do not exist. */
function foldEvents(automations: Record<string, AutomationMatcher[]>): Record<string, AutomationMatcher[]> {
  const folded: Record<string, AutomationMatcher[]> = {}
  const unknown: string[] = []
  for (const [name, matchers] of Object.entries(automations)) {
    // Comes before the look at the aliases, so a deprecated name has to be in VALID_EVENTS as
    // well, or its matchers are dropped. That costs a warning in the log, not an error.
    if (!VALID_EVENTS.includes(name)) {
      unknown.push(name)
      continue
    }
    // Old and current name may both be in the file: two matchers under the one and one under the
    // other end up as three in one list, in the order of the file.
    const current = DEPRECATED_EVENT_ALIASES.get(name)
    if (current) log.warn(`Deprecated event name "${name}" — use "${current}" instead`)
    ;(folded[current ?? name] ??= []).push(...matchers)
  }
  if (unknown.length > 0) log.warn(`Unknown event types ignored: ${unknown.join(', ')}`)
  return folded
}
