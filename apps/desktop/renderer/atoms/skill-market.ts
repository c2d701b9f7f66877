import type { SkillMarketplaceItem } from '@lumet/shared/skills/skill-market'
import { atom } from 'jotai'

interface SkillMarket {
  items: SkillMarketplaceItem[]
  isLoading: boolean
  error?: string
  /** The last question to the server: the answers to earlier ones come too late. */
  request?: symbol
}

export const skillMarketAtom = atom<SkillMarket>({ items: [], isLoading: true })

/** Ids of those that are being installed. */
export const installingMarketplaceSkillIdsAtom = atom<ReadonlySet<string>>(new Set<string>())
