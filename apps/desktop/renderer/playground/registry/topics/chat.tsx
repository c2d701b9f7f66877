/*
 * Registers the chat parts of the app in the playground, each entry joining a component with its
 * controls, named variants and sample props. Controls cover the simple values, while lists such as
 * tasks and attachments have no control and come from a variant or from mockData. Components that
 * take their data as props are registered directly. The option badges take none, so a small
 * wrapper first turns the props into a surrounding chat stage. Sample tasks are shared by several
 * entries, so a change to one of those lists shows in more than one place.
 */
import type { PermissionMode } from '@lumet/shared/dadud/permission-mode'
import type { BackgroundTask } from '@/atoms/sessions'
import { AttachmentPreview } from '@/components/composer/attachments/AttachmentPreview'
import { ActiveOptionBadges } from '@/components/session-options/ActiveOptionBadges'
import { EmptyStateHint } from '@/playground/parts/chat/EmptyStateHint'
import { HINT_TEMPLATE_KEYS } from '@/playground/parts/chat/hint-templates'
import { SetupAuthBanner } from '@/playground/parts/sources/SetupAuthBanner'
import { ActiveTasksBarContext } from '../../demos/chat/ActiveTasksBarContext'
import {
  longRunningTasks,
  sampleBackgroundTasks,
  singleBackgroundTask,
} from '../../demos/chat/background-tasks'
import { ChatStage } from '../../demos/chat/ChatStage'
import { PermissionInputToggle } from '../../demos/chat/PermissionInputToggle'
import { mockAttachmentCallbacks } from '../../mock-callbacks'
import { sampleCodeAttachment, sampleImageAttachment, samplePdfAttachment } from '../../mock-records'
import { entry } from '../entry'
import { choice, flag, number, text } from '../prop-controls'

/**
 * Props of the wrapper below, not of ActiveOptionBadges itself, which is rendered without props.
 * The names must match the keys used by the controls, variants and mockData of the
 * 'active-option-badges' entry.
 */
interface OptionBadgesProps {
  /**
   * The control offers 'safe', 'ask' and 'allow-all' and starts at 'ask'. Its labels, such as 'Ask
   * Permission', are for display, and the value behind the label is what arrives here.
   */
  permissionMode: PermissionMode
  /** There is one way only to change a mode. */
  variant: 'dropdown' | 'cycle'
  /**
   * Has no control, since a list of tasks cannot be typed in. An empty list leaves the permission
   * mode as the one thing to look at, which is why the three permission variants pass [].
   */
  tasks: BackgroundTask[]
}

/**
 * Hands the mode and the tasks to ChatStage and renders the badges inside it. The badges get no
 * props here, so what they show has to reach them through the stage around them. Rendered outside
 * ChatStage they would receive neither the mode nor the tasks chosen in the playground.
 */
const OptionBadges = ({ permissionMode, tasks }: OptionBadgesProps) => (
  <ChatStage permissionMode={permissionMode} tasks={tasks}>
    <ActiveOptionBadges />
  </ChatStage>
)

/**
 * Both the hint variants and the upper limit of hintIndex are derived from HINT_TEMPLATE_KEYS, so
 * a new key brings its own variant and widens the control without an edit here. Names count from
 * one and props from zero: the first key becomes 'Hint 1' with hintIndex 0, the fifth 'Hint 5'
 * with hintIndex 4. The description takes at most 50 characters of the key and adds the three dots
 * in every case, even when the key is shorter than that.
 */
