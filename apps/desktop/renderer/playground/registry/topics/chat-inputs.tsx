import type { PermissionRequest, UserQuestion } from '@lumet/shared/dadud/permission-request'
import type { CredentialRequest } from '@lumet/shared/protocol/session-events'
import type { Message } from '@lumet/shared/sessions/message-types'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { Button } from '@lumet/ui/controls/Button'
import { useEffect, useMemo, useState, type ReactNode } from 'react'
import { NEW_SESSION_DRAFT_ID } from '@/atoms/page-cells'
import { AttachmentPreview } from '@/components/composer/attachments/AttachmentPreview'
import { InputContainer } from '@/components/chat/input-zone/InputContainer'
import type { StructuredInputState } from '@/components/chat/input-zone/structured-input'
import { AuthRequestCard } from '@/components/requests/AuthRequestCard'
import { ActiveOptionBadges } from '@/components/session-options/ActiveOptionBadges'
import { ChatProvider, type FollowUpInputItem } from '@/contexts/chat-context'
import { log } from '../../mock-log'
import { PLAYGROUND_WORKSPACE_ID } from '../../mock-messaging'
import { sampleImageAttachment, samplePdfAttachment } from '../../mock-records'
import { MockShell } from '../../MockShell'
import { entry } from '../entry'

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

const wantKey = (fields: Partial<CredentialRequest>): CredentialRequest => ({
  requestId: 'key',
  sessionId: 'session-1',
  sourceSlug: 'github',
  sourceName: 'GitHub',
  ...fields,
})

