import { getSessionPlansPath } from '@lumet/shared/sessions/session-folders'
import { isPathWithinDirectory } from '@lumet/shared/utils/path-containment'

const lastPlans = new Map<string, string>()

/** Of the plan that the session's agent submitted last, as long as the process runs. */
export function getLastPlanFilePath(sessionId: string): string | undefined {
  return lastPlans.get(sessionId)
}

export function setLastPlanFilePath(sessionId: string, path: string): void {
  lastPlans.set(sessionId, path)
}

export function clearPlanFileState(sessionId: string): void {
  lastPlans.delete(sessionId)
}

/** Also once links are followed. */
export function isPathInPlansDir(path: string, workspacePath: string, sessionId: string): boolean {
  return isPathWithinDirectory(path, getSessionPlansPath(workspacePath, sessionId))
}
