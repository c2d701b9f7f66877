/*
 * Shows the two kinds of request that can take the place of the chat input: a permission and an
 * administrator's approval. Both demos turn flat props from the controls into the request object
 * that `InputContainer` expects, marked by its `type`, and wrap the answer callback so that
 * nothing is carried out.
 */
import { InputContainer } from '@/components/chat/input-zone/InputContainer'
import { ChatStage } from '../../demos/chat/ChatStage'
import {
  createNoOpHandler,
  mockAdminApprovalRequest,
  mockPermissionRequest,
  toPermissionRequest,
  type PermissionRequestPlaygroundProps,
} from '../../mock-requests'
import { entry } from '../entry'
import { flag, longText, number, text } from '../prop-controls'

const PermissionRequestPlayground = (props: PermissionRequestPlaygroundProps) => (
  <ChatStage>
    <div className="w-full p-6">
      <InputContainer
        request={{ type: 'permission', data: toPermissionRequest(props) }}
        onResponse={createNoOpHandler(props.onAction)}
      />
    </div>
  </ChatStage>
)

interface AdminApprovalRequestPlaygroundProps {
  appName: string
  reason: string
  command: string
  impact: string
  requiresSystemPrompt: boolean
  rememberForMinutes: number
  onAction?: () => void
}

/**
 * `onAction` is split off first, so that only the fields of the request reach the mock builder and
 * the callback goes to the response handler alone.
 */
const AdminApprovalRequestPlayground = ({ onAction, ...fields }: AdminApprovalRequestPlaygroundProps) => (
  <ChatStage>
    <div className="w-full p-6">
      <InputContainer
        request={{ type: 'admin_approval', data: mockAdminApprovalRequest(fields) }}
        onResponse={createNoOpHandler(onAction)}
      />
    </div>
  </ChatStage>
)

/**
 * Built once without arguments, to read the default values of the controls from them. The texts in
 * the form thus match those of the mock requests. A permission request may come without a command,
 * hence the fallback to an empty text below.
 */
const sample = mockPermissionRequest()
const approval = mockAdminApprovalRequest()
/**
 * Logs that an answer came, not which one. Both entries hand it over through `mockData`.
 */
const sayAnswered = () => console.log('[Playground] The request was answered')

export const requestComponents = [
  entry({
    id: 'permission-request',
    name: 'PermissionRequest',
    category: 'Chat Parts',
    description: 'What the agent asks before it goes on',
    component: PermissionRequestPlayground,
    props: [
      text('toolName', 'The tool that is to run', sample.toolName),
      text('description', 'What it is for', sample.description),
      longText('command', 'The whole command', sample.command ?? '', 4),
    ],
    mockData: () => ({ onAction: sayAnswered }),
  }),
  entry({
    id: 'admin-approval-request',
    name: 'AdminApprovalRequest',
    category: 'Chat Parts',
    description: 'A command for which the machine asks for its administrator',
    component: AdminApprovalRequestPlayground,
    props: [
      text('appName', 'What is to be installed', approval.appName),
      text('reason', 'Why it needs an administrator', approval.reason),
      text('command', 'The whole command', approval.command),
      text('impact', 'What it may change', approval.impact),
      flag('requiresSystemPrompt', 'Whether the system asks for its password', true),
      number('rememberForMinutes', 'How long an answer may hold', 10, { min: 0, max: 60, step: 5 }),
    ],
    mockData: () => ({ onAction: sayAnswered }),
  }),
]
