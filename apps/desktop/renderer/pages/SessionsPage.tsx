import type { SessionsNavigationState } from '@/navigation/navigation-types'
import { ChatPage } from './ChatPage'
import { DraftChatPage } from './DraftChatPage'

/** The session that a route names, or a new one. */
export function SessionsPage({ state: { details, filter } }: { state: SessionsNavigationState }) {
  return details ? <ChatPage sessionId={details.sessionId} /> : <DraftChatPage filter={filter} />
}
