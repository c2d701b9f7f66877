import type { Agent } from '@lumet/shared/dadud/core/agent-types'
import type { ManagedSession } from '../managed-session'
import type { SessionContext } from '../session-context'

/** A session has one agent, made when it is first needed. Callers at the same time share one creation. */
export async function getOrCreateDadud(context: SessionContext, managed: ManagedSession): Promise<Agent> {
  if (managed.dadud) return managed.dadud
  managed.dadudCreatePromise ??= createFirst(context, managed).finally(
    () => (managed.dadudCreatePromise = undefined),
  )
  return managed.dadudCreatePromise
}

/** What makes agents, and judges what they do, loads with the first of them: the app is open sooner. */
async function createFirst(context: SessionContext, managed: ManagedSession): Promise<Agent> {
  const { createAgent } = await import('./create-agent')
  return createAgent(context, managed)
}
