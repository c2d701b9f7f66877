/*
 * Lays out user, system and error messages in one column, each variant with fixed content. Nothing
 * here keeps state, and the callbacks that are passed do nothing, so a press on an edit, file or
 * error action has no effect in the sample itself.
 */
import { ErrorMessage } from '@lumet/ui/chat/ErrorMessage'
import { SystemMessage } from '@lumet/ui/chat/SystemMessage'
import { UserMessageBubble } from '@lumet/ui/chat/UserMessageBubble'
import { TooltipProvider } from '@lumet/ui/controls/Tooltip'

const noop = () => {}

const MENTION = 'Compare @orders.csv with https://example.test/plan, please.'

/**
 * The multi-line message is passed as a JavaScript string in braces, because a plain JSX attribute
 * would keep \n as a backslash and a letter instead of breaking the line.
 */
export default function ChatMessages() {
  return (
    <TooltipProvider>
      <main className="mx-auto max-w-[760px] space-y-3 p-8">
        <UserMessageBubble content="Hello!" timestamp={Date.now()} canEdit onEdit={noop} />
        <UserMessageBubble
          content={MENTION}
          onFileClick={noop}
          attachments={[
            {
              id: '1',
              type: 'pdf',
              name: 'Plan for the next year.pdf',
              mimeType: '',
              size: 1,
              storedPath: '/p',
            },
          ]}
          textElements={[
            {
              type: 'file',
              byte_range: { start: 8, end: 19 },
              placeholder: '@orders.csv',
              label: 'orders.csv',
              target: '/data/orders.csv',
            },
          ]}
        />
        <UserMessageBubble
          content={
            'select region, sum(amount)\n  from orders\n group by 1\n\n---\n\n**Follow-ups**\n\n> [#1] 1.9 million\n→ Is that with taxes?'
          }
        />
        <UserMessageBubble content="And then write a report about it." isQueued />
        <SystemMessage content="Session restored from 5 minutes ago." />
        <SystemMessage type="info" content="The data source was activated." />
        <SystemMessage type="warning" content="The limit is nearly reached." />
        <SystemMessage type="error" content="The connection was lost." />
        <SystemMessage type="success" content="Signed in." />
        <ErrorMessage
          message={{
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
          }}
          onAction={noop}
        />
      </main>
    </TooltipProvider>
  )
}
