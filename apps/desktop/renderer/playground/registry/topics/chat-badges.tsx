/*
 * Shows the option badges for a made-up session without messages. The demo turns its three props
 * into that session and into values that prepare writes to the store: the permission mode, the
 * default statuses and some of the sample tasks. A changed prop changes the key, so MockShell
 * mounts again and takes in the new values.
 */
import type { PermissionMode } from '@lumet/shared/dadud/permission-mode'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { getDefaultStatusConfig } from '@lumet/shared/statuses/default-statuses'
import { sessionStatusesAtom } from '@/atoms/page-cells'
import { backgroundTasksAtomFamily, type BackgroundTask } from '@/atoms/sessions'
import { globalPermissionModeAtom } from '@/atoms/window-state'
import { ActiveOptionBadges } from '@/components/session-options/ActiveOptionBadges'
import { ChatProvider } from '@/contexts/chat-context'
import { PLAYGROUND_WORKSPACE_ID } from '../../mock-messaging'
import { MockShell } from '../../MockShell'
import { entry } from '../entry'

/**
 * Counts the start back from now so that it agrees with elapsedSeconds: 154 gives a start 154,000
 * ms ago. The fields are spread last and can thus override the defaults, as the shell task does
 * with type.
 */
const task = (id: string, elapsedSeconds: number, fields: Partial<BackgroundTask> = {}): BackgroundTask => ({
  id,
  type: 'dadud',
  toolUseId: id,
  startTime: Date.now() - elapsedSeconds * 1000,
  elapsedSeconds,
  ...fields,
})
/**
 * The times are 45 s, 2 min 34 s and 1 h 2 min 3 s. Order matters, because taskCount takes tasks
 * from the front.
 */
const TASKS = [
  task('task-abc123', 45, { intent: 'Explore codebase structure' }),
  task('shell-xyz456', 154, { type: 'shell' }),
  task('task-long-1', 3723, { intent: 'Refactor the sign-in' }),
]

interface ChatBadgesDemoProps {
  permissionMode: PermissionMode
  sessionStatus: string
  taskCount: number
}

function ChatBadgesDemo({ permissionMode, sessionStatus, taskCount }: ChatBadgesDemoProps) {
  const session: Session = {
    id: 'playground-session',
    workspaceId: PLAYGROUND_WORKSPACE_ID,
    workspaceName: 'Playground',
    workspaceRootPath: '/mock',
    messages: [],
    isProcessing: false,
    sessionStatus,
  }
  return (
    <MockShell
      // What it is given is read once.
      key={`${permissionMode} ${sessionStatus} ${taskCount}`}
      sessions={[session]}
      prepare={(store) => {
        store.set(globalPermissionModeAtom, permissionMode)
        store.set(sessionStatusesAtom, getDefaultStatusConfig().statuses)
        // Math.max guards against a negative count, as slice(0, -1) would give the first two tasks
        // instead of none. A count above three gives all three.
        store.set(backgroundTasksAtomFamily(session.id), TASKS.slice(0, Math.max(0, taskCount)))
      }}
    >
      <ChatProvider sessionId={session.id} sendMessage={noop} followUps={noFollowUps}>
        <div className="w-full p-6">
          <ActiveOptionBadges />
        </div>
      </ChatProvider>
    </MockShell>
  )
}

/**
 * Declared below the component that uses it, which works because the component reads it when
 * rendering, after the module has loaded.
 */
const noop = () => {}
const noFollowUps = { items: [], show: noop }

export const chatBadgeComponents = [
  entry({
    id: 'active-option-badges',
    name: 'ActiveOptionBadges',
    category: 'Chat',
    description: 'What is set for a chat, and what runs in its background',
    component: ChatBadgesDemo,
    props: [
      { name: 'taskCount', control: { type: 'number', min: 0, max: TASKS.length }, defaultValue: 0 },
      {
        name: 'sessionStatus',
        control: {
          type: 'select',
          options: getDefaultStatusConfig().statuses.map(({ id, label }) => ({ label, value: id })),
        },
        defaultValue: 'todo',
      },
    ],
    variants: [
      { name: 'Plan mode', props: { permissionMode: 'safe' } },
      { name: 'Nothing is asked', props: { permissionMode: 'allow-all' } },
      { name: 'Background work', props: { taskCount: TASKS.length } },
    ],
    // The base mode is 'ask'; two variants replace it with 'safe' and 'allow-all', and no control
    // is offered for it.
    mockData: () => ({ permissionMode: 'ask' as const }),
  }),
]
