/*
 * Registers previews for what appears in a transcript between the agent's turns: user, status,
 * info, warning and error messages, the error card by itself, and the processing indicator. Fixed
 * sample messages are built once at load and shared between the entries, so they must not be
 * mutated. Callbacks go to the mock log instead of opening anything.
 */
import type { Message } from '@lumet/shared/sessions/message-types'
import { ErrorMessage } from '@lumet/ui/chat/ErrorMessage'
import { MessageBubble } from '@/components/chat/MessageBubble'
import { ProcessingIndicator } from '@/components/chat/ProcessingIndicator'
import { PaddedWrapper } from '../../demos/PaddedWrapper'
import { log } from '../../mock-log'
import { PlaygroundAppShellProvider } from '../../PlaygroundAppShellProvider'
import { entry } from '../entry'

/**
 * Serves the list of bubbles, both error variants and the mock data. The Plain variant spreads it
 * and empties the actions and details, so other edits here show there too.
 */
const error: Message = {
  id: 'e',
  role: 'error',
  timestamp: 0,
  errorTitle: 'The model refused the request',
  content: 'The model refused the request: The key is not valid any more.',
  errorActions: [
    { key: 'r', label: 'Retry', action: 'retry' },
    { key: 's', label: 'Settings', action: 'settings' },
    { key: 'u', label: 'Get a key', action: 'open_url', url: 'https://example.test' },
  ],
  errorDetails: ['Status: 401', 'Provider: example'],
}

/**
 * The id joins role and content, as in "info-Response interrupted", and becomes the React key in
 * the list. Two lines with the same role and content would clash unless fields, which is spread
 * last, gives one its own id.
 */
const line = (role: Message['role'], content: string, fields: Partial<Message> = {}): Message => ({
  id: `${role}-${content}`,
  role,
  content,
  timestamp: 0,
  ...fields,
})
/**
 * The three info lines differ on purpose: one is told apart by statusType, one by infoLevel, and
 * one has neither.
 */
const ALL_KINDS = [
  line('user', 'Drop the old tables, and tell me what is left.'),
  line('status', 'Compacting the conversation…'),
  line('info', '', { statusType: 'compaction_complete' }),
  line('info', 'The connection is back.', { infoLevel: 'success' }),
  line('info', 'Response interrupted'),
  line('warning', 'Two attachments could not be stored.'),
  error,
]

function MessageBubbles({ compactMode }: { compactMode: boolean }) {
  return (
    <div className="flex w-full flex-col gap-4 p-6">
      {ALL_KINDS.map((message) => (
        <MessageBubble
          key={message.id}
          message={message}
          compactMode={compactMode}
          onOpenFile={(path) => log('onOpenFile', path)}
          onOpenUrl={(url) => log('onOpenUrl', url)}
        />
      ))}
    </div>
  )
}

/**
 * The "For long" start time is worked out once, at load: 3,700,000 ms earlier, or 1 h 1 min 40 s.
 */
export const messagePartComponents = [
  entry({
    id: 'message-bubbles',
    name: 'MessageBubble',
    category: 'Chat Parts',
    description: 'Whatever stands between the agent’s turns in a transcript',
    component: MessageBubbles,
    layout: 'top',
    wrapper: PlaygroundAppShellProvider,
    props: [{ name: 'compactMode', control: { type: 'boolean' }, defaultValue: false }],
  }),
  entry({
    id: 'error-message',
    name: 'ErrorMessage',
    category: 'Chat Parts',
    description: 'Why a turn failed, and what can be done about it',
    component: ErrorMessage,
    layout: 'top',
    wrapper: PaddedWrapper,
    variants: [
      { name: 'With actions and details', props: { message: error } },
      { name: 'Plain', props: { message: { ...error, errorActions: [], errorDetails: [] } } },
    ],
    // Logs the action field alone, not the whole object passed to the callback.
    mockData: () => ({ message: error, onAction: ({ action }) => log('onAction', action) }),
  }),
  entry({
    id: 'transcript-processing-indicator',
    name: 'ProcessingIndicator (Transcript)',
    category: 'Chat Parts',
    description: 'Says that the agent is at work, and for how long',
    component: ProcessingIndicator,
    props: [{ name: 'statusMessage', control: { type: 'string' }, defaultValue: '' }],
    variants: [
      { name: 'With a status', props: { statusMessage: 'Compacting the conversation' } },
      { name: 'For long', props: { startTime: Date.now() - 3_700_000 } },
      { name: 'Waiting for the user', props: { isWaiting: true } },
    ],
  }),
]
