import { compareNames } from '../i18n/compare-names'
import type { LabelConfig } from './label-types'

export const MAX_LABEL_DEPTH = 5

export const LABEL_ID_PATTERN = /^[a-z0-9]([a-z0-9-]*[a-z0-9])?$/

export function isValidLabelIdFormat(labelId: string): boolean {
  return LABEL_ID_PATTERN.test(labelId)
}

/** Every node of the tree, each before its children. */
export function flattenLabels(labels: LabelConfig[]): LabelConfig[] {
  return labels.flatMap((label) => [label, ...flattenLabels(label.children ?? [])])
}

export interface LabelWithParentPath {
  label: LabelConfig
  /** The names of the ancestors, each followed by " / ". */
  parentPath: string
}

export function flattenLabelsWithParentPath(labels: LabelConfig[], parentPath = ''): LabelWithParentPath[] {
  return labels.flatMap((label) => [
    { label, parentPath },
    ...flattenLabelsWithParentPath(label.children ?? [], `${parentPath}${label.name} / `),
  ])
}

export function findLabelById(labels: LabelConfig[], id: string): LabelConfig | undefined {
  return flattenLabels(labels).find((label) => label.id === id)
}

export function collectAllIds(labels: LabelConfig[]): Set<string> {
  return new Set(flattenLabels(labels).map((label) => label.id))
}

export function getDescendantIds(labels: LabelConfig[], id: string): string[] {
  return flattenLabels(findLabelById(labels, id)?.children ?? []).map((label) => label.id)
}

/** The label's name, or a title made from the id of a label that is gone. */
export function getLabelDisplayName(labels: LabelConfig[], labelId: string): string {
  return findLabelById(labels, labelId)?.name ?? titleFromId(labelId)
}

function titleFromId(id: string): string {
  return id
    .split('-')
    .map((word) => word.charAt(0).toUpperCase() + word.slice(1))
    .join(' ')
}

/** A copy of the tree with the siblings of every level in the order of their names. */
export function sortLabelsForDisplay(labels: LabelConfig[]): LabelConfig[] {
  return labels
    .map((label) => (label.children ? { ...label, children: sortLabelsForDisplay(label.children) } : label))
    .sort((a, b) => compareNames(a.name, b.name))
}
