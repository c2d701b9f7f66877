import { ANY_WRITER, SERVER_OWNER, type SessionDraft } from '@lumet/shared/config/drafts/draft-types'
import type { DesktopApi } from '../../transport/desktop-api'

type DraftsApi = Pick<DesktopApi, 'getAllDrafts' | 'getDraft' | 'setDraft'>

export interface DraftWriter {
  id: string
  /** Whether the server is on another machine now, where others write in the same chats. */
  isGuest: () => boolean
  /** Earlier versions signed nothing. */
  readsUnsigned: boolean
}

/** A server has one draft for each chat, whoever typed it last. Nobody is to see, or send, what a colleague types. */
export function withOwnDrafts<Api extends DraftsApi>(api: Api, writer: DraftWriter): Api {
  const getWriter = () => (writer.isGuest() ? writer.id : SERVER_OWNER)
  const isOwn = (draft: SessionDraft | null): boolean =>
    draft?.writer ? [getWriter(), ANY_WRITER].includes(draft.writer) : writer.readsUnsigned
  return {
    ...api,
    getAllDrafts: async (options) =>
      Object.fromEntries(Object.entries(await api.getAllDrafts(options)).filter(([, draft]) => isOwn(draft))),
    async getDraft(sessionId) {
      const draft = await api.getDraft(sessionId)
      return isOwn(draft) ? draft : null
    },
    setDraft: (sessionId, draft) => api.setDraft(sessionId, { ...draft, writer: getWriter() }),
  }
}
