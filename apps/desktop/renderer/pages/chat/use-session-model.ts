import {
  isSessionConnectionUnavailable,
  resolveEffectiveConnectionSlug,
} from '@lumet/shared/config/connections/connection-choice'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { resolveDisplayModel } from './display-model'

/** The model and connection that a session works with, and how they are changed. */
export function useSessionModel(sessionId: string, session: Session | null) {
  const shell = useAppShellContext()
  const { activeWorkspaceId, llmConnections, workspaceDefaultLlmConnection } = shell
  const { model, llmConnection } = session ?? {}
  const isUnavailable = isSessionConnectionUnavailable(llmConnection, llmConnections)
  const slug = resolveEffectiveConnectionSlug(llmConnection, workspaceDefaultLlmConnection, llmConnections)
  const connection = llmConnections.find((each) => each.slug === slug)
  return {
    isUnavailable,
    /** A connection that is gone stays named, so that the user sees what the session was made with. */
    connectionSlug: isUnavailable ? llmConnection : slug,
    model: isUnavailable ? (model ?? '') : resolveDisplayModel(model, connection),
    changeModel: (next: string, nextSlug = slug) => {
      shell.onOptimisticDefaultModelChange(next, nextSlug)
      if (!activeWorkspaceId) return
      window.desktopApi.setSessionModel(sessionId, activeWorkspaceId, next, nextSlug).catch(() => {})
    },
    changeConnection: (connectionSlug: string) => {
      window.desktopApi
        .sessionCommand(sessionId, { type: 'setConnection', connectionSlug })
        .catch((error: unknown) => console.error('Failed to change connection:', error))
    },
  }
}
