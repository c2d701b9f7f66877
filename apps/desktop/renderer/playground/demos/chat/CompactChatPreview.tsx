/*
 * Shows a whole compact chat inside the movable frame and provides made-up conversations for it.
 * These are written as plain texts, which `talk` turns into alternating messages. They travel in
 * one session record to the shell provider, and ChatDisplay is given only that session's id. New
 * messages or another processing state mount the provider afresh.
 */
import type { Message } from '@lumet/shared/sessions/message-types'
import { ChatDisplay } from '@/components/chat/ChatDisplay'
import { PLAYGROUND_WORKSPACE_ID } from '../../mock-messaging'
import { PlaygroundAppShellProvider } from '../../PlaygroundAppShellProvider'
import { MovableFrame } from '../MovableFrame'

/**
 * Taken once as the module loads, so all messages bear the same time and only their place in the
 * array tells their order.
 */
const now = Date.now()

/** In turns, beginning with the user. */
const talk = (...texts: string[]): Message[] =>
  texts.map((content, i) => ({
    id: `msg-${i + 1}`,
    role: i % 2 ? 'assistant' : 'user',
    content,
    timestamp: now,
    turnId: i % 2 ? `turn-${i}` : undefined,
  }))

export const userMessageOnly = talk('Add a "Blocked" status with orange color')
/**
 * Two texts become `msg-1` from the user, without a turn, and `msg-2` from the assistant with
 * `turn-1`. The map then marks the one at index 1, the assistant's, as intermediate.
 */
export const processingMessages = talk(
  'Add a "Blocked" status with orange color',
  'I will add the status to the configuration...',
).map((message, i) => (i === 1 ? { ...message, isIntermediate: true } : message))
export const completedMessages = talk(
  'Add a "Bug" label with red color',
  'I added the label **Bug**.\n\nYou find it in the list of labels now.',
)
export const conversationMessages = talk(
  'Add a "Blocked" status',
  'I can do that. Which colour shall it have?',
  'Make it orange',
  'There is an orange status **Blocked** now.',
)
export const errorMessages = talk(
  'Add a label called "bug"',
  'I could not add the label.\n\n**There is a label with the id `bug` already.**\n\nShall I use `bug-report` instead?',
)

export interface CompactChatPreviewProps {
  messages?: Message[]
  isProcessing?: boolean
  /**
   * Not part of the key below, so a new text arrives without a remount.
   */
  placeholder?: string
}

/** A whole chat in the room of a popover. */
export function CompactChatPreview(props: CompactChatPreviewProps) {
  const { messages = completedMessages, isProcessing = false } = props
  const session = {
    id: 'playground-session',
    workspaceId: PLAYGROUND_WORKSPACE_ID,
    workspaceName: 'Playground',
    workspaceRootPath: '/mock',
    messages,
    messageCount: messages.length,
    isProcessing,
  }
  // The key is made from content, not identity: a new array with the same messages keeps the chat,
  // while a changed text or processing state starts a new one. The frame stands outside the key
  // and so keeps its place and size.
  return (
    <MovableFrame>
      {/* What it is given is read once. */}
      <PlaygroundAppShellProvider key={JSON.stringify([messages, isProcessing])} sessions={[session]}>
        <ChatDisplay
          sessionId={session.id}
          sendMessage={(text) => console.log('[Playground] Send message:', text)}
          placeholder={props.placeholder ?? "Describe what you'd like to change..."}
          isCompact
        />
      </PlaygroundAppShellProvider>
    </MovableFrame>
  )
}
