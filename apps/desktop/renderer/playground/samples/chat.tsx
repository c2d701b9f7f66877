/*
 * Renders the chat page on canned conversations, one of them chosen by the URL. Small builders
 * create the messages, and each conversation becomes a session whose id is its key in the record.
 * The sessions reach the page in two ways, through the shell provider and through the stubbed
 * getSessionMessages, and both use the same array. The stubs are installed at module load, before
 * the page can call them.
 */
import type { Message } from '@lumet/shared/sessions/message-types'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { getDefaultStatusConfig } from '@lumet/shared/statuses/default-statuses'
import { sessionStatusesAtom } from '@/atoms/page-cells'
import { PlaygroundAppShellProvider } from '../PlaygroundAppShellProvider'
import { ChatPage } from '@/pages/ChatPage'

const now = Date.now()
/**
 * Shared by the two builders and never reset, so message ids stay unique across the conversations
 * as well as within one.
 */
let count = 0
/**
 * The extra fields are spread last and so win over the defaults, including id and timestamp.
 * Without them, messages share one time, a minute before the module loaded.
 */
const say = (role: Message['role'], content: string, fields: Partial<Message> = {}): Message => ({
  id: `m${++count}`,
  role,
  content,
  timestamp: now - 60_000,
  ...fields,
})
/**
 * Builds on say, but toolUseId is worked out before say raises the counter. The first tool call
 * below comes after m1 and m2, so it gets the id m3 and the toolUseId u2. The values still differ
 * from call to call, since each call raises the counter. The fields come last here too, which lets
 * a call replace the completed status with executing.
 */
const tool = (
  turnId: string,
  toolName: string,
  toolInput: Record<string, unknown>,
  fields: Partial<Message> = {},
) =>
  say('tool', '', {
    turnId,
    toolName,
    toolInput,
    toolUseId: `u${count}`,
    toolStatus: 'completed',
    toolResult: 'ok',
    ...fields,
  })

const answer = `Revenue rose by **12 %** in March, mostly in the north.

| Region | March | April |
| --- | ---: | ---: |
| North | 1.9 m | 2.1 m |
| South | 0.8 m | 0.7 m |

\`\`\`sql
SELECT region, sum(amount) FROM orders GROUP BY region;
\`\`\``

/**
 * Messages that share a turnId belong to one turn: in the first conversation, turn a holds an
 * intermediate text, two tool calls and the final answer. The keys serve as values of the chat
 * parameter, and "working" and "streaming" are also compared by name below.
 */
const messages: Record<string, Message[]> = {
  answered: [
    say('user', 'How did revenue develop?'),
    say('assistant', 'I will look at the tables first.', { turnId: 'a', isIntermediate: true }),
    tool('a', 'mcp__tavrel__query', { sql: 'SELECT 1' }, { toolDisplayName: 'Query' }),
    tool('a', 'Edit', { file_path: 'report.py', old_string: 'a', new_string: 'b' }),
    say('assistant', answer, { turnId: 'a' }),
    say('info', '', { statusType: 'compaction_complete' }),
    say('user', 'And the south?'),
    say('assistant', 'It fell a little.', { turnId: 'b' }),
  ],
  working: [
    say('user', 'Load the new orders, and tell me what is wrong with them.'),
    tool(
      'c',
      'Bash',
      { command: 'python load.py', description: 'Loading orders' },
      { toolStatus: 'executing' },
    ),
  ],
  streaming: [
    say('user', 'Explain the plan of this query.'),
    say('assistant', answer, { turnId: 'd', isStreaming: true }),
  ],
  failed: [
    say('user', 'Drop all tables'),
    say('error', 'Rate limit: too many requests', {
      errorTitle: 'Rate limit',
      errorDetails: ['Status: 429'],
      errorOriginal: 'x'.repeat(240),
      errorActions: [
        { key: 'r', label: 'Retry', action: 'retry' },
        { key: 's', label: 'Settings', action: 'settings' },
      ],
    }),
    say('warning', 'Two attachments could not be stored.'),
    say('info', 'Response interrupted'),
    say('info', 'The connection is back.', { infoLevel: 'success' }),
    say('status', 'Compacting the conversation…', { statusType: 'compacting' }),
  ],
  empty: [],
}

/**
 * An empty conversation gets no name, while the others are called after their key, such as
 * "Orders: failed". Renaming a key means changing the comparisons for isFlagged and isProcessing
 * as well.
 */
const sessions: Session[] = Object.entries(messages).map(([id, messages]) => ({
  id,
  name: messages.length > 0 ? `Orders: ${id}` : undefined,
  workspaceId: 'ws',
  workspaceName: 'Playground',
  workspaceRootPath: '/mock',
  isFlagged: id === 'answered',
  supportsBranching: true,
  isProcessing: id === 'working' || id === 'streaming',
  messageCount: messages.length,
  messages,
}))
Object.assign(window.desktopApi, {
  getWindowFocusState: async () => true,
  onWindowFocusChange: () => () => {},
  sessionCommand: async () => {},
  // Returns the whole session, not just its messages, and null for an id that is not in the list.
  getSessionMessages: async (id: string) => sessions.find((session) => session.id === id) ?? null,
})

const sessionStatuses = getDefaultStatusConfig().statuses

/** `&chat=` names one of the conversations above. */
export default function Chat() {
  // Without the parameter the page shows "answered". Another id is passed on unchecked, and
  // getSessionMessages then resolves to null for it.
  const query = new URLSearchParams(window.location.search)
  // Read on render only; no resize listener is set here, so a narrower window does not by itself
  // switch the layout.
  const isCompactMode = window.innerWidth < 768
  return (
    <PlaygroundAppShellProvider
      sessions={sessions}
      prepare={(store) => store.set(sessionStatusesAtom, sessionStatuses)}
      context={{ isFocusedPanel: true, isCompactMode }}
    >
      <div className="flex h-screen flex-col bg-background">
        <ChatPage sessionId={query.get('chat') ?? 'answered'} />
      </div>
    </PlaygroundAppShellProvider>
  )
}
