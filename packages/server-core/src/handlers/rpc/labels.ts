import { getWorkspaceOrThrow } from '@lumet/shared/config/workspaces/workspace-registry'
import { extractLabelId } from '@lumet/shared/labels/label-entry'
import { listLabels } from '@lumet/shared/labels/label-file'
import { createLabel, deleteLabel, type CreateLabelInput } from '@lumet/shared/labels/label-operations'
import { getDescendantIds } from '@lumet/shared/labels/label-tree'
import { RPC_CHANNELS } from '@lumet/shared/protocol/channel-names'
import type { RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import type { HandlerDeps } from '../handler-deps'
import { registerHandlers } from '../register-handlers'

const { labels: CHANNELS } = RPC_CHANNELS

export const HANDLED_CHANNELS = [CHANNELS.LIST, CHANNELS.CREATE, CHANNELS.DELETE] as const

export function registerLabelsHandlers(server: RpcServer, { sessionManager: sessions }: HandlerDeps): void {
  const pushChanged = (workspaceId: string): void =>
    server.push(CHANNELS.CHANGED, { to: 'workspace', workspaceId }, workspaceId)

  registerHandlers(server, HANDLED_CHANNELS, {
    [CHANNELS.LIST]: (_ctx, workspaceId: string) => listLabels(getWorkspaceOrThrow(workspaceId).rootPath),
    [CHANNELS.CREATE]: (_ctx, workspaceId: string, input: CreateLabelInput) => {
      const { id, rootPath } = getWorkspaceOrThrow(workspaceId)
      const label = createLabel(rootPath, input)
      pushChanged(id)
      return label
    },
    [CHANNELS.DELETE]: (_ctx, workspaceId: string, labelId: string) => {
      const { id, rootPath } = getWorkspaceOrThrow(workspaceId)
      const removed = [labelId, ...getDescendantIds(listLabels(rootPath), labelId)]
      const result = deleteLabel(rootPath, labelId)
      // The files are done, but a session in memory would bring its labels back with its next save.
      for (const { id: sessionId, labels = [] } of sessions.getSessions(id)) {
        const kept = labels.filter((entry) => !removed.includes(extractLabelId(entry)))
        if (kept.length < labels.length) sessions.setSessionLabels(sessionId, kept)
      }
      pushChanged(id)
      return result
    },
  })
}
