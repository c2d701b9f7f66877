/*
 * Connects the draft calls to the stored session drafts, passing the writer from the request
 * context to each so that callers cannot name another.
 */
import {
  getAllSessionDrafts,
  getSessionDraft,
  loadDraftsData,
  setSessionDraft,
} from '@lumet/shared/config/drafts/session-drafts'
import { DRAFTS } from '@lumet/shared/protocol/contracts/drafts'
import type { RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { registerHandlers } from '../register-handlers'

/** What stands in the composers, unsent. Everybody gets their own only. */
export function registerDraftsHandlers(server: RpcServer): void {
  registerHandlers(server, DRAFTS, {
    getDraft: ({ writer }, sessionId) => getSessionDraft(sessionId, writer),
    setDraft: ({ writer }, sessionId, draft) => setSessionDraft(sessionId, draft, writer),
    // Deleting is storing an empty text; void drops the result.
    deleteDraft: ({ writer }, sessionId) => void setSessionDraft(sessionId, { text: '' }, writer),
    // Only an explicit false chooses loadDraftsData; missing options take the other way.
    getAllDrafts: ({ writer }, options) =>
      options?.withContents === false ? loadDraftsData(writer) : getAllSessionDrafts(writer),
  })
}
