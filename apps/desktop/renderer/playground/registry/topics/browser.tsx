import { BrowserFrame } from '../../demos/browser/BrowserFrame'
import { EmptyState, type EmptyStateProps } from '../../demos/browser/MockPage'
import { TabStripDemo } from '../../demos/browser/TabStripDemo'
import { entry } from '../entry'

const COLORS = {
  None: 'none',
  'Blue (#4285f4)': '#4285f4',
  'Almost black (#1e2327)': '#1e2327',
  'Purple (#635bff)': '#635bff',
  'Aubergine (#4a154b)': '#4a154b',
  'Light, as LCH': 'lch(96.667% 0 282.863 / 1)',
  'Red (#ff0000)': '#ff0000',
  'Light gray (#f5f5f5)': '#f5f5f5',
  'White (#ffffff)': '#ffffff',
}

const select = (options: Record<string, string>) => ({
  type: 'select' as const,
  options: Object.entries(options).map(([label, value]) => ({ label, value })),
})

const emptyStateProps = [
  {
    name: 'emptyStateTitle',
    control: { type: 'string' },
    defaultValue: 'This browser is ready for your Agents - and you ;)',
  },
  {
    name: 'emptyStateDescription',
    control: { type: 'textarea' },
    defaultValue:
      'Ask any session to use this browser (or open another one) to complete tasks like research, form filling, QA checks, or data extraction.',
  },
  { name: 'showExamplePrompts', control: { type: 'boolean' }, defaultValue: true },
  { name: 'showSafetyHint', control: { type: 'boolean' }, defaultValue: true },
] as const

function EmptyStateDemo(props: EmptyStateProps) {
  return (
    <div className="flex h-[700px] w-full overflow-auto rounded-lg border p-8">
      <EmptyState {...props} />
    </div>
  )
}

export const browserUiComponents = [
  entry({
    id: 'browser-frame-playground',
    name: 'Browser Frame (Dedicated Controls)',
    category: 'Browser',
    description: 'The toolbar over a web page, and what shows an agent at work in it',
    component: BrowserFrame,
    layout: 'top',
    props: [
      { name: 'initialUrl', control: { type: 'string' }, defaultValue: 'https://example.com' },
      {
        name: 'loading',
        description: 'The page is loading, whatever an agent does',
        control: { type: 'boolean' },
        defaultValue: false,
      },
      {
        name: 'dadudState',
        control: select({ Idle: 'idle', Active: 'active', Failed: 'failed' }),
        defaultValue: 'idle',
      },
      {
        name: 'themeColor',
        description: 'The colour that the page names for its browser',
        control: select(COLORS),
        defaultValue: 'none',
      },
      {
        name: 'surfaceMode',
        control: select({ 'Empty State': 'empty-state', 'Mock Content': 'content' }),
        defaultValue: 'empty-state',
      },
      ...emptyStateProps,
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
    description: 'What stands in place of the first page',
    component: EmptyStateDemo,
    layout: 'top',
    props: [...emptyStateProps],
  }),
  entry({
    id: 'browser-tab-strip-playground',
    name: 'Browser Tab Strip (Top Bar)',
    category: 'Browser',
    description: 'The web pages that are open, those of the active chat first',
    component: TabStripDemo,
    props: [
      {
        name: 'mode',
        description: 'Auto shows live pages in the desktop app, and samples elsewhere',
        control: select({ Auto: 'auto', Live: 'live', Mock: 'mock' }),
        defaultValue: 'mock',
      },
      {
        name: 'mockPreset',
        control: select({
          Default: 'default',
          'Long Names': 'long-names',
          'Many Running': 'many-running',
          'Stress Mix': 'stress-mix',
        }),
        defaultValue: 'stress-mix',
      },
      {
        name: 'activeSessionId',
        control: { type: 'string', placeholder: '260228-high-comet' },
        defaultValue: '260228-high-comet',
      },
    ],
    variants: [
      { name: 'Long names', props: { mockPreset: 'long-names' } },
      { name: 'Many running', props: { mockPreset: 'many-running' } },
      { name: 'Live', props: { mode: 'live' } },
    ],
  }),
]
