import { sessionPersistenceQueue } from '../sessions/persistence-queue'
import { changeStoredSession, listSessions } from '../sessions/session-store'
import { freeSlug, slugFromName } from '../utils/name-slug'
import { extractLabelId, formatLabelEntry, parseLabelEntry } from './label-entry'
import { isValidLabelId, listLabelsFlat, loadLabelConfig, saveLabelConfig } from './label-file'
import {
  collectAllIds,
  findLabelById,
  getDescendantIds,
  getLabelDisplayName,
  isValidLabelIdFormat,
} from './label-tree'
import type { CreateLabelInput, LabelConfig, LabelValueType } from './label-types'

export interface LabelUpdate extends Partial<Pick<LabelConfig, 'name' | 'color'>> {
  /** An empty text or null makes it a plain label. */
  valueType?: LabelValueType | '' | null
}

export function createLabel(workspaceRootPath: string, input: CreateLabelInput): LabelConfig {
  const config = loadLabelConfig(workspaceRootPath)
  const taken = collectAllIds(config.labels)
  const label: LabelConfig = {
    // A name without any ASCII letter or digit gives no slug.
    id: freeSlug(slugFromName(input.name) || 'label', (id) => taken.has(id)),
    name: input.name,
    ...(input.color && { color: input.color }),
    ...(input.valueType && { valueType: input.valueType }),
  }
  if (input.parentId) {
    const parent = findLabelById(config.labels, input.parentId)
    if (!parent) throw new Error(`Parent label '${input.parentId}' not found`)
    parent.children = [...(parent.children ?? []), label]
  } else {
    config.labels.push(label)
  }
  saveLabelConfig(workspaceRootPath, config)
  return label
}

/** Creates the labels that the entries name and the tree lacks; gives the entries with the ids that were made. */
export function ensureLabelsExist(workspaceRootPath: string, entries: string[]): string[] {
  return entries.map((entry) => {
    const { id, rawValue } = parseLabelEntry(entry)
    if (isValidLabelId(workspaceRootPath, id)) return entry
    // No id can hold letters of other scripts, so that these are a label's name.
    const isName = /[^\p{ASCII}]/u.test(id)
    if (!isName && !isValidLabelIdFormat(id)) return entry
    const name = isName ? id : getLabelDisplayName([], id)
    // An id too long to be made from its own name got another one; without this look every call would add a label.
    const madeBefore =
      slugFromName(name) === id
        ? undefined
        : listLabelsFlat(workspaceRootPath).find((label) => label.name === name)
    const label = madeBefore ?? createLabel(workspaceRootPath, { name, color: 'foreground/50' })
    return formatLabelEntry(label.id, rawValue)
  })
}

export function updateLabel(workspaceRootPath: string, labelId: string, updates: LabelUpdate): LabelConfig {
  const config = loadLabelConfig(workspaceRootPath)
  const label = findLabelById(config.labels, labelId)
  if (!label) throw new Error(`Label '${labelId}' not found`)
  if (updates.name !== undefined) label.name = updates.name
  if (updates.color !== undefined) label.color = updates.color
  if (updates.valueType) label.valueType = updates.valueType
  else if (updates.valueType !== undefined) delete label.valueType
  saveLabelConfig(workspaceRootPath, config)
  return label
}

/** Deletes the label with its descendants, and takes them off the sessions in the background. */
export function deleteLabel(workspaceRootPath: string, labelId: string): { stripped: number } {
  const config = loadLabelConfig(workspaceRootPath)
  const removedIds = new Set([labelId, ...getDescendantIds(config.labels, labelId)])
  if (!removeNodeFromTree(config.labels, labelId)) throw new Error(`Label '${labelId}' not found`)
  saveLabelConfig(workspaceRootPath, config)
  return { stripped: stripLabelsFromSessions(workspaceRootPath, removedIds) }
}

/** Takes one label off every session, in the background; gives how many held it. */
export function stripLabelFromSessions(workspaceRootPath: string, deletedLabelId: string): number {
  return stripLabelsFromSessions(workspaceRootPath, new Set([deletedLabelId]))
}

/** Gives how many labels were taken off, counted once for each session that held them. */
function stripLabelsFromSessions(workspaceRootPath: string, removedIds: Set<string>): number {
  let stripped = 0
  const isKept = (entry: string): boolean => !removedIds.has(extractLabelId(entry))
  for (const { id, ...listed } of listSessions(workspaceRootPath)) {
    const { labels = [] } = sessionPersistenceQueue.getPending(workspaceRootPath, id) ?? listed
    const held = new Set(labels.map(extractLabelId).filter((labelId) => removedIds.has(labelId)))
    if (!held.size) continue
    stripped += held.size
    changeStoredSession(workspaceRootPath, id, (session) => {
      session.labels = session.labels?.filter(isKept)
    }).catch((error: unknown) => console.error(`Could not take deleted labels off session ${id}:`, error))
  }
  return stripped
}

/** Puts the named siblings first, in the order given; any others follow as they stood. */
export function reorderLabels(
  workspaceRootPath: string,
  parentId: string | null | undefined,
  orderedIds: string[],
): void {
  const config = loadLabelConfig(workspaceRootPath)
  const parent = parentId ? findLabelById(config.labels, parentId) : config
  if (!parent) throw new Error(`Parent label '${parentId}' not found`)
  const siblings = 'labels' in parent ? parent.labels : parent.children
  if (!siblings) throw new Error(`Parent label '${parentId}' has no children`)
  const named = orderedIds.map((id) => {
    const label = siblings.find((sibling) => sibling.id === id)
    if (!label) throw new Error(`Invalid label ID for reorder: '${id}'`)
    return label
  })
  siblings.splice(0, siblings.length, ...new Set([...named, ...siblings]))
  saveLabelConfig(workspaceRootPath, config)
}

export function moveLabel(
  workspaceRootPath: string,
  labelId: string,
  newParentId: string | null | undefined,
): void {
  const config = loadLabelConfig(workspaceRootPath)
  if (newParentId && getDescendantIds(config.labels, labelId).includes(newParentId)) {
    throw new Error(`Cannot move label '${labelId}' into its own descendant '${newParentId}'`)
  }
  const label = removeNodeFromTree(config.labels, labelId)
  if (!label) throw new Error(`Label '${labelId}' not found`)
  if (newParentId) {
    const parent = findLabelById(config.labels, newParentId)
    if (!parent) throw new Error(`Target parent '${newParentId}' not found`)
    parent.children = [...(parent.children ?? []), label]
  } else {
    config.labels.push(label)
  }
  saveLabelConfig(workspaceRootPath, config)
}

/** Takes the node with its subtree out of the given list. */
export function removeNodeFromTree(labels: LabelConfig[], targetId: string): LabelConfig | null {
  const index = labels.findIndex((label) => label.id === targetId)
  if (index >= 0) return labels.splice(index, 1)[0]!
  for (const label of labels) {
    const removed = removeNodeFromTree(label.children ?? [], targetId)
    if (removed) return removed
  }
  return null
}
