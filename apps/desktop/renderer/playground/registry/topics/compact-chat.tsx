/*
 * Shows the compact chat in a movable frame, fed with invented conversations instead of a live
 * session. A helper turns plain texts into alternating messages, the demo component wraps them in
 * one mock session, and a mock shell offers that session to ChatDisplay, which finds it by its id.
 * Sending only writes to the log, so a conversation does not grow by typing.
 */
import type { Message } from '@lumet/shared/sessions/message-types'
import { ChatDisplay } from '@/components/chat/ChatDisplay'
import { MovableFrame } from '../../demos/MovableFrame'
import { log } from '../../mock-log'
import { PLAYGROUND_WORKSPACE_ID } from '../../mock-messaging'
import { MockShell } from '../../MockShell'
import { entry } from '../entry'

/**
 * Read once when the module loads and given to every message, so timestamps cannot order a
 * conversation. The order of the array does that.
 */
const now = Date.now()
/**
 * Speakers alternate, beginning with the user: index 0 becomes 'msg-1' from the user without a
 * turn, index 1 becomes 'msg-2' from the assistant with 'turn-1', index 3 'msg-4' with 'turn-3'.
 * Ids start again with each call, so joining the results of two calls would give duplicate ids.
 */
const talk = (...texts: string[]): Message[] =>
  texts.map((content, i) => ({
    id: `msg-${i + 1}`,
    role: i % 2 ? 'assistant' : 'user',
    content,
    timestamp: now,
    turnId: i % 2 ? `turn-${i}` : undefined,
  }))

/**
 * The cast tells the compiler that two texts give two messages, as talk promises only an array.
 * Nothing checks this at run time, so both texts must stay. They are kept apart because
 * 'Commenting' marks a copy of the second as intermediate.
 */
const [wish, commentary] = talk(
  'Add a "Blocked" status with orange color',
  'I will add the status to the configuration…',
) as [Message, Message]
const FINISHED = talk(
  'Add a "Bug" label with red color',
  'I added the label **Bug**.\n\nYou find it in the list of labels now.',
)

interface CompactChatDemoProps {
  messages: Message[]
  isProcessing: boolean
  placeholder: string
}

function CompactChatDemo({ messages, isProcessing, placeholder }: CompactChatDemoProps) {
  // The id is used again for ChatDisplay below, and the count is taken from the messages
  // themselves, so neither can drift from the session given to the shell.
  const session = {
    id: 'playground-session',
    workspaceId: PLAYGROUND_WORKSPACE_ID,
    workspaceName: 'Playground',
    workspaceRootPath: '/mock',
    messages,
    messageCount: messages.length,
    isProcessing,
  }
  // The key changes with the messages or isProcessing, which makes React build the shell and the
  // chat inside it anew and drop their state. The placeholder is left out of the key, as it goes
  // straight to ChatDisplay as a prop.
  return (
    <MovableFrame>
      {/* What it is given is read once. */}
      <MockShell key={JSON.stringify([messages, isProcessing])} sessions={[session]}>
        <ChatDisplay
          sessionId={session.id}
          sendMessage={(text) => log('sendMessage', text)}
          placeholder={placeholder}
          isCompact
        />
      </MockShell>
    </MovableFrame>
  )
}

export const compactChatComponents = [
  entry({
    id: 'compact-chat-display',
    name: 'Compact ChatDisplay',
    category: 'Edit Popover',
    description: 'A whole chat in the room of a popover',
    component: CompactChatDemo,
    previewOverflow: 'visible',
    props: [
      { name: 'isProcessing', control: { type: 'boolean' }, defaultValue: false },
      {
        name: 'placeholder',
        control: { type: 'string' },
        defaultValue: "Describe what you'd like to change...",
      },
    ],
    variants: [
      { name: 'Empty', props: { messages: [], placeholder: 'What should I learn to do?' } },
      { name: 'Sent', props: { messages: [wish], isProcessing: true } },
      {
        name: 'Commenting',
        props: { messages: [wish, { ...commentary, isIntermediate: true }], isProcessing: true },
      },
      {
        name: 'Several turns',
        props: {
          messages: talk(
            'Add a "Blocked" status',
            'I can do that. Which colour shall it have?',
            'Make it orange',
            'There is an orange status **Blocked** now.',
          ),
        },
      },
      {
        name: 'Failed',
        props: {
          messages: talk(
            'Add a label called "bug"',
            'I could not add the label.\n\n**There is a label with the id `bug` already.**\n\nShall I use `bug-report` instead?',
          ),
        },
      },
    ],
    // Messages have no control, so the finished two-message exchange is what is there while no
    // variant is chosen.
    mockData: () => ({ messages: FINISHED }),
  }),
]
