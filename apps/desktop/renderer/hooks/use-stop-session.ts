/*
 * Gives components a stop function already bound to their jotai store.
 */
import { useStore } from 'jotai'
import { stopSession } from '@/operations/stop-session'

export function useStopSession(): (sessionId: string) => void {
  const store = useStore()
  return (sessionId) => void stopSession(store, sessionId)
}
