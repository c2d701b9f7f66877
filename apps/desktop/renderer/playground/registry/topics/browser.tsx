/*
 * Registers three playground entries for the browser's interface: the controls frame, the empty
 * state on its own and the tab strip. The entries are plain data: text, flag and choice describe
 * the controls, and a variant names just the props it changes. The frame and the empty state share
 * TITLE and DESCRIPTION as defaults, so a change to either constant shows in both. No entry here
 * brings mock data, so the demos work from their controls and variants.
 */
import { BrowserFrame } from '../../demos/browser/BrowserFrame'
import { EmptyState, type EmptyStateProps } from '../../demos/browser/MockPage'
import { TabStripDemo } from '../../demos/browser/TabStripDemo'
import { entry } from '../entry'
import { choice, flag, text } from '../prop-controls'

/** By the colours that pages name; not all of them are those of the label any more. */
const COLORS = {
  None: 'none',
  'Google Blue (#4285f4)': '#4285f4',
  'GitHub Dark (#24292e)': '#1e2327',
  'Stripe Purple (#635bff)': '#635bff',
  'Slack (#4a154b)': '#4a154b',
  'Linear (#5e6ad2)': 'lch(96.667% 0 282.863 / 1)',
  'Twitter/X (#15202b)': '#15202b',
  'YouTube Red (#ff0000)': '#ff0000',
  'Light Gray (#f5f5f5)': '#f5f5f5',
  'White (#ffffff)': '#ffffff',
}
const TITLE = 'This browser is ready for your Agents - and you ;)'
const DESCRIPTION =
  'Ask any session to use this browser (or open another one) to complete tasks like research, form filling, QA checks, or data extraction.'

/**
 * The two flags are picked from EmptyStateProps so that their types follow that component, while
 * the title and the description get shorter names of their own.
 */
interface EmptyStateDemoProps extends Pick<EmptyStateProps, 'showExamplePrompts' | 'showSafetyHint'> {
  title: string
  description: string
}

/**
 * Maps title and description to emptyStateTitle and emptyStateDescription and hands the flags on
 * through the rest props, so a further prop added to the Pick reaches EmptyState without a change
 * here. The height is fixed at 700 pixels, and overflow-auto makes longer content scroll inside
 * the box instead of stretching it.
 */
function EmptyStateDemo({ title, description, ...props }: EmptyStateDemoProps) {
  return (
    <div className="flex h-[700px] w-full overflow-auto rounded-lg border p-8">
      <EmptyState emptyStateTitle={title} emptyStateDescription={description} {...props} />
    </div>
  )
}

/**
 * Control names have to equal the prop names of the component: the frame takes emptyStateTitle,
 * while the empty state demo takes title. The default of a choice, and a variant's value for it,
 * is an option's value and not its label, so themeColor '#4a154b' stands for 'Slack (#4a154b)'.
 * Page loading and dadudState are separate props, which is why 'Agent at work' sets both. The tab
 * strip starts in mode 'mock' with the preset 'stress-mix'; 'Live' changes just the mode, and the
 * other two variants just the preset.
 */
export const browserUiComponents = [
  entry({
    id: 'browser-frame-playground',
    name: 'Browser Frame (Dedicated Controls)',
    category: 'Browser',
    description:
      'Dedicated always-visible browser controls frame for iterating visual design before wiring to native window.',
    component: BrowserFrame,
    layout: 'top',
    props: [
      text('initialUrl', 'Initial URL value shown in the address field.', 'https://example.com'),
      flag('loading', 'Website loading state only (URL bar spinner + Stop/Reload).'),
      choice('dadudState', 'Dadud activity state only (independent from website loading).', 'idle', {
        Idle: 'idle',
        Active: 'active',
        Failed: 'failed',
      }),
      choice('themeColor', 'The colour that the page names for its browser, in hex', 'none', COLORS),
      choice(
        'surfaceMode',
        'Switch between generic mock page content and the new browser onboarding empty state.',
        'empty-state',
        { 'Empty State': 'empty-state', 'Mock Content': 'content' },
      ),
      text('emptyStateTitle', 'Main heading shown in the browser empty state.', TITLE),
      text(
        'emptyStateDescription',
        'Body copy describing how sessions can use this browser window.',
        DESCRIPTION,
      ),
      flag(
        'showExamplePrompts',
        'Show quick prompt chips that demonstrate browser automation requests.',
        true,
      ),
      flag(
        'showSafetyHint',
        'Show a small trust hint explaining that browser control is user-triggered.',
        true,
      ),
    ],
    variants: [
      { name: 'Agent at work', props: { dadudState: 'active', surfaceMode: 'content', loading: true } },
      { name: 'Agent failed', props: { dadudState: 'failed', themeColor: '#4a154b' } },
    ],
  }),
  entry({
    id: 'browser-empty-state-playground',
    name: 'Browser Empty State (Dadud Guidance)',
    category: 'Browser',
    description:
      'Focused preview of the first-load browser empty state message for copy and visual iteration.',
    component: EmptyStateDemo,
    layout: 'top',
    props: [
      text('title', 'Main heading for the empty state card.', TITLE),
      text('description', 'Explanatory copy shown under the title.', DESCRIPTION),
      flag('showExamplePrompts', 'Show quick prompt examples for common browser workflows.', true),
      flag('showSafetyHint', 'Show a subtle note that browser control happens only when requested.', true),
    ],
  }),
  entry({
    id: 'browser-tab-strip-playground',
    name: 'Browser Tab Strip (Top Bar)',
    category: 'Browser',
    description:
      'Live BrowserTabStrip used in the main top bar, including global registry and agent-control accent border.',
    component: TabStripDemo,
    props: [
      choice(
        'mode',
        'Auto uses live data in the desktop app and samples in a plain browser page, Live forces the live bridge, Mock always shows samples.',
        'mock',
        { Auto: 'auto', Live: 'live', Mock: 'mock' },
      ),
      choice(
        'mockPreset',
        'Mock state bundle for visual QA: long names, multiple running tabs, hidden tabs, and agent-controlled accents.',
        'stress-mix',
        {
          Default: 'default',
          'Long Names': 'long-names',
          'Many Running': 'many-running',
          'Stress Mix': 'stress-mix',
        },
      ),
      text(
        'activeSessionId',
        'Session used for ordering preference (session-local windows first) in both live and mock modes.',
        '260228-high-comet',
        '260228-high-comet',
      ),
    ],
    variants: [
      { name: 'Long names', props: { mockPreset: 'long-names' } },
      { name: 'Many running', props: { mockPreset: 'many-running' } },
      { name: 'Live', props: { mode: 'live' } },
    ],
  }),
]
