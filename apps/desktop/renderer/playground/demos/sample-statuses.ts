/*
 * Builds three sample statuses whose order, 0 to 2, matches their place in the array; none is
 * fixed or a default, and only the last is closed.
 */
import type { StatusConfig } from '@lumet/shared/statuses/status-types'

const status = (
  order: number,
  id: string,
  label: string,
  color: string,
  category: StatusConfig['category'],
): StatusConfig => ({ id, label, color, category, order, isFixed: false, isDefault: false })

export const SAMPLE_STATUSES = [
  status(0, 'todo', 'Todo', 'foreground/50', 'open'),
  status(1, 'in-progress', 'In Progress', 'info', 'open'),
  status(2, 'done', 'Done', 'success', 'closed'),
]
