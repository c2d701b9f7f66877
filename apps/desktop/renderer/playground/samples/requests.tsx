/*
 * Shows what the agent can ask of the user: permissions, questions and credentials in the
 * composer, or sign-in cards as they stand in a conversation. The `card` parameter picks between
 * the two views. In the first, each named request gets its own composer, which drops the request
 * when it is answered, prints the answer below and brings the request back when a message is sent.
 * In the second, prepared messages go straight to the cards and the responses to the log.
 */
import type { PermissionRequest, UserQuestion } from '@lumet/shared/dadud/permission-request'
import type { CredentialRequest } from '@lumet/shared/protocol/session-events'
import type { Message } from '@lumet/shared/sessions/message-types'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { Toaster } from '@lumet/ui/controls/Toaster'
import { useCallback, useState, type ReactNode } from 'react'
import { AuthRequestCard } from '@/components/requests/AuthRequestCard'
import { InputContainer } from '@/components/chat/input-zone/InputContainer'
import type { StructuredInputState } from '@/components/chat/input-zone/structured-input'
import { ChatProvider } from '@/contexts/chat-context'
import { log } from '../mock-log'
import { PLAYGROUND_WORKSPACE_ID } from '../mock-messaging'
import { MockShell } from '../MockShell'

/**
 * Starts from a shell command and lets `fields` override it, since they are spread last. A request
 * of another kind therefore has to give its own type, and its own tool name where Bash would be
 * wrong.
 */
const ask = (requestId: string, fields: Partial<PermissionRequest>): PermissionRequest => ({
  requestId,
  sessionId: 'session-1',
  toolName: 'Bash',
  description: 'Run shell command',
  type: 'bash',
  ...fields,
})

const deployment = `#!/bin/bash
set -e

echo "Deploying the shop"
cd apps/shop

# Build and test
npm ci
npm run build
npm test -- --reporter=dot

# Image
docker build -t registry.example.com/shop:latest .
docker tag registry.example.com/shop:latest registry.example.com/shop:2026-03
docker push registry.example.com/shop:2026-03

kubectl apply -f deploy/shop.yaml
kubectl rollout status deployment/shop`

const approach: UserQuestion = {
  header: 'Approach',
  question: 'Which UI treatment should the agent use for tool approvals?',
  options: [
    { label: 'Dedicated UI', description: 'Render this tool with a purpose-built control surface.' },
    { label: 'Generic Menu', description: 'Keep using the shared permission dropdown-style UI.' },
  ],
}
/**
 * Unlike the question above it, this one accepts several options at once. The `questions` entry
 * asks both together, so that moving from one question to the next can be tried.
 */
const details: UserQuestion = {
  header: 'Details',
  question: 'Which supporting details should be visible?',
  multiSelect: true,
  options: [
    { label: 'Descriptions', description: 'Show short helper copy under each choice.' },
    { label: 'Progress', description: 'Show which questions have already been answered.' },
    { label: 'Custom Text', description: 'Allow a typed answer alongside preset choices.' },
  ],
}

/**
 * Everything but the mode and its texts is the same for both credential requests. They may share
 * the id `key` because each is shown in a composer of its own.
 */
const wantKey = (fields: Partial<CredentialRequest>): CredentialRequest => ({
  requestId: 'key',
  sessionId: 'session-1',
  sourceSlug: 'github',
  sourceName: 'GitHub',
  ...fields,
})

const permission = (data: PermissionRequest): StructuredInputState => ({ type: 'permission', data })
/**
 * The keys label the sections and are also the names that `card` accepts, so renaming one breaks
 * addresses that use it. The entry `no question` leaves out `questions` altogether, to show what
 * the composer makes of a request with nothing to ask.
 */
const requests: Record<string, StructuredInputState> = {
  command: permission(ask('1', { command: 'npm install --save-dev typescript vitest' })),
  script: permission(ask('2', { description: 'Run complex deployment script', command: deployment })),
  file: permission(
    ask('3', {
      type: 'file_write',
      toolName: 'Edit',
      description: 'reports/revenue.md',
      impact: 'Will modify reports/revenue.md',
    }),
  ),
  plan: permission(
    ask('4', {
      type: 'mcp_mutation',
      toolName: 'ExitPlanMode',
      description: 'Go ahead with this plan?',
      toolInput: {
        plan: '1. Load the orders of **March**\n2. Compare them with `february`\n3. Write a report',
      },
    }),
  ),
  query: permission(
    ask('9', {
      type: 'mcp_mutation',
      toolName: 'mcp__tavrel__execute',
      description: 'mcp__tavrel__execute',
      toolInput: { sql: 'DELETE FROM orders\nWHERE region IS NULL', database: 'shop' },
    }),
  ),
  admin: {
    type: 'admin_approval',
    data: ask('5', {
      type: 'admin_approval',
      appName: 'Docker Desktop',
      reason: 'Homebrew needs admin access to complete post-install steps.',
      impact: 'May install files in /Applications and system-managed directories.',
      command: 'brew install --cask docker',
      requiresSystemPrompt: true,
      rememberForMinutes: 10,
    }),
  },
  question: {
    type: 'ask_user_question',
    data: ask('6', { questions: [approach], description: approach.question }),
  },
  questions: {
    type: 'ask_user_question',
    data: ask('7', {
      questions: [approach, details],
      description: 'Please answer the following question(s):',
    }),
  },
  'no question': { type: 'ask_user_question', data: ask('8', { description: '' }) },
  bearer: {
    type: 'credential',
    data: wantKey({
      mode: 'bearer',
      description: 'Enter your GitHub personal access token to connect.',
      hint: 'Generate a token in the settings of your account',
    }),
  },
  headers: {
    type: 'credential',
    data: wantKey({ mode: 'multi-header', headerNames: ['X-Api-Key', 'X-App-Key'] }),
  },
}

