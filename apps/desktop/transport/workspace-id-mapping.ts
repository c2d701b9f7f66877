/** A remote workspace has one id in this app and another on its server. */
export interface WorkspaceIdMapping {
  localId: string
  remoteId: string
}

/** The argument as the workspace's server knows it. Only an id itself or a record's `workspaceId` is replaced. */
export function withWorkspaceId(arg: unknown, { localId, remoteId }: WorkspaceIdMapping): unknown {
  if (arg === localId) return remoteId
  const namesWorkspace =
    typeof arg === 'object' && arg !== null && (arg as { workspaceId?: unknown }).workspaceId === localId
  return namesWorkspace ? { ...arg, workspaceId: remoteId } : arg
}

/** What the workspace's server pushed, as the page knows it: a push about a whole workspace names it first. */
export function withOwnWorkspaceId(args: unknown[], { localId, remoteId }: WorkspaceIdMapping): unknown[] {
  return args[0] === remoteId ? [localId, ...args.slice(1)] : args
}
