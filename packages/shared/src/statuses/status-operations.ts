/*
 * Changes a workspace's list of statuses and moves sessions away from those that go. The
 * operations work on a whole list in memory, loaded or, for a reset, built from the defaults, and
 * save it only after their checks, so a refused call leaves the list on disk as it was. Deleting
 * and resetting then look through the stored sessions. Loading and saving happen within one
 * synchronous call, while the changes to sessions go on after it has returned.
 */
import { readSessionHeader } from '../sessions/session-file'
import { getSessionFilePath } from '../sessions/session-folders'
import { changeStoredSession, listSessions } from '../sessions/session-store'
import { freeSlug, slugFromName } from '../utils/name-slug'
import { FALLBACK_STATUS_ID, getDefaultStatusConfig } from './default-statuses'
import { loadStatusConfig, saveStatusConfig } from './status-file'
import type { StatusConfig, WorkspaceStatusConfig } from './status-types'

/**
 * The id, the order and the two flags are left out: createStatus sets them itself, and an update
 * can't reach them.
 */
export type CreateStatusInput = Pick<StatusConfig, 'label' | 'color' | 'icon' | 'category'>
export type StatusUpdate = Partial<CreateStatusInput>

export function createStatus(workspaceRootPath: string, input: CreateStatusInput): StatusConfig {
  const config = loadStatusConfig(workspaceRootPath)
  const { label, color, icon, category } = input
  // The id is made from the label once and stays when the label changes, since sessions store it.
  // A second "Waiting" becomes "waiting-2". The order is one above the highest: 5 after 0 to 4.
  const status: StatusConfig = {
    // A name without any ASCII letter or digit gives no slug.
    id: freeSlug(slugFromName(label) || 'status', (id) => config.statuses.some((other) => other.id === id)),
    label,
    ...(color !== undefined && { color }),
    ...(icon !== undefined && { icon }),
    category,
    isFixed: false,
    isDefault: false,
    order: Math.max(-1, ...config.statuses.map((other) => other.order)) + 1,
  }
  config.statuses.push(status)
  saveStatusConfig(workspaceRootPath, config)
  return status
}

export function updateStatus(
  workspaceRootPath: string,
  statusId: string,
  updates: StatusUpdate,
): StatusConfig {
  const config = loadStatusConfig(workspaceRootPath)
  const status = requireStatus(config, statusId)
  // Only a real change is refused, so a caller may send back all the fields of a fixed status.
  if (status.isFixed && updates.category !== undefined && updates.category !== status.category) {
    throw new Error('Cannot change category of fixed status')
  }
  if (updates.label !== undefined) status.label = updates.label
  if (updates.color !== undefined) status.color = updates.color
  if (updates.icon !== undefined) status.icon = updates.icon
  if (updates.category !== undefined) status.category = updates.category
  saveStatusConfig(workspaceRootPath, config)
  return status
}

/**
 * Gives the entry of the list itself and not a copy; updateStatus relies on this when it changes
 * the entry and saves the list.
 */
function requireStatus(config: WorkspaceStatusConfig, statusId: string): StatusConfig {
  const status = config.statuses.find((other) => other.id === statusId)
  if (!status) throw new Error(`Status '${statusId}' not found`)
  return status
}

export function deleteStatus(workspaceRootPath: string, statusId: string): { migrated: number } {
  const config = loadStatusConfig(workspaceRootPath)
  const status = requireStatus(config, statusId)
  if (status.isFixed) throw new Error(`Cannot delete fixed status '${statusId}'`)
  if (status.isDefault) throw new Error(`Cannot delete default status '${statusId}'. Modify it instead.`)
  config.statuses = config.statuses.filter((other) => other.id !== statusId)
  // Saved before any session is touched: if this throws, no session has lost a status that still
  // exists.
  saveStatusConfig(workspaceRootPath, config)
  return { migrated: migrateSessionsFromDeletedStatus(workspaceRootPath, (stored) => stored === statusId) }
}

/** Statuses that the list leaves out keep their place number. */
export function reorderStatuses(workspaceRootPath: string, orderedIds: string[]): void {
  const config = loadStatusConfig(workspaceRootPath)
  // The position in the given list becomes the number, and an id given twice ends with its later
  // one. A status left out may share a number with one that is named; listStatuses then shows them
  // in stored order.
  orderedIds.forEach((id, position) => {
    const status = config.statuses.find((other) => other.id === id)
    if (!status) throw new Error(`Invalid status ID: ${id}`)
    status.order = position
  })
  saveStatusConfig(workspaceRootPath, config)
}

/**
 * Drops added statuses and undoes edits to the default ones. Sessions whose id is also in the
 * default list keep it.
 */
export function resetToDefaults(workspaceRootPath: string): void {
  const config = getDefaultStatusConfig()
  saveStatusConfig(workspaceRootPath, config)
  migrateSessionsFromDeletedStatus(
    workspaceRootPath,
    (stored) => !config.statuses.some((status) => status.id === stored),
  )
}

/** Starts the change of every session whose own status is gone, and gives their number. */
function migrateSessionsFromDeletedStatus(
  workspaceRootPath: string,
  isDeleted: (stored: string) => boolean,
): number {
  const sessions = listSessions(workspaceRootPath).filter(({ id }) => {
    // The list shows a status that is gone as the fallback already; the header still has it.
    const header = readSessionHeader(getSessionFilePath(workspaceRootPath, id))
    const stored = header?.sessionStatus ?? header?.todoState
    return !!stored && isDeleted(stored)
  })
  for (const { id } of sessions) {
    changeStoredSession(workspaceRootPath, id, (session) => {
      // It may have got another one just now.
      if (!session.sessionStatus || isDeleted(session.sessionStatus))
        session.sessionStatus = FALLBACK_STATUS_ID
    }).catch((error: unknown) =>
      console.error(`Could not move session ${id} to the status '${FALLBACK_STATUS_ID}':`, error),
    )
  }
  // Counts the changes started, some of which may still fail.
  return sessions.length
}
