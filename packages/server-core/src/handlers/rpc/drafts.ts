import {
  deleteSessionDraft,
  getAllSessionDrafts,
  getSessionDraft,
  loadDraftsData,
  setSessionDraft,
} from '@lumet/shared/config/drafts/session-drafts'
import { DRAFTS } from '@lumet/shared/protocol/contracts/drafts'
import type { RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { registerHandlers } from '../register-handlers'

/** What stands in the composers, unsent. */
export function registerDraftsHandlers(server: RpcServer): void {
  registerHandlers(server, DRAFTS, {
    getDraft: (_ctx, sessionId) => getSessionDraft(sessionId),
    setDraft: (_ctx, sessionId, draft) => setSessionDraft(sessionId, draft),
    deleteDraft: (_ctx, sessionId) => deleteSessionDraft(sessionId),
    getAllDrafts: (_ctx, options) =>
      options?.withContents === false ? loadDraftsData() : getAllSessionDrafts(),
  })
}
