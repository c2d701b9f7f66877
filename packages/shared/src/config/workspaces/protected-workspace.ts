import type { Workspace } from './workspace-types'

export const DEFAULT_CONVERSATION_WORKSPACE_KIND = 'conversation'

/** A protected workspace keeps its name, its pin and its folder, and can't be removed. */
export function isProtectedWorkspace(
  workspace: Pick<Workspace, 'kind' | 'isProtected'> | null | undefined,
): boolean {
  return workspace?.isProtected === true || workspace?.kind === DEFAULT_CONVERSATION_WORKSPACE_KIND
}
