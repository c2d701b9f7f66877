import { isRecord } from '@lumet/core/is-record'
import type { StateCondition, TimeCondition } from '@lumet/shared/automations/automations-schema'

const FIELD_LABELS = new Map([
  ['permissionMode', 'permission mode'],
  ['sessionStatus', 'session status'],
  ['isFlagged', 'flagged'],
  ['labels', 'label'],
  ['sessionName', 'session name'],
])

/** A row for each condition. Nobody has checked the file that they are from. */
export function flattenConditions(conditions: unknown[]): { label: string; description: string }[] {
  return conditions.map((condition) => {
    const named = listChildren(condition)?.[0] ?? condition
    const kind = isRecord(named) ? named.condition : undefined
    const label = kind === 'time' ? 'Time' : kind === 'state' ? 'State' : 'Condition'
    return { label, description: describe(condition) }
  })
}

function listChildren(condition: unknown): unknown[] | undefined {
  return isRecord(condition) && Array.isArray(condition.conditions) ? condition.conditions : undefined
}

function describe(condition: unknown): string {
  const children = listChildren(condition) ?? []
  switch (isRecord(condition) && condition.condition) {
    case 'time':
      return describeTime(condition as TimeCondition)
    case 'state':
      return describeState(condition as StateCondition)
    case 'and':
      return children.map(describe).join(' and ')
    case 'or':
      return children.map(describe).join(' or ')
    case 'not':
      return children.map((child) => `not ${describe(child)}`).join(' and ')
    default:
      return 'unknown condition'
  }
}

function describeTime({ weekday, after, before, timezone }: TimeCondition): string {
  const parts = [
    weekday && [weekday].flat().join(', '),
    after && `after ${after}`,
    before && `before ${before}`,
    timezone && `(${timezone})`,
  ]
  return parts.filter(Boolean).join(' ') || 'any time'
}

function describeState(condition: StateCondition): string {
  const { field, from, to, contains, not_value: notValue, value } = condition
  const label = FIELD_LABELS.get(field) ?? field
  if (from !== undefined || to !== undefined) {
    return `${label} changed from ${toText(from ?? 'any')} to ${toText(to ?? 'any')}`
  }
  if (contains) return `has ${label} "${contains}"`
  if (field === 'isFlagged' && (notValue !== undefined || value !== undefined)) {
    const isFlagged = notValue === undefined ? value === true : notValue !== true
    return isFlagged ? 'is flagged' : 'not flagged'
  }
  if (notValue !== undefined) return `${label} is not ${toText(notValue)}`
  return value === undefined ? label : `${label} is ${toText(value)}`
}

const toText = (value: unknown) => (typeof value === 'string' ? value : JSON.stringify(value))
