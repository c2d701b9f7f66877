import type { EntityColor } from '../colors/entity-color'

/** Applies its label to a session when the user's message matches. */
export interface AutoLabelRule {
  pattern: string
  /** Regular-expression flags; "gi" when absent. */
  flags?: string
  /** How the value is built from the match: `$1` stands for the first capture group. */
  valueTemplate?: string
  description?: string
}

export type LabelValueType = 'string' | 'number' | 'date'

export interface LabelConfig {
  /** Unique across the whole tree. */
  id: string
  name: string
  color?: EntityColor
  icon?: string
  /** The kind of value that sessions attach to the label; none for a plain label. */
  valueType?: LabelValueType
  autoRules?: AutoLabelRule[]
  children?: LabelConfig[]
}

/** The content of `labels/config.json`. */
export interface WorkspaceLabelConfig {
  version: number
  labels: LabelConfig[]
  /** Saved views, which older versions kept here. */
  smartLabels?: unknown
}

export interface CreateLabelInput extends Pick<LabelConfig, 'name' | 'color' | 'valueType'> {
  /** None for a root label. */
  parentId?: string
}
