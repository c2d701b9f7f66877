import type { AvailableCommandsResult } from '@lumet/shared/protocol/session-commands'
import type { SessionManager } from './session-manager'

/** With the commands and skills that the engine offers after the change, as far as it says. */
export interface SkillChangeResult<Skill> extends AvailableCommandsResult {
  skill?: Skill
}

export type ProcessingStopReason = 'complete' | 'interrupted' | 'error' | 'timeout'

/**
 * What handlers ask of the session manager, and what its rooms ask of one another where a direct import would run in a
 * circle.
 */
export type SessionOperations = Omit<SessionManager, 'context'>
