import type { AdminApprovalWindow, SessionContext } from '../session-context'

const MAX_ADMIN_REMEMBER_MINUTES = 60

type Context = Pick<SessionContext, 'adminApprovals' | 'privilegedBroker'>

/** Another folder may hold another package of the same name. */
const toKey = (commandHash: string, directory = '') => commandHash + directory

/** From now on the same command of the same session, in the same folder, is approved without asking. */
export function storeAdminRememberApproval(
  { adminApprovals, privilegedBroker }: Context,
  sessionId: string,
  commandHash: string,
  sourceRequestId: string,
  minutes: number,
  directory?: string,
): void {
  // Not a number: compared with the clock it would never expire.
  if (Number.isNaN(minutes)) return
  const rememberForMinutes = Math.min(MAX_ADMIN_REMEMBER_MINUTES, Math.max(1, Math.floor(minutes)))
  const createdAt = Date.now()
  const expiresAt = createdAt + rememberForMinutes * 60_000
  const windows = adminApprovals.get(sessionId) ?? new Map<string, AdminApprovalWindow>()
  adminApprovals.set(
    sessionId,
    windows.set(toKey(commandHash, directory), { createdAt, expiresAt, sourceRequestId }),
  )
  privilegedBroker.auditEvent('privileged_remember_window_stored', {
    sessionId,
    commandHash,
    sourceRequestId,
    rememberForMinutes,
    createdAt,
    expiresAt,
  })
}

export function hasActiveAdminRememberApproval(
  { adminApprovals, privilegedBroker }: Context,
  sessionId: string,
  commandHash: string,
  directory?: string,
): boolean {
  const key = toKey(commandHash, directory)
  const window = adminApprovals.get(sessionId)?.get(key)
  if (!window) return false
  const { expiresAt, sourceRequestId } = window
  if (Date.now() <= expiresAt) return true
  adminApprovals.get(sessionId)?.delete(key)
  const ids = { sessionId, commandHash, sourceRequestId }
  privilegedBroker.auditEvent('privileged_remember_window_expired', { ...ids, expiresAt })
  return false
}
