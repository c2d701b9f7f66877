import {
  deleteSessionDraft,
  getAllSessionDrafts,
  getSessionDraft,
  setSessionDraft,
} from '@lumet/shared/config/drafts/session-drafts'
import type { SessionDraft } from '@lumet/shared/config/drafts/draft-types'
import { RPC_CHANNELS } from '@lumet/shared/protocol/channel-names'
import type { HandlerFn } from '@lumet/shared/protocol/rpc-contracts'

const { drafts: CHANNELS } = RPC_CHANNELS

/** What stands in the composers, unsent. */
export function createDraftHandlers() {
  return {
    [CHANNELS.GET]: (_ctx, sessionId: string) => getSessionDraft(sessionId),
    [CHANNELS.SET]: (_ctx, sessionId: string, draft: SessionDraft) => setSessionDraft(sessionId, draft),
    [CHANNELS.DELETE]: (_ctx, sessionId: string) => deleteSessionDraft(sessionId),
    [CHANNELS.GET_ALL]: () => getAllSessionDrafts(),
  } satisfies Record<string, HandlerFn>
}
