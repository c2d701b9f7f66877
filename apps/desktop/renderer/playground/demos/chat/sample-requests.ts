/*
 * Builds the sample requests that can take the composer's place: permissions, an admin approval,
 * questions and credentials. Two small builders fill in the shared fields, and the samples state
 * what differs. The results are gathered in one record keyed by mode and another keyed by a
 * readable name, where the data is wrapped with the type that tells which kind of request it is.
 * All of it is built once at load, so importers share the same objects.
 */
import type { PermissionRequest } from '@lumet/shared/dadud/permission-request'
import type { CredentialRequest } from '@lumet/shared/protocol/session-events'
import type { StructuredInputState } from '@/components/chat/input-zone/structured-input'
import { mockAdminApprovalRequest, mockPermissionRequest } from '../../mock-requests'

/**
 * The given fields are spread last and so win over the defaults, as when a question replaces the
 * tool name. The explicit undefined for command is handed to mockPermissionRequest as a field of
 * its own, for requests such as a file edit that name no command.
 */
const ask = (requestId: string, fields: Partial<PermissionRequest>) =>
  mockPermissionRequest({
    requestId,
    sessionId: 'session-1',
    toolName: 'bash',
    command: undefined,
    ...fields,
  })

export const samplePermissionRequest = ask('perm-1', {
  description: 'Run shell command',
  command: 'npm install --save-dev typescript vitest',
})

/**
 * The script is a template literal, so its line breaks and blanks are part of the command.
 * Indenting these lines to match the code would change the text that is shown.
 */
export const veryLongPermissionRequest = ask('perm-3', {
  description: 'Run complex deployment script',
  command: `#!/bin/bash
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
kubectl rollout status deployment/shop`,
})

/**
 * The first question takes one option and the second takes several, so both kinds occur in one
 * request. MORE_REQUESTS cuts the first question out for its sample with a single one. That is why
 * this must be declared earlier, and why the list of questions must keep at least one entry.
 */
const askUserQuestionRequest = ask('ask-1', {
  toolName: 'ask_user_question',
  type: 'ask_user_question',
  description: 'Please answer the following question(s):',
  questions: [
    {
      header: 'Approach',
      question: 'Which UI treatment should the agent use for tool approvals?',
      multiSelect: false,
      options: [
        { label: 'Dedicated UI', description: 'Render this tool with a purpose-built control surface.' },
        { label: 'Generic Menu', description: 'Keep using the shared permission dropdown-style UI.' },
      ],
    },
    {
      header: 'Details',
      question: 'Which supporting details should be visible?',
      multiSelect: true,
      options: [
        { label: 'Descriptions', description: 'Show short helper copy under each choice.' },
        { label: 'Progress', description: 'Show which questions have already been answered.' },
        { label: 'Custom Text', description: 'Allow a typed answer alongside preset choices.' },
      ],
    },
  ],
})

/**
 * Returns the data already wrapped in its type, unlike ask, so an entry can use the result
 * directly. The samples built with it share one requestId and one session, and differ only in the
 * fields passed in.
 */
const wantKey = (fields: Partial<CredentialRequest>): StructuredInputState => ({
  type: 'credential',
  data: {
    requestId: 'key',
    sessionId: 'session-1',
    sourceSlug: 'github',
    sourceName: 'GitHub',
    ...fields,
  },
})

/**
 * REQUESTS is a Record over this union, so a mode added here fails the type check until it has an
 * entry there. The entry for freeform is undefined, which means that no request replaces the
 * input.
 */
export type InputContainerMode = 'freeform' | 'permission' | 'admin_approval' | 'ask_user_question'

/** What takes the composer's place in each mode. */
export const REQUESTS: Record<InputContainerMode, StructuredInputState | undefined> = {
  freeform: undefined,
  permission: { type: 'permission', data: samplePermissionRequest },
  admin_approval: { type: 'admin_approval', data: mockAdminApprovalRequest() },
  ask_user_question: { type: 'ask_user_question', data: askUserQuestionRequest },
}

/** Those of other tools, and questions of other forms. */
export const MORE_REQUESTS: Record<string, StructuredInputState> = {
  'Changed file': {
    type: 'permission',
    data: ask('file', {
      type: 'file_write',
      toolName: 'Edit',
      description: 'reports/revenue.md',
      impact: 'Will modify reports/revenue.md',
    }),
  },
  Plan: {
    type: 'permission',
    data: ask('plan', {
      type: 'mcp_mutation',
      toolName: 'ExitPlanMode',
      description: 'Go ahead with this plan?',
      toolInput: {
        plan: '1. Load the orders of **March**\n2. Compare them with `february`\n3. Write a report',
      },
    }),
  },
  'Query that changes data': {
    type: 'permission',
    data: ask('query', {
      type: 'mcp_mutation',
      toolName: 'mcp__tavrel__execute',
      description: 'mcp__tavrel__execute',
      toolInput: { sql: 'DELETE FROM orders\nWHERE region IS NULL', database: 'shop' },
    }),
  },
  'One question': {
    type: 'ask_user_question',
    data: ask('one', {
      questions: askUserQuestionRequest.questions!.slice(0, 1),
      description: askUserQuestionRequest.questions![0]!.question,
    }),
  },
  'No question': { type: 'ask_user_question', data: ask('none', { description: '' }) },
  'Access token': wantKey({
    mode: 'bearer',
    description: 'Enter your GitHub personal access token to connect.',
    hint: 'Generate a token in the settings of your account',
  }),
  'Several keys': wantKey({ mode: 'multi-header', headerNames: ['X-Api-Key', 'X-App-Key'] }),
}
