import {
  isSessionConnectionUnavailable,
  resolveEffectiveConnectionSlug,
} from '@lumet/shared/config/connections/connection-choice'
import { useAtomValue } from 'jotai'
import { llmConnectionsAtom, workspaceDefaultLlmConnectionAtom } from '@/atoms/window-state'
import { useSessionField } from '@/hooks/use-session-field'
import { resolveDisplayModel } from '@/lib/display-model'

/** The model and connection with which a chat works. */
export function useChatModel(sessionId: string) {
  const connections = useAtomValue(llmConnectionsAtom)
  const workspaceDefault = useAtomValue(workspaceDefaultLlmConnectionAtom)
  const model = useSessionField(sessionId, 'model')
  const chosenSlug = useSessionField(sessionId, 'llmConnection')
  const isUnavailable = isSessionConnectionUnavailable(chosenSlug, connections)
  const slug = resolveEffectiveConnectionSlug(chosenSlug, workspaceDefault, connections)
  const connection = connections.find((each) => each.slug === slug)
  return {
    isUnavailable,
    connection,
    /** A connection that is gone stays named, so that the user sees what the session was made with. */
    connectionSlug: isUnavailable ? chosenSlug : slug,
    model: isUnavailable ? (model ?? '') : resolveDisplayModel(model, connection),
  }
}
