import type { DraftAttachmentRef, SessionDraft } from '../../config/drafts/draft-types'
import { call } from '../contract'

export const DRAFTS = {
  getDraft: call<(sessionId: string) => Promise<SessionDraft | null>>('drafts:get'),
  /** Gives the attachments as they are stored, without what was pasted. */
  setDraft:
    call<(sessionId: string, draft: SessionDraft) => Promise<DraftAttachmentRef[] | undefined>>('drafts:set'),
  deleteDraft: call<(sessionId: string) => Promise<void>>('drafts:delete'),
  /** Whoever wants no contents gets what was pasted from `getDraft`, when it is needed. */
  getAllDrafts:
    call<(options?: { withContents: boolean }) => Promise<Record<string, SessionDraft>>>('drafts:getAll'),
}
