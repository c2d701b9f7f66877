import type { ContentBadge } from '@lumet/core/text-elements'
import type { CreateSessionOptions } from '@lumet/shared/protocol/session-requests'
import type { LoadedSkill } from '@lumet/shared/skills/skill-types'
import type { LoadedSource } from '@lumet/shared/sources/source-types'
import { atom } from 'jotai'

/** The id under which the page keeps what belongs to the session that the next first message creates. */
export const NEW_SESSION_DRAFT_ID = '__new_session_draft__'

export interface NewSessionDraftState {
  /** Only ever raised: each rise starts a fresh form. */
  nonce: number
  input: string
  createOptions: CreateSessionOptions
  badges?: ContentBadge[]
}

export const newSessionDraftAtom = atom<NewSessionDraftState>({ nonce: 0, input: '', createOptions: {} })

/** Of the window's workspace. */
export const skillsAtom = atom<LoadedSkill[]>([])
export const sourcesAtom = atom<LoadedSource[]>([])