export const chatComponents = [
  entry({
    id: 'empty-state-hint',
    name: 'EmptyStateHint',
    category: 'Chat',
    description:
      'Rotating workflow suggestions for empty chat state with inline entity badges (sources, files, folders, skills)',
    component: EmptyStateHint,
    props: [
      number('hintIndex', 'Specific hint to display (0-14). Leave empty for random.', 0, {
        min: 0,
        max: HINT_TEMPLATE_KEYS.length - 1,
        step: 1,
      }),
    ],
    variants: HINT_TEMPLATE_KEYS.map((key, hintIndex) => ({
      name: `Hint ${hintIndex + 1}`,
      description: `${key.slice(0, 50)}...`,
      props: { hintIndex },
    })),
  }),
  entry({
    id: 'attachment-preview',
    name: 'AttachmentPreview',
    category: 'Chat',
    description: 'attachment attachment preview strip showing attached files as bubbles above textarea',
    component: AttachmentPreview,
    props: [
      flag('disabled', 'Disable remove buttons'),
      number('loadingCount', 'Number of loading placeholders to show', 0, { min: 0, max: 5, step: 1 }),
    ],
    variants: [
      { name: 'Empty', props: { attachments: [], loadingCount: 0 } },
      { name: 'With Images', props: { attachments: [sampleImageAttachment, sampleImageAttachment] } },
      { name: 'With Documents', props: { attachments: [samplePdfAttachment, sampleCodeAttachment] } },
      {
        name: 'Mixed',
        props: { attachments: [sampleImageAttachment, samplePdfAttachment, sampleCodeAttachment] },
      },
      { name: 'Loading', props: { attachments: [], loadingCount: 3 } },
      {
        name: 'Disabled',
        props: { attachments: [sampleImageAttachment, samplePdfAttachment], disabled: true },
      },
    ],
    // Supplies the two props that have no control: a list with one image and one PDF, and the
    // callback for removing. The variants replace the list but none of them names onRemove, so the
    // callback has to come from here. The 'Empty' and 'Loading' variants both pass an empty list
    // and differ in loadingCount, 0 against 3.
    mockData: () => ({
      attachments: [sampleImageAttachment, samplePdfAttachment],
      onRemove: mockAttachmentCallbacks.onRemove,
    }),
  }),
  entry({
    id: 'setup-auth-banner',
    name: 'SetupAuthBanner',
    category: 'Chat',
    description: 'Shows when an agent needs activation or authentication',
    component: SetupAuthBanner,
    props: [
      choice('state', 'Banner state', 'mcp_auth', {
        Hidden: 'hidden',
        'MCP Auth': 'mcp_auth',
        'API Auth': 'api_auth',
        Error: 'error',
      }),
      text('reason', 'Custom reason message', '', 'Optional custom reason'),
    ],
    variants: [
      { name: 'MCP Auth', props: { state: 'mcp_auth' } },
      { name: 'API Auth', props: { state: 'api_auth' } },
      {
        name: 'Custom Reason',
        props: {
          state: 'api_auth',
          reason: 'Your OAuth token has expired. Please re-authenticate to continue.',
        },
      },
      { name: 'Error', props: { state: 'error' } },
      { name: 'Hidden', props: { state: 'hidden' } },
      { name: 'Above a list', props: { variant: 'banner' } },
    ],
    // The variant has no control, so this is where the cover form is chosen. One entry in the list
    // above, 'Above a list', asks for 'banner' instead and leaves the state to the control, whose
    // default is 'mcp_auth'. The const assertion keeps the literal type, where a plain string
    // could be widened and no longer fit a union of names.
    mockData: () => ({
      variant: 'inputAreaCover' as const,
      // Writes to the console and does nothing else, so a click in the playground begins no real
      // sign-in and the banner keeps the state chosen by the control.
      onAction: () => console.log('[Playground] Setup/Auth action clicked'),
    }),
  }),
  entry({
    id: 'active-option-badges',
    name: 'ActiveOptionBadges',
    category: 'Chat',
    description:
      'Shows active options (permission mode) and background tasks as badge pills above chat input',
    component: OptionBadges,
    props: [
      choice('permissionMode', 'Current permission mode', 'ask', {
        'Safe Mode': 'safe',
        'Ask Permission': 'ask',
        'Allow All': 'allow-all',
      }),
      choice('variant', 'Interaction variant', 'dropdown', { Dropdown: 'dropdown', Cycle: 'cycle' }),
    ],
    variants: [
      { name: 'Permission Mode (Ask)', props: { permissionMode: 'ask', tasks: [] } },
      { name: 'Permission Mode (Safe)', props: { permissionMode: 'safe', tasks: [] } },
      { name: 'Permission Mode (Allow All)', props: { permissionMode: 'allow-all', tasks: [] } },
      { name: 'Single Task', props: { tasks: singleBackgroundTask } },
      { name: 'Multiple Tasks', props: { tasks: sampleBackgroundTasks } },
      { name: 'Long Running Tasks', props: { tasks: longRunningTasks } },
      { name: 'All Active (Everything)', props: { tasks: sampleBackgroundTasks } },
      { name: 'Tasks in Safe Mode', props: { permissionMode: 'safe', tasks: sampleBackgroundTasks } },
      { name: 'Cycle Variant', props: { variant: 'cycle', tasks: sampleBackgroundTasks } },
    ],
    // Tasks have no control, so this list is what the badges show while no variant is chosen. Each
    // variant above names its own tasks, even if only as [], and so does not depend on this
    // default.
    mockData: () => ({ tasks: sampleBackgroundTasks }),
  }),
  entry({
    id: 'permission-input-toggle',
    name: 'Permission ↔ Input Toggle',
    category: 'Chat',
    description:
      'Interactive test for animating between Permission Banner and Input View. Click buttons to toggle states and inspect animations.',
    component: PermissionInputToggle,
    props: [
      flag('useLongCommand', 'Use a very long multi-line command'),
      flag('autoToggle', 'Automatically toggle between states'),
      number('autoToggleInterval', 'Auto-toggle interval in milliseconds', 3000, {
        min: 1000,
        max: 10_000,
        step: 500,
      }),
    ],
    variants: [
      { name: 'Short Command', props: { useLongCommand: false } },
      { name: 'Long Command (10+ lines)', props: { useLongCommand: true } },
      { name: 'Auto Toggle', props: { autoToggle: true, autoToggleInterval: 2000 } },
    ],
  }),
  entry({
    id: 'active-tasks-bar-context',
    name: 'Active Tasks & Badges',
    category: 'Chat',
    description:
      'Integrated display of option badges (permission mode) and background tasks in a horizontally scrollable row. Shows full chat context with messages above and input below.',
    component: ActiveTasksBarContext,
    layout: 'full',
    variants: [
      { name: 'With Multiple Tasks', props: { tasks: sampleBackgroundTasks } },
      { name: 'With Single Task', props: { tasks: singleBackgroundTask } },
      { name: 'With Long Running Tasks', props: { tasks: longRunningTasks } },
      { name: 'Empty (Hidden)', props: { tasks: [] } },
    ],
    // This entry has no controls at all, so the tasks come either from a variant or from here. The
    // 'Empty (Hidden)' variant passes [] explicitly, because leaving tasks out would say nothing
    // about wanting none.
    mockData: () => ({ tasks: sampleBackgroundTasks }),
  }),
]
