import type { PermissionMode } from '@lumet/shared/dadud/permission-mode'
import type { createStore } from 'jotai'
import type { NewChatActionParams } from '@/atoms/shell-types'
import type { DesktopApi } from '../../transport/desktop-api'
import type { SessionDrafts } from './session-drafts'
import type { StaleSessionRecovery } from './stale-session-recovery'

export type Store = ReturnType<typeof createStore>

/** How the root moves its window. */
export interface WindowView {
  getSelectedSessionId(): string | null
  /** Whether it is at the chats, even where one is shown no more. */
  isAtChats(): boolean
  /** Every panel that shows the session goes on with the other one. Null: it is gone. */
  replaceSession(sessionId: string, newId: string | null): void
  /** Goes to the session, wherever the window is. */
  showSession(sessionId: string): void
  showNewChat(params?: NewChatActionParams): void
}

export interface WorkspaceSwitch {
  count: number
  /** Switches run one after the other. */
  last: Promise<void>
  /** Where the window is going. */
  target?: string
  /** Where the server has the window, once that was ever changed. */
  serverWorkspaceId?: string
  /** Whether it was on another server since a workspace was last shown: drafts and permission mode are read anew then. */
  hasLeftServer?: boolean
  /** Ends the wait for what the workspace holds where the window arrives. */
  stopReading?: () => void
  pendingRoute?: { workspaceId: string; route: string }
}

/** What is known of the permission mode that all chats have in common. */
export interface GlobalMode {
  /** Raised whenever the page asks for the mode or hears of another: an answer to an earlier question is out of date. */
  request: number
  /** The user's choices that the server has not answered, what held before, and what it told since. */
  underWay: number
  held?: PermissionMode
  told?: PermissionMode
}

/** What lives as long as a window's page, and is handed to all that the root does. */
export interface Root {
  store: Store
  api: DesktopApi
  view: WindowView
  drafts: SessionDrafts
  /** Raised by each list load and workspace switch: the answer of an earlier one comes too late. */
  listRequest: number
  /** The list of the window's workspace could not be read when it was last asked for. */
  hasListFailed?: boolean
  workspaceSwitch: WorkspaceSwitch
  globalMode: GlobalMode
  /** Sessions that were deleted or have another id now: late events must not bring them back. */
  goneSessionIds: Set<string>
  /** Sessions that this window is about to delete. */
  deletingSessionIds: Set<string>
  staleSessions: StaleSessionRecovery
  /** By their requests' ids: those into which something was typed before the window went to another workspace. */
  leftQuestions: Map<string, { sessionId: string; workspaceId: string | null }>
  /** The last message that is on its way from here to each session. */
  sending: Map<string, Promise<void>>
}