const permission = (data: PermissionRequest): StructuredInputState => ({ type: 'permission', data })
const REQUESTS: Record<string, StructuredInputState | undefined> = {
  'No request': undefined,
  Command: permission(ask('1', { command: 'npm install --save-dev typescript vitest' })),
  'Long script': permission(ask('2', { description: 'Run complex deployment script', command: deployment })),
  'Changed file': permission(
    ask('3', {
      type: 'file_write',
      toolName: 'Edit',
      description: 'reports/revenue.md',
      impact: 'Will modify reports/revenue.md',
    }),
  ),
  Plan: permission(
    ask('4', {
      type: 'mcp_mutation',
      toolName: 'ExitPlanMode',
      description: 'Go ahead with this plan?',
      toolInput: {
        plan: '1. Load the orders of **March**\n2. Compare them with `february`\n3. Write a report',
      },
    }),
  ),
  'Query that changes data': permission(
    ask('9', {
      type: 'mcp_mutation',
      toolName: 'mcp__tavrel__execute',
      description: 'mcp__tavrel__execute',
      toolInput: { sql: 'DELETE FROM orders\nWHERE region IS NULL', database: 'shop' },
    }),
  ),
  'Administrator approval': {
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
  Question: {
    type: 'ask_user_question',
    data: ask('6', { questions: [approach], description: approach.question }),
  },
  'Several questions': {
    type: 'ask_user_question',
    data: ask('7', {
      questions: [approach, details],
      description: 'Please answer the following question(s):',
    }),
  },
  'No question': { type: 'ask_user_question', data: ask('8', { description: '' }) },
  'Access token': {
    type: 'credential',
    data: wantKey({
      mode: 'bearer',
      description: 'Enter your GitHub personal access token to connect.',
      hint: 'Generate a token in the settings of your account',
    }),
  },
  'Several keys': {
    type: 'credential',
    data: wantKey({ mode: 'multi-header', headerNames: ['X-Api-Key', 'X-App-Key'] }),
  },
}

let count = 0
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
const SIGN_INS = [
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

const FOLLOW_UPS: FollowUpInputItem[] = [
  { id: 'f1', selectedText: '1.9 million', noteLabel: 'Is that with taxes?' },
  { id: 'f2', selectedText: 'rose in March', noteLabel: '' },
]

interface InputZoneDemoProps {
  request?: StructuredInputState
  isProcessing: boolean
  isCompact: boolean
  isDisabled: boolean
  showOptionBadges: boolean
  followUpCount: number
}

/** The composer at the foot of a chat, or what the agent asks in its place. An answer brings the composer back. */
function InputZoneDemo(props: InputZoneDemoProps) {
  const { request, isProcessing, isCompact, isDisabled, showOptionBadges, followUpCount } = props
  const [answered, setAnswered] = useState<StructuredInputState>()
  const followUps = useMemo(
    () => ({ items: FOLLOW_UPS.slice(0, followUpCount), show: () => {} }),
    [followUpCount],
  )
  const session: Session = {
    id: 'playground-session',
    workspaceId: PLAYGROUND_WORKSPACE_ID,
    workspaceName: 'Playground',
    workspaceRootPath: '/mock',
    isProcessing,
    messages: [],
  }
  return (
    <MockShell key={String(isProcessing)} sessions={[session]} context={{ isFocusedPanel: true }}>
      <ChatProvider
        sessionId={session.id}
        sendMessage={sendMessage}
        followUps={followUps}
        isCompact={isCompact}
        isDisabled={isDisabled}
      >
        <div className="flex h-full flex-col justify-end p-6">
          {showOptionBadges && <ActiveOptionBadges />}
          <InputContainer
            request={request === answered ? undefined : request}
            onResponse={(response) => {
              log('onResponse', response)
              setAnswered(request)
            }}
          />
        </div>
      </ChatProvider>
    </MockShell>
  )
}

interface InputToggleDemoProps {
  request: StructuredInputState
  autoToggle: boolean
  autoToggleInterval: number
}

/** To watch how the one becomes the other. */
function InputToggleDemo({ request, autoToggle, autoToggleInterval }: InputToggleDemoProps) {
  const [isAsked, setAsked] = useState(false)
  useEffect(() => {
    if (!autoToggle) return
    const timer = setInterval(() => setAsked((was) => !was), Math.max(1000, autoToggleInterval))
    return () => clearInterval(timer)
  }, [autoToggle, autoToggleInterval])
  return (
    <MockShell>
      <ChatProvider sessionId={NEW_SESSION_DRAFT_ID} sendMessage={sendMessage} followUps={NO_FOLLOW_UPS}>
        <div className="flex h-full flex-col justify-between p-6">
          <Button variant="outline" className="self-start" onClick={() => setAsked(!isAsked)}>
            {isAsked ? 'Show the composer' : 'Ask for permission'}
          </Button>
          <InputContainer request={isAsked ? request : undefined} onResponse={() => setAsked(false)} />
        </div>
      </ChatProvider>
    </MockShell>
  )
}

const NO_FOLLOW_UPS = { items: [], show: () => {} }
const sendMessage = (text: string) => log('sendMessage', text)
const Column = ({ children }: { children: ReactNode }) => <div className="w-full p-6">{children}</div>

export const inputComponents = [
  entry({
    id: 'input-container',
    name: 'InputContainer',
    category: 'Chat Inputs',
    description: 'Where one writes, or answers what the agent asks',
    component: InputZoneDemo,
    layout: 'full',
    props: [
      { name: 'isProcessing', control: { type: 'boolean' }, defaultValue: false },
      { name: 'isCompact', control: { type: 'boolean' }, defaultValue: false },
      { name: 'isDisabled', control: { type: 'boolean' }, defaultValue: false },
      { name: 'showOptionBadges', control: { type: 'boolean' }, defaultValue: true },
      { name: 'followUpCount', control: { type: 'number', min: 0, max: 2, step: 1 }, defaultValue: 0 },
    ],
    variants: Object.entries(REQUESTS).map(([name, request]) => ({ name, props: { request } })),
  }),
  entry({
    id: 'permission-input-toggle',
    name: 'Permission ↔ Input Toggle',
    category: 'Chat Inputs',
    description: 'A request for permission that takes the place of the composer, and goes again',
    component: InputToggleDemo,
    layout: 'full',
    props: [
      { name: 'autoToggle', control: { type: 'boolean' }, defaultValue: false },
      {
        name: 'autoToggleInterval',
        description: 'In milliseconds',
        control: { type: 'number', min: 1000, max: 10_000, step: 500 },
        defaultValue: 3000,
      },
    ],
    variants: [
      { name: 'Long script', props: { request: REQUESTS['Long script'] } },
      { name: 'By itself', props: { autoToggle: true, autoToggleInterval: 2000 } },
    ],
    mockData: () => ({ request: REQUESTS.Command }),
  }),
  entry({
    id: 'attachment-preview',
    name: 'AttachmentPreview',
    category: 'Chat Inputs',
    description: 'The files that go with the next message',
    component: AttachmentPreview,
    wrapper: Column,
    props: [
      { name: 'loadingCount', control: { type: 'number', min: 0 }, defaultValue: 0 },
      { name: 'disabled', control: { type: 'boolean' }, defaultValue: false },
    ],
    variants: [
      { name: 'Picture', props: { attachments: [sampleImageAttachment] } },
      { name: 'Being read', props: { attachments: [], loadingCount: 3 } },
    ],
    mockData: () => ({
      attachments: [sampleImageAttachment, samplePdfAttachment],
      onRemove: (index: number) => log('onRemove', index),
    }),
  }),
  entry({
    id: 'auth-request-card',
    name: 'AuthRequestCard',
    category: 'Chat',
    description: 'Asks the user in a conversation to sign in to a source',
    component: AuthRequestCard,
    layout: 'top',
    wrapper: Column,
    props: [{ name: 'isInteractive', control: { type: 'boolean' }, defaultValue: true }],
    variants: SIGN_INS.map((message) => ({
      name: `${message.authSourceName}, ${message.authStatus}`,
      props: { message },
    })),
    mockData: () => ({
      message: SIGN_INS[0],
      sessionId: 'playground-session',
      onRespondToCredential: async (sessionId, requestId, { cancelled }) => {
        log('onRespondToCredential', sessionId, requestId, cancelled)
        return true
      },
    }),
  }),
]
