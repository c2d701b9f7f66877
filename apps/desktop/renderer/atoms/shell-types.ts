import type { AvailableSkillDetail, AvailableSlashCommand } from '@lumet/shared/dadud/backend-events'
import type { LoadedSkill } from '@lumet/shared/skills/skill-types'

/** What the agent engine last said it can do in one folder with one connection. */
export interface OrvanCapabilitySnapshot {
  availableCommands: AvailableSlashCommand[]
  availableSkills?: string[]
  availableSkillDetails?: AvailableSkillDetail[]
  skills: LoadedSkill[]
}

/** Steps through the search matches of a shown chat. */
export interface ChatDisplayHandle {
  goToNextMatch(): void
  goToPrevMatch(): void
  matchCount: number
  currentMatchIndex: number
  isHighlighting: boolean
}

export interface ChatMatchInfo {
  sessionId: string | null
  count: number
  index: number
  isHighlighting: boolean
}

export interface NewChatActionParams {
  input?: string
  name?: string
}
