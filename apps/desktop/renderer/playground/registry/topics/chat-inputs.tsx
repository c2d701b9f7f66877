/*
 * Registers a single entry for the chat input, with a control for most of what can be switched on
 * it and a long row of presets. A preset gives just the props that make its case, and 'Default
 * (Comprehensive)' gives none, so it rests on the control defaults alone. The presets for recent
 * directories come from history, since they differ in one value. At the end, each request in
 * MORE_REQUESTS becomes a preset named after its key; its request prop has no control, so it can
 * be reached only through these presets.
 */
import { InputContainerPlayground } from '../../demos/chat/InputContainerPlayground'
import { MORE_REQUESTS } from '../../demos/chat/sample-requests'
import { entry } from '../entry'
import { choice, flag, number, text } from '../prop-controls'

/**
 * Makes a preset for the recent directories, where just the scenario varies. The directory badge
 * and the seeding are both switched on explicitly, so the preset does not hang on the defaults of
 * those controls. 'none' keeps seeding on as well: the empty history is a scenario of its own, not
 * the result of turning seeding off. For 'few' the props are showWorkingDirectory true,
 * seedRecentDirs true and recentDirScenario 'few'. The three names in the type have to match the
 * option values of the recentDirScenario control below.
 */
const history = (name: string, description: string, recentDirScenario: 'few' | 'many' | 'none') => ({
  name,
  description,
  props: { showWorkingDirectory: true, seedRecentDirs: true, recentDirScenario },
})

/**
 * Whether something is shown and how many of it are two separate controls, so a preset that wants
 * a certain number sets both: 'Follow-up Review' has showFollowUps true and followUpCount 3.
 * Counts in presets should stay within the range of their control; labelCount 4 and sourceCount 4
 * are right at the upper end, while attachments stop at 3. The defaults of the choices are option
 * values, such as 'ask' and not 'Ask (prompt)'. Both structured request presets, permission and
 * admin approval, set showFollowUps to false beside their inputMode. Requests from MORE_REQUESTS
 * follow in the order of their keys.
 */
export const inputComponents = [
  entry({
    id: 'input-container',
    name: 'InputContainer',
    category: 'Chat Inputs',
    description:
      'App-like input zone with max-width layout, active option badges, labels, statuses, tasks, and full InputContainer behavior',
    component: InputContainerPlayground,
    layout: 'full',
    previewOverflow: 'visible',
    props: [
      choice('inputMode', 'Input mode rendered by InputContainer', 'freeform', {
        Freeform: 'freeform',
        Permission: 'permission',
        'Admin Approval': 'admin_approval',
        'Ask User Question': 'ask_user_question',
      }),
      flag('disabled', 'Disable all inputs'),
      flag('isProcessing', 'Show processing state (disables send, shows stop)'),
      flag('compactMode', 'Compact mode used by embedded editors/popovers'),
      text('placeholder', 'Textarea placeholder text', 'Message Orvan Code...', 'Message...'),
      choice('currentModel', 'Current selected model', 'orvan3-coder-plus', {
        'Orvan Plus': 'orvan3-coder-plus',
        'Orvan Flash': 'orvan3-coder-flash',
      }),
      choice('permissionMode', 'Permission mode badge', 'ask', {
        'Safe (read-only)': 'safe',
        'Ask (prompt)': 'ask',
        'Allow All': 'allow-all',
      }),
      flag('showOptionBadges', 'Show the ActiveOptionBadges row above input', true),
      flag('showTasks', 'Include background tasks in badges row', true),
      flag('showLabels', 'Include label badges and value editing', true),
      number('labelCount', 'Number of label configs to show', 3, { min: 1, max: 4, step: 1 }),
      flag('showStatuses', 'Include session status badge and menu', true),
      flag('showSources', 'Enable sources selector badge and source mentions', true),
      number('sourceCount', 'How many sources are available in selector', 2, { min: 1, max: 4, step: 1 }),
      flag('showWorkingDirectory', 'Show working directory context badge', true),
      text(
        'workingDirectory',
        'Current working directory',
        '/Users/demo/projects/lumet-agent',
        '/path/to/project',
      ),
      flag('seedRecentDirs', 'Seed recent working directory history in playground local storage', true),
      choice('recentDirScenario', 'Fixture set used for recent working directory history', 'few', {
        'Few (3 items)': 'few',
        'Many (9 items + filter)': 'many',
        'None (empty)': 'none',
      }),
      flag('showAttachments', 'Show preloaded attachment chips above editor'),
      number('attachmentCount', 'Number of preloaded attachments to preview', 2, { min: 1, max: 3, step: 1 }),
      flag('showFollowUps', 'Show follow-up annotation chips above editor'),
      number('followUpCount', 'Number of follow-up chips to preview', 2, { min: 1, max: 4, step: 1 }),
    ],
    variants: [
      {
        name: 'Default (Comprehensive)',
        description: 'App-like full setup with badges, labels, statuses, sources, and working directory',
        props: {},
      },
      history(
        'Working Dir History (Few)',
        'Recent working directory list with a few entries (remove button testing)',
        'few',
      ),
      history(
        'Working Dir History (Many + Filter)',
        'Recent working directory list with many entries to trigger filter input path',
        'many',
      ),
      history('Working Dir History (Empty)', 'No recent directory history (empty state)', 'none'),
      {
        name: 'Minimal',
        description: 'Input only — no badges, no sources, no cwd badge',
        props: { showOptionBadges: false, showSources: false, showWorkingDirectory: false },
      },
      {
        name: 'Processing + Tasks',
        description: 'Streaming/processing state with background task badges',
        props: { isProcessing: true, showTasks: true, showOptionBadges: true },
      },
      {
        name: 'Safe + Compact',
        description: 'Plan mode style in compact embedding',
        props: { permissionMode: 'safe', compactMode: true, showTasks: false },
      },
      {
        name: 'Permission Mode UI',
        description: 'Structured permission request replaces freeform input',
        props: { inputMode: 'permission', showFollowUps: false },
      },
      {
        name: 'Admin Approval UI',
        description: 'Structured admin approval request state',
        props: { inputMode: 'admin_approval', showFollowUps: false },
      },
      {
        name: 'Label-heavy Review',
        description: 'Many labels + status for metadata density checks',
        props: { showLabels: true, labelCount: 4, showStatuses: true, showTasks: false },
      },
      {
        name: 'Source-heavy Review',
        description: 'Multiple source avatars and source selector stress test',
        props: { showSources: true, sourceCount: 4, showWorkingDirectory: false },
      },
      {
        name: 'Follow-up Review',
        description: 'Follow-up annotation chips visible in input',
        props: { showFollowUps: true, followUpCount: 3 },
      },
      {
        name: 'Attachments + Follow-ups',
        description: 'Preloaded attachments with follow-up annotation chips visible together',
        props: { showAttachments: true, attachmentCount: 2, showFollowUps: true, followUpCount: 3 },
      },
      { name: 'Disabled', description: 'Fully disabled state', props: { disabled: true } },
      ...Object.entries(MORE_REQUESTS).map(([name, request]) => ({ name, props: { request } })),
    ],
  }),
]
