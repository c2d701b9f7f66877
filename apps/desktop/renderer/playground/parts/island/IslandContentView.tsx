import type { ReactNode } from 'react'
import type { IslandMorphTarget } from './island-motion'

export interface IslandContentViewProps {
  id: string
  /** The edges that stay in place while the island changes its size. */
  anchorX?: 'left' | 'center' | 'right'
  anchorY?: 'top' | 'center' | 'bottom'
  morphFrom?: IslandMorphTarget
  children?: ReactNode
}

/** One view of an `Island`, which draws it while it is the active one. */
export function IslandContentView({ children }: IslandContentViewProps) {
  return children
}
