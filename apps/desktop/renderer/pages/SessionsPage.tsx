import { sessionSelection } from '@/atoms/entity-selection'
import { SessionMultiSelectPanel } from '@/components/session-list/SessionMultiSelectPanel'
import { useAppShellContext } from '@/contexts/app-shell-context'
import type { SessionsNavigationState } from '@/navigation/navigation-types'
import { ChatPage } from './ChatPage'
import { DraftChatPage } from './DraftChatPage'

/** The session that a route names, or a new one; while several are selected, what can be done with them. */
export function SessionsPage({ state: { details, filter } }: { state: SessionsNavigationState }) {
  const isMultiSelectActive = sessionSelection.useIsMultiSelectActive()
  // The chats in the other panels stay on show.
  const isFocusedPanel = useAppShellContext().isFocusedPanel !== false
  if (isMultiSelectActive && isFocusedPanel) return <SessionMultiSelectPanel />
  return details ? <ChatPage sessionId={details.sessionId} /> : <DraftChatPage filter={filter} />
}
