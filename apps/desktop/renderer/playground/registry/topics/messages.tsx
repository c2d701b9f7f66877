/*
 * Registers the chat message previews: a gallery of the kinds together, then user, assistant,
 * status and system messages, the compaction divider, the processing indicator and the
 * authentication card. Control values and variant props go straight to the component in each case
 * but the card, where an adapter first builds a full message from flat props. Callbacks end in
 * logging helpers, so nothing is sent from here. Variants that differ in their text alone are made
 * by one short helper, while those that need further props are written out.
 */
import type { Message } from '@lumet/shared/sessions/message-types'
import { SystemMessage } from '@lumet/ui/chat/SystemMessage'
import { UserMessageBubble } from '@lumet/ui/chat/UserMessageBubble'
import { AuthRequestCard } from '@/components/requests/AuthRequestCard'
import { AssistantMessage } from '../../demos/messages/AssistantMessage'
import {
  createAuthMessage,
  logCredentialResponse,
  type AuthMessageOptions,
} from '../../demos/messages/auth-messages'
import { MessageGallery, SHORT_ANSWER } from '../../demos/messages/MessageGallery'
import { ProcessingIndicator } from '../../demos/messages/ProcessingIndicator'
import { CompactionDivider, StatusMessage } from '../../demos/messages/status-lines'
import { log } from '../../mock-log'
import { entry } from '../entry'
import { choice, flag, longText, number, text } from '../prop-controls'

/**
 * Flat, because each playground control sets one prop. The two fields that exist on the message
 * options under the same name are picked from there, so their types follow that definition.
 */
interface AuthRequestCardPreviewProps extends Pick<AuthMessageOptions, 'sourceName' | 'description'> {
  /**
   * Called type in the message options; the adapter renames it, and does the same for authStatus.
   */
  authType: AuthMessageOptions['type']
  authStatus: AuthMessageOptions['status']
  /**
   * Belongs to the credential type. It is passed along for the OAuth types as well, since the
   * adapter doesn't look at authType.
   */
  mode: 'bearer' | 'basic' | 'header' | 'query'
  hint: string
  error: string
  email: string
  /** What no control sets. */
  fields?: Partial<Message>
  /**
   * Left undefined by the controls. The "Completed, long ago" variant is the one that sets it, to
   * false.
   */
  isInteractive?: boolean
}

/**
 * Stands between the controls and the card: it turns the flat props into one message on every
 * render, so a changed control shows at once and no key or state is needed.
 */
function AuthRequestCardPreview(props: AuthRequestCardPreviewProps) {
  // Takes out the two props to be renamed and the two that createAuthMessage should not receive.
  // What remains, namely the source name, description, mode, hint, error and email, is handed on
  // as it is. A prop added to the interface will flow into the message options too unless it is
  // taken out here.
  const { authType, authStatus, fields, isInteractive, ...options } = props
  // Derives the slug from the name, so the two can't drift apart when the name is edited. "GitHub"
  // gives "github" and "My  Source" gives "my-source", since a run of spaces becomes one hyphen.
  // Other punctuation stays, and a space at either end turns into a hyphen as well.
  const sourceSlug = options.sourceName.toLowerCase().replace(/\s+/g, '-')
  // The order of the spreads matters: fields comes last and overrides what createAuthMessage made.
  // That is how the "No password needed" variant gets authPasswordRequired set to false. When
  // fields is undefined, the spread adds nothing.
  return (
    <div className="w-4/5">
      <AuthRequestCard
        sessionId="playground-session"
        message={{
          ...createAuthMessage({ ...options, type: authType, status: authStatus, sourceSlug }),
          ...fields,
        }}
        isInteractive={isInteractive}
        onRespondToCredential={logCredentialResponse}
      />
    </div>
  )
}

/**
 * Makes a variant that sets the text alone: content('Short', 'Hello!') gives { name: 'Short',
 * props: { content: 'Hello!' } }. Inside, the parameter hides the function's own name.
 */
