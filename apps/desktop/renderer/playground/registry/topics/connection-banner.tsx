/*
 * Shows the banner for a remote connection in a set of fixed states, once alone and once below a
 * mock top bar. One table of states feeds the variants of both entries, so the two views can be
 * compared state by state. No connection is opened, and a retry is only written to the console.
 */
import type { TransportConnectionState } from '@lumet/shared/protocol/connection-state'
import { IconButton } from '@lumet/ui/controls/IconButton'
import { CircleQuestionMark, Plus } from 'lucide-react'
import { TransportConnectionBanner } from '@/app/shell/TransportConnectionBanner'
import { entry } from '../entry'

/**
 * Hides the global URL class within this module, so code added here cannot call new URL(...) while
 * the constant has this name.
 */
const URL = 'wss://server.example.com:9100'
/**
 * Fills in what the states have in common. The extra fields are spread last and therefore win over
 * the defaults, for example to set another mode. The time is taken when the table below is built,
 * at module load, not when a state is shown.
 */
const state = (
  status: TransportConnectionState['status'],
  attempt: number,
  fields: Partial<TransportConnectionState> = {},
): TransportConnectionState => ({
  mode: 'remote',
  status,
  url: URL,
  attempt,
  updatedAt: Date.now(),
  ...fields,
})

/**
 * The keys serve as variant names and their order is the order of the variants. The first key is
 * also looked up by mockData, so renaming it means changing both places.
 */
const STATES = {
  'Reconnecting (code 1006)': state('reconnecting', 31, { lastClose: { code: 1006 } }),
  Connecting: state('connecting', 0),
  'Failed (auth)': state('failed', 5, {
    lastError: { kind: 'auth', message: 'Authentication failed. Verify LUMET_SERVER_TOKEN.' },
  }),
  'Failed (network)': state('failed', 3, {
    lastError: {
      kind: 'network',
      message: `Could not connect to ${URL}. Is the remote server running?`,
    },
  }),
  Disconnected: state('disconnected', 1, { lastClose: { code: 1001, reason: 'Going away' } }),
}

interface BannerProps {
  state: TransportConnectionState
}

/**
 * Used directly by one entry and inside the layout by the other, so both have the same retry
 * callback. The full width lets the banner take all the room of its parent.
 */
const BannerStandalone = ({ state }: BannerProps) => (
  <div className="w-full">
    <TransportConnectionBanner state={state} onRetry={() => console.log('[Playground] Retry clicked')} />
  </div>
)

/** Below a top row like the window's, whose buttons lie over what is under them. */
const BannerInLayout = ({ state }: BannerProps) => (
  <div className="relative h-80 w-full overflow-hidden rounded-lg border">
    <header className="absolute inset-x-0 top-0 z-panel flex h-12 items-center gap-1 border-b px-3 text-xs text-muted-foreground">
      <span className="flex-1">Mock TopBar</span>
      <IconButton icon={Plus} label="New" />
      <IconButton icon={CircleQuestionMark} label="Help" />
    </header>
    <div className="flex h-full flex-col pt-12">
      <BannerStandalone state={state} />
      <p className="grid flex-1 place-items-center text-sm text-muted-foreground">(main content area)</p>
    </div>
  </div>
)

/**
 * Spread at the end of both entries, so a category, variants or mockData written in an entry
 * itself would be overwritten by the ones here.
 */
const shared = {
  category: 'Chat' as const,
  variants: Object.entries(STATES).map(([name, state]) => ({ name, props: { state } })),
  mockData: () => ({ state: STATES['Reconnecting (code 1006)'] }),
}

export const transportBannerComponents = [
  entry({
    id: 'transport-banner-layout',
    name: 'TransportConnectionBanner (Layout)',
    description: 'Banner with mock TopBar — verifies Retry button does not overlap help button',
    component: BannerInLayout,
    layout: 'centered',
    ...shared,
  }),
  entry({
    id: 'transport-banner',
    name: 'TransportConnectionBanner',
    description: 'Remote server connection status banner with retry action',
    component: BannerStandalone,
    ...shared,
  }),
]
