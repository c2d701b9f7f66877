import type { FileAttachment } from '@lumet/shared/utils/file-attachments'
import { createContext, use, useMemo, type ReactNode } from 'react'
import type { ChatSettings } from '@/operations/chat-settings'
import { spaceAfter } from '@/lib/composer/input-text'
import { useAppShellContext } from './app-shell-context'

export type SendMessage = (text: string, attachments?: FileAttachment[], skillSlugs?: string[]) => void

/** What is typed and attached, and not sent. It is read, not watched: `lumet:restore-input` tells of changes. */
export interface ChatDraft {
  getText: () => string
  setText: (text: string) => void
  getAttachments: () => FileAttachment[]
  setAttachments: (attachments: FileAttachment[]) => void
  loadAttachments: () => Promise<void>
}

/** For a text that has no field to be inserted in just now. */
export function addToDraft({ getText, setText }: ChatDraft, text: string): void {
  const before = getText()
  setText(before + spaceAfter(before) + text)
}

/** A note on a passage of an answer, which goes along with the next message. */
export interface FollowUpInputItem {
  /** That of the annotation. */
  id: string
  /** The chip's number; without one, its place in the list. */
  index?: number
  noteLabel: string
  selectedText: string
  color?: string
}

export interface ChatFollowUps {
  items: FollowUpInputItem[]
  /** Shows a note's passage; with a point, the note itself beside it. */
  show: (item: FollowUpInputItem, anchor?: { x: number; y: number }) => void
}

/** One chat on the page. Its parts read what they show from the session's cell; this says whose. */
export interface Chat {
  /** Of the unsent chat, `NEW_SESSION_DRAFT_ID`. */
  sessionId: string
  draft: ChatDraft
  /** Takes the notes on answers along. */
  sendMessage: SendMessage
  followUps: ChatFollowUps
  changeSettings: (settings: ChatSettings) => void
  /** For a chat in a popover, or in a narrow window. */
  isCompact: boolean
  /** Nothing can be written. */
  isDisabled: boolean
  /** A list of hints rotates. */
  placeholder?: string | string[]
  /** The data source is this one, and cannot be changed. */
  fixedDataSourceId?: string
}

export type ChatProps = Pick<Chat, 'sessionId' | 'sendMessage' | 'followUps'> &
  Partial<Pick<Chat, 'isCompact' | 'isDisabled' | 'placeholder' | 'fixedDataSourceId'>>

const ChatContext = createContext<Chat | null>(null)

/** What it is given must stay the same: a new one redraws all parts of the chat. */
export function ChatProvider({
  sessionId,
  sendMessage,
  followUps,
  isCompact = false,
  isDisabled = false,
  placeholder,
  fixedDataSourceId,
  children,
}: ChatProps & { children: ReactNode }) {
  const shell = useAppShellContext()
  const { getDraft, getDraftAttachments, loadDraftAttachments } = shell
  const { onInputChange, onAttachmentsChange, onChatSettingsChange } = shell
  const operations = useMemo(
    () => ({
      draft: {
        getText: () => getDraft(sessionId),
        setText: (text: string) => onInputChange(sessionId, text),
        getAttachments: () => getDraftAttachments(sessionId),
        setAttachments: (attachments: FileAttachment[]) => onAttachmentsChange(sessionId, attachments),
        loadAttachments: () => loadDraftAttachments(sessionId),
      },
      changeSettings: (settings: ChatSettings) => onChatSettingsChange(sessionId, settings),
    }),
    [
      sessionId,
      getDraft,
      getDraftAttachments,
      loadDraftAttachments,
      onInputChange,
      onAttachmentsChange,
      onChatSettingsChange,
    ],
  )
  const chat = useMemo(
    () => ({
      sessionId,
      sendMessage,
      followUps,
      ...operations,
      isCompact,
      isDisabled,
      placeholder,
      fixedDataSourceId,
    }),
    [sessionId, sendMessage, followUps, operations, isCompact, isDisabled, placeholder, fixedDataSourceId],
  )
  return <ChatContext value={chat}>{children}</ChatContext>
}

/** The chat to which a component belongs. */
export function useChat(): Chat {
  const chat = use(ChatContext)
  if (!chat) throw new Error('useChat must be used within a ChatProvider')
  return chat
}
