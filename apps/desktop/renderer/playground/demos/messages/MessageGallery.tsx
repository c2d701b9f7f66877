/*
 * Lays out samples of status lines, user and assistant messages, system messages, turns and
 * sign-in cards on one page. The data is fixed apart from the times, which are counted back from
 * the moment of rendering. Turn and Section carry what the samples have in common, and the sign-in
 * cards come from a list whose entries are turned into messages by createAuthMessage. Responses
 * and opened files or links are only logged.
 */
import { SystemMessage } from '@lumet/ui/chat/SystemMessage'
import { TurnCard, type TurnCardProps } from '@lumet/ui/chat/TurnCard'
import type { ActivityItem } from '@lumet/ui/chat/turn-types'
import { UserMessageBubble } from '@lumet/ui/chat/UserMessageBubble'
import { useLayoutEffect, useRef, type ReactNode } from 'react'
import { AuthRequestCard } from '@/components/requests/AuthRequestCard'
import { AssistantMessage } from './AssistantMessage'
import { createAuthMessage, logCredentialResponse, type AuthMessageOptions } from './auth-messages'
import { ProcessingIndicator } from './ProcessingIndicator'
import { CompactionDivider, StatusMessage } from './status-lines'

/**
 * Serves both as a message of its own and as the finished response of the first and the last turn.
 */
export const SHORT_ANSWER =
  'The authentication handlers are in `src/auth/`. The `AuthHandler` class manages OAuth flows and token validation.'

/**
 * Covers bold text, a numbered list, inline code and a fenced block, with backticks escaped for
 * the template literal around them.
 */
const SETUP_STEPS = `To set up **OAuth**, follow these steps:

1. Check \`config/auth.json\`
2. Update the environment variables
3. Restart the server

\`\`\`typescript
const config = {
  clientId: process.env.OAUTH_CLIENT_ID,
  clientSecret: process.env.OAUTH_CLIENT_SECRET,
}
\`\`\``

/**
 * The heading is also the React key, so it must be unique. Only the two entries with a mode get a
 * handler for credentials further down; for the others options.mode is undefined, and so is the
 * handler.
 */
const SIGN_INS: (AuthMessageOptions & { heading: string })[] = [
  {
    heading: 'Credential Request (pending)',
    type: 'credential',
    status: 'pending',
    sourceSlug: 'github',
    sourceName: 'GitHub',
    mode: 'bearer',
    description: 'Enter your GitHub personal access token to connect.',
    hint: 'Generate a token at github.com/settings/tokens',
  },
  {
    heading: 'Basic Auth (pending)',
    type: 'credential',
    status: 'pending',
    sourceSlug: 'jira',
    sourceName: 'Jira',
    mode: 'basic',
    labels: { username: 'Email', password: 'API Token' },
    description: 'Connect to your Atlassian account.',
  },
  {
    heading: 'OAuth Request (pending)',
    type: 'oauth',
    status: 'pending',
    sourceSlug: 'linear',
    sourceName: 'Linear',
  },
  {
    heading: 'Google OAuth (pending)',
    type: 'oauth-google',
    status: 'pending',
    sourceSlug: 'gmail',
    sourceName: 'Gmail',
  },
  {
    heading: 'Auth Completed',
    type: 'oauth-google',
    status: 'completed',
    sourceSlug: 'gmail',
    sourceName: 'Gmail',
    email: 'ada@example.com',
  },
  {
    heading: 'Auth Cancelled',
    type: 'oauth',
    status: 'cancelled',
    sourceSlug: 'slack',
    sourceName: 'Slack',
  },
  {
    heading: 'Auth Failed',
    type: 'credential',
    status: 'failed',
    sourceSlug: 'sentry',
    sourceName: 'Sentry',
    error: 'Invalid API key. Please check and try again.',
  },
]

