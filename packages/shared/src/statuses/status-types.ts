import type { EntityColor } from '../colors/entity-color'

export type StatusCategory = 'open' | 'closed'

export interface StatusConfig {
  /** What sessions store, and the base name of the status's icon file. */
  id: string
  label: string
  color?: EntityColor
  /** An emoji, an http(s) URL, or the name of an image in `statuses/icons`. */
  icon?: string
  category: StatusCategory
  /** Can't be deleted and keeps its category. */
  isFixed: boolean
  /** Can't be deleted. */
  isDefault: boolean
  order: number
}

/** The content of `statuses/config.json`. */
export interface WorkspaceStatusConfig {
  version: number
  statuses: StatusConfig[]
  defaultStatusId: string
}
