import { contentBadgesToTextElements } from '@lumet/core/text-elements'
import type { CreateSessionOptions } from '@lumet/shared/protocol/session-requests'
import { generateMessageId } from '@lumet/shared/sessions/message-ids'
import type { Message } from '@lumet/shared/sessions/message-types'
import type { FileAttachment } from '@lumet/shared/utils/file-attachments'
import { serverNow } from '@lumet/ui/lib/server-clock'
import { useStore } from 'jotai'
import { flushSync } from 'react-dom'
import { draftOptionsAtomFamily } from '@/atoms/draft-session'
import { unsentChatAtomFamily } from '@/atoms/page-cells'
import { isBetweenServersAtom, windowWorkspaceAtom, windowWorkspaceIdAtom } from '@/atoms/window-state'
import { useAppShellContext } from '@/contexts/app-shell-context'
import type { SendMessage } from '@/contexts/chat-context'
import { dispatchFocusInputEvent } from '@/lib/focus/focus-input-events'
import { onPageEvent } from '@/lib/page-events'
import { handOverKbCitations } from '@/operations/kb-citations'
import { watchServer } from '@/operations/leave-server'
import { reachLeftServer } from '@/operations/left-server'
import { stopSession } from '@/operations/stop-session'
import { sayWhyNot } from '@/operations/say-why-not'
import { removeIfEmpty } from '@/operations/unused-session'
import { callOverCuts } from '../../../transport/call-over-cuts'

export interface UnsentChat {
  draftId: string
  /**
   * Puts the session, which was made with these options, in the place of the unsent chat. Nothing is moved when that is
   * no longer on the screen: whoever writes elsewhere by now must not be taken away.
   */
  show: (sessionId: string, options: CreateSessionOptions) => void
  /** Says whether the unsent chat is on the screen. */
  isShown: () => boolean
}

/** Makes the session out of its first message. What is typed and attached meanwhile goes into the new session's composer. */
export function useFirstSend({ draftId, show, isShown }: UnsentChat): SendMessage {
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
    const wasShown = isShown()
    const focused = document.activeElement
    // In one go: a key pressed in between would get lost.
    flushSync(() => {
      show(id, options)
      store.set(draft, { createOptions: {} })
    })
    // Whoever writes in another panel by now goes on there.
    if (wasShown && (!focused?.isConnected || focused === document.body))
      dispatchFocusInputEvent({ sessionId: id })
    shell.onInputChange(draftId, '')
    shell.onAttachmentsChange(draftId, [])
  }

  const send = async (...[text, attachments, skillSlugs]: Parameters<SendMessage>) => {
    const workspaceId = store.get(windowWorkspaceIdAtom)
    const { badges, message } = store.get(draft)
    if (!workspaceId || message) return
    const textElements = badges && contentBadgesToTextElements(text, badges)
    const shown = { id: generateMessageId(), role: 'user', content: text, timestamp: serverNow() } as const
    setMessage({ ...shown, textElements, isPending: true })
    const kept = shell.keepWhileLeaving(draftId, shown.id, text, attachments)
    const home = store.get(windowWorkspaceAtom)
    const isHere = watchServer({ store })
    let isStopped = false
    const stopListening = onPageEvent('lumet:session-stopped', ({ sessionId }) => {
      isStopped ||= sessionId === draftId
    })
    try {
      const options = store.get(draftOptionsAtomFamily(draftId))
      const slugHint = options.name || text.trim() || attachments?.[0]?.name
      const ofMessage = { ...options, slugHint, firstMessageId: shown.id }
      const create = async () => {
        const session = await shell.onCreateSession(workspaceId, ofMessage)
        kept.noteSession(session.id)
        // The first answer counts on them.
        await handOverKbCitations(store, draftId, session.id)
        return session
      }
      const { id } = await create().catch((error: unknown) => {
        // It may have been made all the same, when the line was cut before the answer, or the window left.
        const hasLeft = store.get(isBetweenServersAtom) || !isHere()
        const api = hasLeft ? reachLeftServer(window.desktopApi, home) : window.desktopApi
        void callOverCuts(window.desktopApi, () => removeIfEmpty(api, shown.id)).catch(() => {})
        throw error
      })
      // The page may go at any moment, and the next one makes the session anew.
      shell.onSendMessage(id, text, attachments, skillSlugs, badges, kept)
      // There was no session to stop yet. The message is in the new one's composer again.
      if (isStopped) void stopSession(store, id)
      // In another workspace the window goes on with what is typed there.
      if (store.get(windowWorkspaceIdAtom) === workspaceId) handOver(id, options)
    } catch (error) {
      void window.desktopApi.debugLog('[DraftChatPage] Failed to create session from draft:', String(error))
      sayWhyNot(error, 'toast.unknownError')
      setMessage(undefined)
      putBeforeDraft(text, attachments)
      kept.end()
    }
    stopListening()
  }
  return (...message) => void send(...message)
}
