import type { ManagedSession } from '../managed-session'
import type { SessionContext } from '../session-context'

/** The host keeps the computer awake while a session works. */
export function setProcessing(context: SessionContext, managed: ManagedSession, isProcessing: boolean): void {
  if (managed.isProcessing === isProcessing) return
  managed.isProcessing = isProcessing
  if (isProcessing) context.hooks.onSessionStarted()
  else context.hooks.onSessionStopped()
}

/** Makes the session busy with a new turn, and gives the turn's number. */
export function claimTurn(context: SessionContext, managed: ManagedSession): number {
  setProcessing(context, managed, true)
  managed.stopRequested = false
  managed.tellAgentOfMessage = undefined
  managed.turnMessageId = undefined
  managed.streamingText = ''
  managed.processingGeneration += 1
  return managed.processingGeneration
}

/** False once the turn has ended, though the agent or a slow start may still be at it. */
export function isCurrentTurn(managed: ManagedSession, turn: number): boolean {
  return managed.isProcessing && managed.processingGeneration === turn && !managed.isDeleted
}
