import type { Message } from '@lumet/shared/sessions/message-types'
import { ErrorMessage } from '@lumet/ui/chat/ErrorMessage'
import { SystemMessage } from '@lumet/ui/chat/SystemMessage'
import { UserMessageBubble } from '@lumet/ui/chat/UserMessageBubble'
import type { ReactNode } from 'react'
import { MessageBubble } from '@/components/chat/MessageBubble'
import { ProcessingIndicator } from '@/components/chat/ProcessingIndicator'
import { log } from '../../mock-log'
import { MockShell } from '../../MockShell'
import { entry } from '../entry'

const Column = ({ children }: { children: ReactNode }) => <div className="w-full p-6">{children}</div>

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

const line = (role: Message['role'], content: string, fields: Partial<Message> = {}): Message => ({
  id: `${role}-${content}`,
  role,
  content,
  timestamp: 0,
  ...fields,
})
const ALL_KINDS = [
  line('user', 'Drop the old tables, and tell me what is left.'),
  line('status', 'Compacting the conversation…'),
  line('info', '', { statusType: 'compaction_complete' }),
  line('info', 'The connection is back.', { infoLevel: 'success' }),
  line('info', 'Response interrupted'),
  line('warning', 'Two attachments could not be stored.'),
  error,
]

/** Whatever stands between the agent's turns. */
function MessageGallery({ compactMode }: { compactMode: boolean }) {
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

export const messagesComponents = [
  entry({
    id: 'message-gallery',
    name: 'Message Gallery',
    category: 'Chat Messages',
    description: 'All kinds of messages below each other',
    component: MessageGallery,
    layout: 'top',
    wrapper: MockShell,
    props: [{ name: 'compactMode', control: { type: 'boolean' }, defaultValue: false }],
  }),
  entry({
    id: 'user-message-bubble',
    name: 'UserMessageBubble',
    category: 'Chat Messages',
    description: 'What the user said',
    component: UserMessageBubble,
    layout: 'top',
    wrapper: Column,
    props: [
      { name: 'content', control: { type: 'textarea' }, defaultValue: 'How did revenue develop?' },
      { name: 'isQueued', control: { type: 'boolean' }, defaultValue: false },
      { name: 'isPending', control: { type: 'boolean' }, defaultValue: false },
      { name: 'canEdit', control: { type: 'boolean' }, defaultValue: true },
      { name: 'compactMode', control: { type: 'boolean' }, defaultValue: false },
    ],
    variants: [
      {
        name: 'With a file and a mention',
        props: {
          content: 'Compare @orders.csv with https://example.test/plan, please.',
          attachments: [
            { id: '1', type: 'pdf', name: 'Plan for 2027.pdf', mimeType: '', size: 1, storedPath: '/p' },
          ],
          textElements: [
            {
              type: 'file',
              byte_range: { start: 8, end: 19 },
              placeholder: '@orders.csv',
              label: 'orders.csv',
              target: '/data/orders.csv',
            },
          ],
        },
      },
      {
        name: 'With notes on an answer',
        props: {
          content: 'And taxes?\n\n---\n\n**Follow-ups**\n\n> [#1] 1.9 million\n→ Is that with taxes?',
        },
      },
      { name: 'Queued', props: { isQueued: true } },
    ],
    mockData: () => ({
      timestamp: Date.now(),
      onEdit: (text: string) => log('onEdit', text),
      onFileClick: (path: string) => log('onFileClick', path),
      onUrlClick: (url: string) => log('onUrlClick', url),
    }),
  }),
  entry({
    id: 'system-message',
    name: 'SystemMessage',
    category: 'Chat Messages',
    description: 'A line that the app says between the turns',
    component: SystemMessage,
    wrapper: Column,
    props: [
      { name: 'content', control: { type: 'string' }, defaultValue: 'Session restored from 5 minutes ago.' },
    ],
    variants: (['system', 'info', 'warning', 'error', 'success'] as const).map((type) => ({
      name: type,
      props: { type },
    })),
  }),
  entry({
    id: 'error-message',
    name: 'ErrorMessage',
    category: 'Chat Messages',
    description: 'Why a turn failed, and what can be done about it',
    component: ErrorMessage,
    layout: 'top',
    wrapper: Column,
    variants: [
      { name: 'With actions and details', props: { message: error } },
      { name: 'Plain', props: { message: { ...error, errorActions: [], errorDetails: [] } } },
    ],
    mockData: () => ({ message: error, onAction: ({ action }) => log('onAction', action) }),
  }),
  entry({
    id: 'processing-indicator',
    name: 'ProcessingIndicator',
    category: 'Chat Messages',
    description: 'Says that the agent is at work, and for how long',
    component: ProcessingIndicator,
    props: [{ name: 'statusMessage', control: { type: 'string' }, defaultValue: '' }],
    variants: [
      { name: 'With a status', props: { statusMessage: 'Compacting the conversation' } },
      { name: 'For long', props: { startTime: Date.now() - 3_700_000 } },
    ],
  }),
]
