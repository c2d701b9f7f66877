import type { EntityColor } from '../colors/entity-color'

/** A named filter over a workspace's sessions. */
export interface ViewConfig {
  id: string
  name: string
  description?: string
  color?: EntityColor
  expression: string
}

/** The content of `views.json`. */
export interface ViewsConfig {
  version: number
  views: ViewConfig[]
}
