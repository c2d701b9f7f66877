import { contentBadgesToTextElements } from '@lumet/core/text-elements'
import type { CreateSessionOptions } from '@lumet/shared/protocol/session-requests'
import { generateMessageId } from '@lumet/shared/sessions/message-ids'
import type { Message } from '@lumet/shared/sessions/message-types'
import type { FileAttachment } from '@lumet/shared/utils/file-attachments'
import { useStore } from 'jotai'
import { useState, type RefObject } from 'react'
import { flushSync } from 'react-dom'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { newSessionDraftAtom } from '@/atoms/page-cells'
import { sessionAtomFamily } from '@/atoms/sessions'
import type { RichTextInputHandle } from '@/components/composer/rich-text/rich-text-input-handle'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { queuePendingFocusForSession } from '@/lib/focus-input-events'
import { useNavigation } from '@/navigation/navigation-context'
import type { Store } from '@/operations/root'

export interface FirstSendOptions {
  createOptions: CreateSessionOptions
  field: RefObject<RichTextInputHandle | null>
  setAttachments: (attachments: FileAttachment[]) => void
}

/** Makes the session out of its first message. What is typed meanwhile goes into the new session's composer. */
export function useFirstSend({ createOptions, field, setAttachments }: FirstSendOptions) {
  const { t } = useTranslation()
  const store = useStore()
  const { activeWorkspaceId, getDraft, onCreateSession, onSendMessage, onInputChange } = useAppShellContext()
  const { navigateToSession } = useNavigation()
  const [message, setMessage] = useState<Message>()

  const handOver = (id: string) => {
    const typed = [getDraft(id), field.current?.value].filter(Boolean).join('\n\n')
    if (typed) onInputChange(id, typed)
    queuePendingFocusForSession(id)
    // In one go: a key pressed in between would get lost.
    flushSync(() => {
      navigateToSession(id)
      store.set(newSessionDraftAtom, ({ nonce }) => ({ nonce: nonce + 1, input: '', createOptions: {} }))
    })
  }

  const send = async (text: string, attachments?: FileAttachment[], skillSlugs?: string[]) => {
    if (!activeWorkspaceId || message) return
    const { badges } = store.get(newSessionDraftAtom)
    const textElements = badges && contentBadgesToTextElements(text, badges)
    const shown = { id: generateMessageId(), role: 'user', content: text, timestamp: Date.now() } as const
    setMessage({ ...shown, textElements, isPending: true })
    try {
      const slugHint = createOptions.name || text.trim() || attachments?.[0]?.name
      const { id } = await onCreateSession(activeWorkspaceId, { ...createOptions, slugHint })
      onSendMessage(id, text, attachments, skillSlugs, badges)
      await untilMessageIsShown(store, id)
      handOver(id)
    } catch (error) {
      void window.desktopApi.debugLog('[DraftChatPage] Failed to create session from draft:', String(error))
      toast.error(t('toast.unknownError'))
      setMessage(undefined)
      setAttachments(attachments ?? [])
      store.set(newSessionDraftAtom, (draft) => ({
        ...draft,
        input: [text, field.current?.value].filter(Boolean).join('\n\n'),
      }))
    }
  }
  return { message, send }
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