const content = (name: string, content: string) => ({ name, props: { content } })

export const messagesComponents = [
  entry({
    id: 'message-gallery',
    name: 'Message Gallery',
    category: 'Chat Messages',
    description: 'All message types displayed together for easy design comparison',
    component: MessageGallery,
    layout: 'top',
  }),
  entry({
    id: 'user-message-bubble',
    name: 'UserMessageBubble',
    category: 'Chat Messages',
    description: 'Right-aligned user message bubble (from @lumet-dadud/ui)',
    component: UserMessageBubble,
    props: [
      longText(
        'content',
        'Message text content',
        'How do I authenticate with the API?',
        2,
        'Enter message...',
      ),
    ],
    variants: [
      content('Short', 'Hello!'),
      content('Medium', 'How do I authenticate with the API?'),
      content(
        'Long',
        "Can you search for all files that contain 'handleError' and show me how they work? I need to understand the error handling patterns in this codebase.",
      ),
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
      content(
        'With notes on an answer',
        'And taxes?\n\n---\n\n**Follow-ups**\n\n> [#1] 1.9 million\n→ Is that with taxes?',
      ),
      { name: 'Queued', props: { isQueued: true } },
      {
        name: 'To be changed',
        props: { canEdit: true, timestamp: Date.now(), onEdit: (text: string) => log('onEdit', text) },
      },
    ],
  }),
  entry({
    id: 'assistant-message',
    name: 'AssistantMessage',
    category: 'Chat Messages',
    description: 'Left-aligned assistant response with markdown support',
    component: AssistantMessage,
    props: [
      longText('content', 'Message text content (supports markdown)', SHORT_ANSWER, 4, 'Enter message...'),
    ],
    variants: [
      content('Short', 'The configuration is in `config/auth.json`.'),
      content(
        'With Code',
        "Here's how to call it:\n\n```typescript\nconst session = await auth.signIn({ provider: 'github' })\n```",
      ),
      content(
        'With List',
        '**Steps:**\n\n1. Install the dependencies\n2. Set the variables\n3. Start the server',
      ),
    ],
  }),
  entry({
    id: 'status-message',
    name: 'StatusMessage',
    category: 'Chat Messages',
    description: 'System status with spinner (compaction, connecting, etc)',
    component: StatusMessage,
    props: [text('content', 'Status message text', 'Compacting conversation...', 'Status message...')],
    variants: [
      content('Compacting', 'Compacting conversation...'),
      content('Compacted', 'Compacted conversation (was 180000 tokens)'),
      content('Connecting', 'Connecting to server...'),
    ],
  }),
  entry({
    id: 'system-message',
    name: 'SystemMessage',
    category: 'Chat Messages',
    description: 'System/info/warning/error message (from @lumet-dadud/ui)',
    component: SystemMessage,
    props: [
      longText('content', 'Message text content', 'This is a system message.', 2, 'Message content...'),
      choice('type', 'Message type determining visual style', 'system', {
        System: 'system',
        Info: 'info',
        Warning: 'warning',
        Error: 'error',
      }),
    ],
    variants: [
      { name: 'System', props: { content: 'Session restored from 5 minutes ago.', type: 'system' } },
      { name: 'Info', props: { content: 'Dadud activated successfully.', type: 'info' } },
      { name: 'Warning', props: { content: 'Rate limit approaching.', type: 'warning' } },
      { name: 'Error', props: { content: 'Connection lost.', type: 'error' } },
      { name: 'Success', props: { content: 'The connection is back.', type: 'success' } },
    ],
  }),
  entry({
    id: 'compaction-divider',
    name: 'CompactionDivider',
    category: 'Chat Messages',
    description: 'Horizontal rule with centered label shown after context compaction',
    component: CompactionDivider,
    props: [text('label', 'Label text shown in the center', 'Conversation Compacted', 'Label...')],
    variants: [
      { name: 'Default', props: { label: 'Conversation Compacted' } },
      { name: 'Custom Label', props: { label: 'Context Reset' } },
    ],
  }),
  entry({
    id: 'processing-indicator',
    name: 'ProcessingIndicator',
    category: 'Chat Messages',
    description: 'Animated processing indicator with cycling messages and elapsed time counter',
    component: ProcessingIndicator,
    props: [
      number('cycleMs', 'Message cycle interval in milliseconds', 10_000, {
        min: 1000,
        max: 30_000,
        step: 1000,
      }),
      flag('counting', 'Whether the elapsed counter auto-increments', true),
      number('elapsed', 'Initial elapsed time in seconds (only used when counting is false)', 0, {
        min: 0,
        max: 120,
        step: 1,
      }),
    ],
    variants: [
      { name: 'Default (10s cycle, counting)', props: { cycleMs: 10_000, counting: true } },
      { name: 'Fast Cycle (3s)', props: { cycleMs: 3000, counting: true } },
      { name: 'Static at 5s', props: { cycleMs: 10_000, counting: false, elapsed: 5 } },
      { name: 'Static at 30s', props: { cycleMs: 10_000, counting: false, elapsed: 30 } },
    ],
  }),
  entry({
    id: 'auth-request-card',
    name: 'AuthRequestCard',
    category: 'Chat Messages',
    description: 'Inline authentication request card for credentials or OAuth flows',
    component: AuthRequestCardPreview,
    props: [
      choice('authType', 'Type of authentication', 'credential', {
        Credential: 'credential',
        OAuth: 'oauth',
        'Google OAuth': 'oauth-google',
        'Slack OAuth': 'oauth-slack',
        'Microsoft OAuth': 'oauth-microsoft',
      }),
      choice('authStatus', 'Current status of the auth request', 'pending', {
        Pending: 'pending',
        Completed: 'completed',
        Cancelled: 'cancelled',
        Failed: 'failed',
      }),
      text('sourceName', 'Name of the source', 'GitHub', 'Source name...'),
      choice('mode', 'Credential mode (only for credential type)', 'bearer', {
        'Bearer Token': 'bearer',
        'Basic Auth': 'basic',
        Header: 'header',
        'Query Param': 'query',
      }),
      text(
        'description',
        'Description shown to user',
        'Enter your personal access token to connect.',
        'Description...',
      ),
      text('hint', 'Hint about where to find credentials', '', 'Hint...'),
      text('error', 'Error message (for failed status)', '', 'Error message...'),
      text('email', 'Email (for completed OAuth)', '', 'Email...'),
    ],
    variants: [
      { name: 'Credential Pending', props: { hint: 'Generate at github.com/settings/tokens' } },
      {
        name: 'Basic Auth',
        props: { sourceName: 'Jira', mode: 'basic', description: 'Connect to your Atlassian account.' },
      },
      { name: 'OAuth Pending', props: { authType: 'oauth', sourceName: 'Linear' } },
      { name: 'Google OAuth', props: { authType: 'oauth-google', sourceName: 'Gmail' } },
      {
        name: 'Completed',
        props: {
          authType: 'oauth-google',
          authStatus: 'completed',
          sourceName: 'Gmail',
          email: 'ada@example.com',
        },
      },
      { name: 'Cancelled', props: { authType: 'oauth', authStatus: 'cancelled', sourceName: 'Slack' } },
      {
        name: 'Failed',
        props: {
          authStatus: 'failed',
          sourceName: 'Sentry',
          error: 'Invalid API key. Please check and try again.',
        },
      },
      {
        name: 'No password needed',
        props: { sourceName: 'Mixpanel', mode: 'basic', fields: { authPasswordRequired: false } },
      },
      {
        name: 'Completed, long ago',
        props: { authStatus: 'completed', fields: { authWorkspace: 'Home' }, isInteractive: false },
      },
    ],
  }),
]
