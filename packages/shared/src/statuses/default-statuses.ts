import type { StatusCategory, StatusConfig, WorkspaceStatusConfig } from './status-types'

/** What a session has whose own status is absent or gone. */
export const FALLBACK_STATUS_ID = 'todo'

/** The list of a new workspace: a fresh record on every call. */
export function getDefaultStatusConfig(): WorkspaceStatusConfig {
  const status = (
    order: number,
    id: string,
    label: string,
    category: StatusCategory,
    isFixed: boolean,
  ): StatusConfig => ({ id, label, category, isFixed, isDefault: !isFixed, order })
  return {
    version: 1,
    statuses: [
      status(0, 'backlog', 'Backlog', 'open', false),
      status(1, 'todo', 'Todo', 'open', true),
      status(2, 'needs-review', 'Needs Review', 'open', false),
      status(3, 'done', 'Done', 'closed', true),
      status(4, 'cancelled', 'Cancelled', 'closed', true),
    ],
    defaultStatusId: FALLBACK_STATUS_ID,
  }
}
