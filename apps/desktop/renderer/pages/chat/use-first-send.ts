import { contentBadgesToTextElements } from '@lumet/core/text-elements'
import type { CreateSessionOptions } from '@lumet/shared/protocol/session-requests'
import { generateMessageId } from '@lumet/shared/sessions/message-ids'
import type { Message } from '@lumet/shared/sessions/message-types'
import type { FileAttachment } from '@lumet/shared/utils/file-attachments'
import { useStore } from 'jotai'
import { useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { newSessionDraftAtom } from '@/atoms/page-cells'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { queuePendingFocusForSession } from '@/lib/focus-input-events'
import { useNavigation } from '@/navigation/navigation-context'

/** Makes the session out of its first message. What is typed meanwhile goes into the new session's composer. */
export function useFirstSend(
  options: CreateSessionOptions,
  setAttachments: (attachments: FileAttachment[]) => void,
) {
  const { t } = useTranslation()
  const store = useStore()
  const { activeWorkspaceId, onCreateSession, onSendMessage, onInputChange } = useAppShellContext()
  const { navigateToSession } = useNavigation()
  const [message, setMessage] = useState<Message>()
  const createdId = useRef<string>(undefined)

  const changeInput = (input: string) => {
    if (createdId.current) onInputChange(createdId.current, input)
    else store.set(newSessionDraftAtom, (draft) => ({ ...draft, input }))
  }

  const send = async (text: string, attachments?: FileAttachment[], skillSlugs?: string[]) => {
    if (!activeWorkspaceId || message) return
    const { badges } = store.get(newSessionDraftAtom)
    const textElements = badges && contentBadgesToTextElements(text, badges)
    setMessage({
      id: generateMessageId(),
      role: 'user',
      content: text,
      timestamp: Date.now(),
      textElements,
      isPending: true,
    })
    try {
      const slugHint = options.name || text.trim() || attachments?.[0]?.name
      const { id } = await onCreateSession(activeWorkspaceId, { ...options, slugHint })
      const { nonce, input } = store.get(newSessionDraftAtom)
      createdId.current = id
      if (input) onInputChange(id, input)
      store.set(newSessionDraftAtom, { nonce: nonce + 1, input: '', createOptions: {} })
      queuePendingFocusForSession(id)
      navigateToSession(id)
      onSendMessage(id, text, attachments, skillSlugs, badges)
    } catch (error) {
      void window.desktopApi.debugLog('[DraftChatPage] Failed to create session from draft:', String(error))
      toast.error(t('toast.unknownError'))
      setMessage(undefined)
      setAttachments(attachments ?? [])
      const { input } = store.get(newSessionDraftAtom)
      changeInput([text, input].filter(Boolean).join('\n\n'))
    }
  }
  return { message, send, changeInput }
}
