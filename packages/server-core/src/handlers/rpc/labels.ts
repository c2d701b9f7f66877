import { getWorkspaceOrThrow } from '@lumet/shared/config/workspace-registry'
import { listLabels } from '@lumet/shared/labels/label-file'
import { createLabel, deleteLabel, type CreateLabelInput } from '@lumet/shared/labels/label-operations'
import { RPC_CHANNELS } from '@lumet/shared/protocol/channel-names'
import type { RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { registerHandlers } from '../register-handlers'

const { labels: CHANNELS } = RPC_CHANNELS

export const HANDLED_CHANNELS = [CHANNELS.LIST, CHANNELS.CREATE, CHANNELS.DELETE] as const

export function registerLabelsHandlers(server: RpcServer): void {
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
      const result = deleteLabel(rootPath, labelId)
      pushChanged(id)
      return result
    },
  })
}
