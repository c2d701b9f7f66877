import { DEFAULT_CONVERSATION_WORKSPACE_KIND } from '@lumet/shared/config/workspaces/protected-workspace'
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'

export interface WorkspaceGroups {
  pinned: Workspace[]
  unpinned: Workspace[]
  /** For chats without a project. It can't be moved. */
  conversations: Workspace[]
}

export type SortableGroup = Exclude<keyof WorkspaceGroups, 'conversations'>

export const isConversationWorkspace = ({ kind }: Workspace) => kind === DEFAULT_CONVERSATION_WORKSPACE_KIND

/** As they stand in the sidebar. An order that was just made by hand holds before that of the list. */
export function groupWorkspaces(workspaces: Workspace[], order: readonly string[] = []): WorkspaceGroups {
  const named = order.flatMap((id) => workspaces.find((workspace) => workspace.id === id) ?? [])
  const all = [...named, ...workspaces.filter(({ id }) => !order.includes(id))]
  const projects = all.filter((workspace) => !isConversationWorkspace(workspace))
  return {
    pinned: projects.filter(({ pinned }) => pinned),
    unpinned: projects.filter(({ pinned }) => !pinned),
    conversations: all.filter(isConversationWorkspace),
  }
}

/** The order of all projects after one group was sorted anew. */
export function orderAfterDrop(groups: WorkspaceGroups, group: SortableGroup, sorted: Workspace[]): string[] {
  const { pinned, unpinned }: WorkspaceGroups = { ...groups, [group]: sorted }
  return [...pinned, ...unpinned].map(({ id }) => id)
}
