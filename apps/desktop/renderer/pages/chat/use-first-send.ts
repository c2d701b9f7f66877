import { contentBadgesToTextElements } from '@lumet/core/text-elements'
import type { CreateSessionOptions } from '@lumet/shared/protocol/session-requests'
import { generateMessageId } from '@lumet/shared/sessions/message-ids'
import type { Message } from '@lumet/shared/sessions/message-types'
import type { FileAttachment } from '@lumet/shared/utils/file-attachments'
import { useStore } from 'jotai'
import { flushSync } from 'react-dom'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { draftOptionsAtomFamily } from '@/atoms/draft-session'
import { unsentChatAtomFamily } from '@/atoms/page-cells'
import { sessionAtomFamily } from '@/atoms/sessions'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { useAppShellContext } from '@/contexts/app-shell-context'
import type { SendMessage } from '@/contexts/chat-context'
import { queuePendingFocusForSession } from '@/lib/focus-input-events'
import { handOverKbCitations } from '@/operations/kb-citations'
import type { Store } from '@/operations/root'

export interface UnsentChat {
  draftId: string
  /** Puts the session, which was made with these options, in the place of the unsent chat. */
  show: (sessionId: string, options: CreateSessionOptions) => void
}

/** Makes the session out of its first message. What is typed and attached meanwhile goes into the new session's composer. */
export function useFirstSend({ draftId, show }: UnsentChat): SendMessage {
  const { t } = useTranslation()
  const store = useStore()
  const shell = useAppShellContext()
  const draft = unsentChatAtomFamily(draftId)
  const setMessage = (message: Message | undefined) => store.set(draft, (known) => ({ ...known, message }))

  /** What was written first stands first. */
  const putBeforeDraft = (text: string, attachments: FileAttachment[] = []) => {
    const [typed, attached] = [shell.getDraft(draftId), shell.getDraftAttachments(draftId)]
    shell.onInputChange(draftId, [text, typed].filter(Boolean).join('\n\n'))
    shell.onAttachmentsChange(draftId, [...attachments, ...attached])
  }

  const handOver = (id: string, options: CreateSessionOptions) => {
    // The message may have come back already.
    putBeforeDraft(shell.getDraft(id), shell.getDraftAttachments(id))
    shell.onInputChange(id, shell.getDraft(draftId))
    shell.onAttachmentsChange(id, shell.getDraftAttachments(draftId))
    queuePendingFocusForSession(id)
    // In one go: a key pressed in between would get lost.
    flushSync(() => {
      show(id, options)
      store.set(draft, { createOptions: {} })
    })
    shell.onInputChange(draftId, '')
    shell.onAttachmentsChange(draftId, [])
  }

  const send = async (...[text, attachments, skillSlugs]: Parameters<SendMessage>) => {
    const workspaceId = store.get(windowWorkspaceIdAtom)
    const { badges, message } = store.get(draft)
    if (!workspaceId || message) return
    const textElements = badges && contentBadgesToTextElements(text, badges)
    const shown = { id: generateMessageId(), role: 'user', content: text, timestamp: Date.now() } as const
    setMessage({ ...shown, textElements, isPending: true })
    try {
      const options = store.get(draftOptionsAtomFamily(draftId))
      const slugHint = options.name || text.trim() || attachments?.[0]?.name
      const { id } = await shell.onCreateSession(workspaceId, { ...options, slugHint })
      // The first answer counts on them.
      await handOverKbCitations(store, draftId, id)
      shell.onSendMessage(id, text, attachments, skillSlugs, badges)
      await untilMessageIsShown(store, id)
      // In another workspace the window goes on with what is typed there.
      if (store.get(windowWorkspaceIdAtom) === workspaceId) handOver(id, options)
    } catch (error) {
      void window.desktopApi.debugLog('[DraftChatPage] Failed to create session from draft:', String(error))
      toast.error(t('toast.unknownError'))
      setMessage(undefined)
      putBeforeDraft(text, attachments)
    }
  }
  return (...message) => void send(...message)
}

/** Its attachments are stored first, and an empty chat would show meanwhile. */
function untilMessageIsShown(store: Store, sessionId: string): Promise<void> {
  const cell = sessionAtomFamily(sessionId)
  return new Promise((resolve) => {
    const look = () => {
      if (!store.get(cell)?.messages.length) return
      stop()
      resolve()
    }
    const stop = store.sub(cell, look)
    look()
  })
}
