/*
 * Lists, creates and deletes the labels of a workspace and tells its clients of changes. A change
 * first alters the label files, then lets the session manager know that the user made it, and
 * pushes the notice last, so that whoever reads the labels upon it finds the new state. Deleting
 * also takes the labels off the sessions before that notice.
 */
import { getWorkspaceOrThrow } from '@lumet/shared/config/workspaces/workspace-registry'
import { extractLabelId } from '@lumet/shared/labels/label-entry'
import { listLabels } from '@lumet/shared/labels/label-file'
import { createLabel, deleteLabel } from '@lumet/shared/labels/label-operations'
import { findLabelById, getDescendantIds } from '@lumet/shared/labels/label-tree'
import { LABELS } from '@lumet/shared/protocol/contracts/labels'
import type { RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import type { HandlerDeps } from '../handler-deps'
import { makeOnce } from '../../transport/make-once'
import { registerHandlers } from '../register-handlers'

export function registerLabelsHandlers(server: RpcServer, { sessionManager: sessions }: HandlerDeps): void {
  const pushChanged = (workspaceId: string): void =>
    server.push(LABELS.onLabelsChanged, { to: 'workspace', workspaceId }, workspaceId)

  registerHandlers(server, LABELS, {
    listLabels: (_ctx, workspaceId) => listLabels(getWorkspaceOrThrow(workspaceId).rootPath),
    createLabel: makeOnce(
      (_ctx, workspaceId, input) => {
        const { id, rootPath } = getWorkspaceOrThrow(workspaceId)
        const label = createLabel(rootPath, input)
        sessions.noteLabelsOfUser(rootPath)
        pushChanged(id)
        // The second function given to makeOnce takes the id of such a label and tells whether the
        // label is still in the tree.
        return label
      },
      ({ id }, workspaceId) =>
        findLabelById(listLabels(getWorkspaceOrThrow(workspaceId).rootPath), id) !== undefined,
    ),
    deleteLabel: async (_ctx, workspaceId, labelId) => {
      const { id, rootPath } = getWorkspaceOrThrow(workspaceId)
      // Gathered before the deletion, because afterwards the tree no longer shows which labels lay
      // below this one.
      const removed = [labelId, ...getDescendantIds(listLabels(rootPath), labelId)]
      const result = deleteLabel(rootPath, labelId)
      sessions.noteLabelsOfUser(rootPath)
      // The files are done, but a session in memory would bring its labels back with its next save.
      for (const { id: sessionId, labels = [] } of sessions.getSessions(id)) {
        // An entry can hold more than the id, so the id is extracted before it is compared.
        // Sessions that lose nothing are not saved.
        const kept = labels.filter((entry) => !removed.includes(extractLabelId(entry)))
        if (kept.length < labels.length) await sessions.setSessionLabels(sessionId, kept)
      }
      pushChanged(id)
      return result
    },
  })
}
