import { formatLabelEntry, parseLabelEntry, validateLabelValue } from './label-entry'
import { flattenLabels } from './label-tree'
import type { LabelConfig } from './label-types'

export interface LabelResolution {
  /** Label entries with the labels' ids, in the order asked for. */
  resolved: string[]
  /** The refused inputs as they came. */
  unknown: string[]
  available: string[]
  /** Why each refused input was refused. */
  reasons: Map<string, string>
}

/** Finds the labels that the agent asks for by id or name, each with a value or without. */
export function resolveSessionLabels(inputs: string[], labels: LabelConfig[]): LabelResolution {
  const all = flattenLabels(labels)
  const result: LabelResolution = {
    resolved: [],
    unknown: [],
    available: all.map((label) => label.id),
    reasons: new Map(),
  }
  for (const input of inputs) {
    const { id, rawValue } = parseLabelEntry(input)
    const label =
      all.find((candidate) => candidate.id === id) ??
      all.find((candidate) => candidate.name.toLowerCase() === id.toLowerCase())
    const reason = refusalReason(id, rawValue, label)
    if (label && !reason) {
      result.resolved.push(formatLabelEntry(label.id, rawValue))
    } else {
      result.unknown.push(input)
      result.reasons.set(input, reason!)
    }
  }
  return result
}

function refusalReason(id: string, rawValue?: string, label?: LabelConfig): string | undefined {
  if (!label) return rawValue === undefined ? 'unknown label' : `label "${id}" is not configured`
  if (rawValue === undefined) return undefined
  if (!label.valueType) return `label "${label.id}" doesn't accept a value (no valueType configured)`
  if (validateLabelValue(rawValue, label.valueType)) return undefined
  return `label "${label.id}" expects a ${label.valueType} value, got "${rawValue}"`
}

/** In words for the agent. */
export function explainLabelRejection({ unknown, reasons, available }: LabelResolution): string {
  return [
    'Labels rejected:',
    ...unknown.map((label) => `  - "${label}" — ${reasons.get(label) ?? 'unknown label'}`),
    '',
    `Available label IDs: ${available.join(', ')}.`,
    'Use "id::value" only for labels configured with a valueType (number, date, or string).',
  ].join('\n')
}
