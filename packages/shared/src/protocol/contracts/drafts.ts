import type { SessionDraft } from '../../config/drafts/draft-types'
import { call } from '../contract'

export const DRAFTS = {
  getDraft: call<(sessionId: string) => Promise<SessionDraft | null>>('drafts:get'),
  setDraft: call<(sessionId: string, draft: SessionDraft) => Promise<void>>('drafts:set'),
  deleteDraft: call<(sessionId: string) => Promise<void>>('drafts:delete'),
  getAllDrafts: call<() => Promise<Record<string, SessionDraft>>>('drafts:getAll'),
}
