/*
 * Turns the conditions of an automation into labelled rows of translated text. Each condition
 * gives one row, however deep it nests: describe calls itself for the children of a group and
 * joins their texts. The casts to condition types check nothing, so what is not known is shown as
 * it stands or as unknown.
 */
import { isRecord } from '@lumet/core/is-record'
import {
  VALID_WEEKDAYS,
  type StateCondition,
  type TimeCondition,
} from '@lumet/shared/automations/automations-schema'
import { i18n } from '@lumet/shared/i18n/setup'

/**
 * Only these have a translated name; describeState shows other fields as the file spells them.
 */
const NAMED_FIELDS = ['permissionMode', 'sessionStatus', 'isFlagged', 'labels', 'sessionName']

const say = (key: string, values?: Record<string, string>) => i18n.t(`automations.condition.${key}`, values)

/** A row for each condition. Nobody has checked the file that they are from. */
export function flattenConditions(conditions: unknown[]): { label: string; description: string }[] {
  return conditions.map((condition) => {
    // A group takes the label of its first child, one level down: a "not" around a time is
    // labelled Time. If that child is itself a group, the label is the general one, as it is for
    // an empty group.
    const named = listChildren(condition)?.[0] ?? condition
    const kind = isRecord(named) ? named.condition : undefined
    const label = say(kind === 'time' || kind === 'state' ? kind : 'other')
    return { label, description: describe(condition) }
  })
}

function listChildren(condition: unknown): unknown[] | undefined {
  return isRecord(condition) && Array.isArray(condition.conditions) ? condition.conditions : undefined
}

function describe(condition: unknown): string {
  const children = listChildren(condition) ?? []
  // What is no record makes this false, which matches no case and ends in the default.
  switch (isRecord(condition) && condition.condition) {
    case 'time':
      return describeTime(condition as TimeCondition)
    case 'state':
      return describeState(condition as StateCondition)
    case 'and':
      return join('and', children.map(describe))
    case 'or':
      return join('or', children.map(describe))
    case 'not':
      // Each child is negated by itself and the results are joined with "and": the group holds
      // when none of them does.
      return join(
        'and',
        children.map((child) => say('not', { condition: describe(child) })),
      )
    default:
      return say('unknown')
  }
}

/**
 * Joins from the left, two at a time, because the phrase has two slots: a, b, c becomes "a or b",
 * then that "or c". No parts give an empty text.
 */
function join(word: 'and' | 'or', [first = '', ...others]: string[]): string {
  return others.reduce((before, second) => say(word, { first: before, second }), first)
}

function describeTime({ weekday, after, before, timezone }: TimeCondition): string {
  // A weekday may be a single word or a list; flat makes a list of both.
  const parts = [
    weekday && [weekday].flat().map(nameWeekday).join(', '),
    after && say('after', { time: after }),
    before && say('before', { time: before }),
    timezone && `(${timezone})`,
  ]
  return parts.filter(Boolean).join(' ') || say('anyTime')
}

/** As the file has it where that is the language's own word, as in English. */
function nameWeekday(weekday: string): string {
  // A word that is not in the list gets -1 and is returned unchanged.
  const index = VALID_WEEKDAYS.findIndex((each) => each === weekday)
  if (index < 0 || i18n.language.startsWith('en')) return weekday
  // The year began on a Monday.
  const day = new Date(Date.UTC(2024, 0, 1 + index))
  // Made and formatted in UTC: in a zone west of it, midnight would still be the day before.
  return day.toLocaleDateString(i18n.language, { weekday: 'short', timeZone: 'UTC' })
}

function describeState(condition: StateCondition): string {
  const { field, from, to, contains, not_value: notValue, value } = condition
  const label = NAMED_FIELDS.includes(field) ? say(`field.${field}`) : field
  // The order decides when several keys are set: a change goes before contains, and not_value
  // before value.
  if (from !== undefined || to !== undefined) {
    const [before, after] = [from, to].map((state) => (state === undefined ? say('any') : toText(state)))
    return say('changed', { field: label, from: before!, to: after! })
  }
  if (contains) return say('has', { field: label, value: contains })
  if (field === 'isFlagged' && (notValue !== undefined || value !== undefined)) {
    // With not_value, true reads as not flagged and false as flagged; value then has no say.
    const isFlagged = notValue === undefined ? value === true : notValue !== true
    return say(isFlagged ? 'flagged' : 'notFlagged')
  }
  if (notValue !== undefined) return say('isNot', { field: label, value: toText(notValue) })
  return value === undefined ? label : say('is', { field: label, value: toText(value) })
}

const toText = (value: unknown) => (typeof value === 'string' ? value : JSON.stringify(value))
