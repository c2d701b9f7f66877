import type { ContentBadge } from '@lumet/core/text-elements'
import type { LabelConfig } from '@lumet/shared/labels/label-types'
import type { WorkspaceSettings } from '@lumet/shared/protocol/app-requests'
import type { CreateSessionOptions } from '@lumet/shared/protocol/session-requests'
import type { Message } from '@lumet/shared/sessions/message-types'
import type { LoadedSkill } from '@lumet/shared/skills/skill-types'
import type { LoadedSource } from '@lumet/shared/sources/source-types'
import type { StatusConfig } from '@lumet/shared/statuses/status-types'
import { atom } from 'jotai'

/** The id of the unsent chat, whose first message makes a session. Its text is in the drafts, like that of any chat. */
export const NEW_SESSION_DRAFT_ID = '__new_session_draft__'

export interface NewSessionDraftState {
  createOptions: CreateSessionOptions
  badges?: ContentBadge[]
  /** The first message, while its session is being made. */
  message?: Message
}

export const newSessionDraftAtom = atom<NewSessionDraftState>({ createOptions: {} })

// Of the window's workspace.
export const skillsAtom = atom<LoadedSkill[]>([])
export const sourcesAtom = atom<LoadedSource[]>([])
export const sessionStatusesAtom = atom<StatusConfig[]>([])
export const labelsAtom = atom<LabelConfig[]>([])
export const workspaceSettingsAtom = atom<WorkspaceSettings | null>(null)
