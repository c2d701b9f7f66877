import type { ContentBadge } from '@lumet/core/text-elements'
import type { LabelConfig } from '@lumet/shared/labels/label-types'
import type { WorkspaceSettings } from '@lumet/shared/protocol/app-requests'
import type { CreateSessionOptions } from '@lumet/shared/protocol/session-requests'
import type { Message } from '@lumet/shared/sessions/message-types'
import type { LoadedSkill } from '@lumet/shared/skills/skill-types'
import type { LoadedSource } from '@lumet/shared/sources/source-types'
import type { StatusConfig } from '@lumet/shared/statuses/status-types'
import { atom } from 'jotai'
import { atomFamily } from 'jotai-family'

/** The id of the unsent chat, whose first message makes a session. Its text is in the drafts, like that of any chat. */
export const NEW_SESSION_DRAFT_ID = '__new_session_draft__'

/** That of the one in which a diagnosis begins. */
export const DBA_DRAFT_ID = '__dba_draft__'

/** No session stands behind these yet. */
export const UNSENT_CHATS = [NEW_SESSION_DRAFT_ID, DBA_DRAFT_ID]
export const isUnsentChat = (sessionId: string): boolean => UNSENT_CHATS.includes(sessionId)

export interface NewSessionDraftState {
  createOptions: CreateSessionOptions
  badges?: ContentBadge[]
  /** The first message, while its session is being made. */
  message?: Message
}

export const unsentChatAtomFamily = atomFamily((_draftId: string) =>
  atom<NewSessionDraftState>({ createOptions: {} }),
)
export const newSessionDraftAtom = unsentChatAtomFamily(NEW_SESSION_DRAFT_ID)

// Of the window's workspace.
export const skillsAtom = atom<LoadedSkill[]>([])
export const areSkillsLoadingAtom = atom(false)
export const sourcesAtom = atom<LoadedSource[]>([])
export const sessionStatusesAtom = atom<StatusConfig[]>([])
export const labelsAtom = atom<LabelConfig[]>([])
export const workspaceSettingsAtom = atom<WorkspaceSettings | null>(null)