/** All kinds of messages below each other. */
export function MessageGallery() {
  // Marks the outermost element, whose start is where the view should be.
  const top = useRef<HTMLDivElement>(null)
  // The forms to sign in take the focus, and the view with it.
  useLayoutEffect(() => {
    // Layout effects run after the children are mounted and focused but before the browser paints,
    // so this scroll has the last word and no jump is seen. The ref is set by then, since the div
    // is rendered in every case.
    top.current!.scrollIntoView()
  }, [])
  // Read once per render, so that all samples keep their distances: the search began 5 seconds
  // ago, the read 4 and the running tool 1.
  const now = Date.now()
  const search: ActivityItem = {
    id: 'tool-1',
    type: 'tool',
    status: 'completed',
    toolName: 'Grep',
    toolInput: { pattern: 'AuthHandler', path: 'src/' },
    intent: 'Searching for authentication handlers',
    timestamp: now - 5000,
  }
  // Has no intent, unlike the other two activities, so the first turn shows both kinds side by
  // side.
  const read: ActivityItem = {
    id: 'tool-2',
    type: 'tool',
    status: 'completed',
    toolName: 'Read',
    toolInput: { file_path: '/src/auth/index.ts' },
    timestamp: now - 4000,
  }
  // Still running, so it is used in a turn that is streaming and has no response yet.
  const running: ActivityItem = {
    id: 'tool-running-1',
    type: 'tool',
    status: 'running',
    toolName: 'Grep',
    toolInput: { pattern: 'handleError', path: 'src/' },
    intent: 'Finding error handling patterns',
    timestamp: now - 1000,
  }
  // A finished response; the streaming turn writes its own, with a start time half a second back.
  const answer = { text: SHORT_ANSWER, isStreaming: false }
  // The pattern for the system messages picks the article by the first letter: info and error get
  // 'an', system and warning get 'a'.
  return (
    <div ref={top} className="mx-auto flex w-full max-w-[960px] flex-col gap-8 p-6">
      <Section title="Status & Dividers" isTinted>
        <StatusMessage content="Compacting conversation..." />
        <CompactionDivider />
        <StatusMessage content="Connecting to server..." />
      </Section>
      <Section title="Processing States" isTinted>
        <ProcessingIndicator />
      </Section>
      <Section title="User Messages">
        <UserMessageBubble content="How do I authenticate with the API?" />
        <UserMessageBubble content="Can you search for all files that contain 'handleError' and show me how they work?" />
      </Section>
      <Section title="Assistant Messages">
        <AssistantMessage content={SHORT_ANSWER} />
        <AssistantMessage content={SETUP_STEPS} />
      </Section>
      <Section title="SystemMessage (Shared)" isTinted>
        {(['system', 'info', 'warning', 'error'] as const).map((type) => (
          <SystemMessage
            key={type}
            type={type}
            content={`This is a${/^[ie]/.test(type) ? 'n' : ''} ${type} message.`}
          />
        ))}
      </Section>
      <Section title="TurnCard - Complete Turn">
        <Turn
          turnId="turn-1"
          activities={[search, read]}
          response={answer}
          intent="Analyzing authentication system"
        />
      </Section>
      <Section title="TurnCard - Streaming Response">
        <Turn
          turnId="turn-2"
          activities={[search]}
          response={{
            text: 'I am analyzing the codebase. I will look at a few more files.',
            isStreaming: true,
            streamStartTime: now - 500,
          }}
          isStreaming
        />
      </Section>
      <Section title="TurnCard - Tool Running">
        <Turn turnId="turn-3" activities={[running]} intent="Finding error handling patterns" isStreaming />
      </Section>
      <Section title="TurnCard - Response Only (No Tools)">
        <Turn turnId="turn-4" activities={[]} response={answer} />
      </Section>
      <Section title="Auth Request Cards">
        {SIGN_INS.map(({ heading, ...options }) => (
          <div key={heading} className="flex flex-col gap-2">
            <h4 className="text-xs text-muted-foreground">{heading}</h4>
            <AuthRequestCard
              sessionId="playground-session"
              message={createAuthMessage(options)}
              onRespondToCredential={options.mode && logCredentialResponse}
            />
          </div>
        ))}
      </Section>
    </div>
  )
}

/**
 * Takes isComplete out of the props and derives it as the opposite of isStreaming, so a sample
 * cannot claim to be both. Leaving isStreaming out means a finished turn.
 */
function Turn({
  isStreaming = false,
  ...turn
}: Omit<TurnCardProps, 'isStreaming' | 'isComplete'> & { isStreaming?: boolean }) {
  // The props written after the spread win, so the session and both handlers are the same for
  // every turn.
  return (
    <TurnCard
      {...turn}
      sessionId="playground-session"
      isStreaming={isStreaming}
      isComplete={!isStreaming}
      onOpenFile={(path) => console.log('Open file:', path)}
      onOpenUrl={(url) => console.log('Open URL:', url)}
    />
  )
}

/**
 * With isTinted the children sit on a faint panel; without it they stand directly on the page.
 */
function Section({ title, isTinted, children }: { title: string; isTinted?: boolean; children: ReactNode }) {
  return (
    <section className="flex flex-col gap-3">
      <h3 className="text-sm font-medium">{title}</h3>
      {isTinted ? <div className="rounded-lg bg-foreground/3 p-4">{children}</div> : children}
    </section>
  )
}
