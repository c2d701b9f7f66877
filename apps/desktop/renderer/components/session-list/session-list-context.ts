/*
 * Gives the rows of the session list their common data and actions through one React context. The
 * list provides the value, and rows read it with the hook, which never returns null.
 */
import type { StatusConfig } from '@lumet/shared/statuses/status-types'
import { createContext, use } from 'react'
import type { SessionMeta } from '@/atoms/session-meta'

/** What all rows share. It rarely changes: each change draws every row again. */
export interface SessionListContextValue {
  workspaceId: string | null
  statuses: StatusConfig[]
  onRename: (session: SessionMeta) => void
  onSessionStatusChange: (sessionId: string, statusId: string) => void
  onArchive: (sessionId: string) => void
  onUnarchive: (sessionId: string) => void
}

export const SessionListContext = createContext<SessionListContextValue | null>(null)

export function useSessionListContext(): SessionListContextValue {
  const context = use(SessionListContext)
  // The default of the context is null, so a row drawn without a provider fails here and not later
  // at some missing action.
  if (!context) throw new Error('useSessionListContext must be used within SessionList')
  return context
}