/**
 * Numbers the sign-in messages in the order in which they are made.
 */
let count = 0
/**
 * The id raises the counter and `authRequestId` reads it afterwards, so the first message gets
 * `auth-1` and `req-1`. The properties are evaluated from top to bottom; with `authRequestId`
 * moved above the id, the two numbers would no longer agree.
 */
const signIn = (fields: Partial<Message>): Message => ({
  id: `auth-${++count}`,
  role: 'auth-request',
  content: '',
  timestamp: 1,
  authRequestId: `req-${count}`,
  authRequestType: 'credential',
  authSourceSlug: 'source',
  authStatus: 'pending',
  ...fields,
})
/**
 * The order matters: the last three are the settled ones, completed, cancelled and failed, and the
 * page takes them from the end to draw them a second time. Put further pending requests before
 * them.
 */
const signIns = [
  signIn({
    authSourceName: 'Jira',
    authCredentialMode: 'basic',
    authLabels: { username: 'Email', password: 'API Token' },
    authDescription: 'Connect to your Atlassian account.',
  }),
  signIn({ authSourceName: 'Mixpanel', authCredentialMode: 'basic', authPasswordRequired: false }),
  signIn({ authSourceName: 'Linear', authRequestType: 'oauth' }),
  signIn({ authSourceName: 'Gmail', authRequestType: 'oauth-google' }),
  signIn({
    authSourceName: 'Gmail',
    authStatus: 'completed',
    authEmail: 'me@example.com',
    authWorkspace: 'Home',
  }),
  signIn({ authSourceName: 'Slack', authStatus: 'cancelled' }),
  signIn({
    authSourceName: 'Sentry',
    authStatus: 'failed',
    authError: 'Invalid API key. Please check and try again.',
  }),
]

/**
 * The id is the one that the requests and the chat provider name, so the three belong together.
 */
const session: Session = {
  id: 'session-1',
  workspaceId: PLAYGROUND_WORKSPACE_ID,
  workspaceName: 'Playground',
  workspaceRootPath: '/mock',
  isProcessing: false,
  messages: [],
}

/** `&card=` names those to show, with commas between; `&card=sign-in` shows the requests in a conversation. */
export default function Requests() {
  // A missing and an empty parameter both show every composer. `card=file,plan` shows two of them,
  // in the order of the table and not of the parameter. The cards appear only if the value is
  // exactly `sign-in`; as one name among several it matches nothing. The settled cards may reuse
  // their keys in the second list, because React compares keys only within one array.
  const card = new URLSearchParams(window.location.search).get('card')
  return (
    <MockShell sessions={[session]} context={{ isFocusedPanel: true }}>
      <main className="mx-auto grid max-w-[760px] gap-6 p-4">
        {card !== 'sign-in' &&
          Object.entries(requests)
            .filter(([name]) => !card || card.split(',').includes(name))
            .map(([name, request]) => <Zone key={name} name={name} request={request} />)}
        {card === 'sign-in' && (
          <div className="grid gap-4">
            {signIns.map((message) => (
              <SignIn key={message.id} message={message} />
            ))}
            {signIns.slice(-3).map((message) => (
              <SignIn key={message.id} message={message} isInteractive={false} />
            ))}
          </div>
        )}
      </main>
      <Toaster />
    </MockShell>
  )
}

/**
 * For the first group `isInteractive` stays undefined, which leaves the choice to the card. Only
 * the repeated cards at the end set it to false.
 */
function SignIn({ message, isInteractive }: { message: Message; isInteractive?: boolean }): ReactNode {
  return (
    <AuthRequestCard
      message={message}
      sessionId="playground-session"
      isInteractive={isInteractive}
      onRespondToCredential={async (sessionId, requestId, { cancelled }) => {
        // Logs who was asked and whether it was cancelled, but leaves out what was typed in.
        log('Credential response:', sessionId, requestId, cancelled)
        // Reports success for any response, so this sample does not show a response that is turned
        // down.
        return true
      }}
    />
  )
}

/**
 * Kept outside the component so that the provider gets the same object on each render.
 */
const NO_FOLLOW_UPS = { items: [], show: () => {} }

/** The composer with a request that can be brought up, and goes once it is answered. */
function Zone({ name, request }: { name: string; request: StructuredInputState }) {
  // While this is true the composer holds the request; otherwise it gets undefined and is an
  // ordinary composer. Answering sets it to false, and sending a message sets it to true again.
  const [isAsked, setIsAsked] = useState(true)
  const [answers, setAnswers] = useState<string[]>([])
  // State setters do not change between renders, so the empty list of dependencies is enough and
  // the provider keeps getting the same function.
  const askAgain = useCallback(() => setIsAsked(true), [])
  return (
    <section aria-label={name}>
      <ChatProvider sessionId="session-1" sendMessage={askAgain} followUps={NO_FOLLOW_UPS}>
        <InputContainer
          request={isAsked ? request : undefined}
          onResponse={(response) => {
            // Adds the response as JSON to the earlier ones, so answering twice leaves two lines
            // and the outcomes can be compared.
            setAnswers([...answers, JSON.stringify(response)])
            setIsAsked(false)
          }}
        />
      </ChatProvider>
      <output className="mt-1 block text-xs text-muted-foreground">{answers.join('\n')}</output>
    </section>
  )
}
