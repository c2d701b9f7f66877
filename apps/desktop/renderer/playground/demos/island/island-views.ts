import type { IslandTransitionConfig } from '@/playground/parts/island/island-motion'

export type IslandViewId = 'compact' | 'confirm-follow-up' | 'confirm-ask-inline'

export const ISLAND_VIEWS: Record<string, IslandViewId> = {
  Compact: 'compact',
  'Follow up': 'confirm-follow-up',
  'Ask inline': 'confirm-ask-inline',
}

export interface IslandMotion extends Required<IslandTransitionConfig> {
  /** The island grows out of a place on the page instead. */
  isMorphing: boolean
}
