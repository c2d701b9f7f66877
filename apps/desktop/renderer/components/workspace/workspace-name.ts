import { isProtectedWorkspace } from '@lumet/shared/config/workspaces/protected-workspace'
import type { TFunction } from 'i18next'

type Named = Parameters<typeof isProtectedWorkspace>[0] & { name: string }

/** The workspace for chats without a project is named by what it is for. */
export function getWorkspaceDisplayName(t: TFunction, workspace: Named): string {
  return isProtectedWorkspace(workspace) ? t('workspace.defaultConversation') : workspace.name
}
