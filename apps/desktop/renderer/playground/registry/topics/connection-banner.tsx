import type { TransportConnectionState } from '@lumet/shared/protocol/connection-state'
import type { ReactNode } from 'react'
import { TransportConnectionBanner } from '@/app/shell/TransportConnectionBanner'
import { log } from '../../mock-log'
import { entry } from '../entry'

const state = (fields: Partial<TransportConnectionState>): TransportConnectionState => ({
  mode: 'remote',
  status: 'reconnecting',
  url: 'wss://server.example',
  attempt: 3,
  nextRetryInMs: 4000,
  updatedAt: 0,
  ...fields,
})

const STATES: Record<string, TransportConnectionState> = {
  Connecting: state({ status: 'connecting', attempt: 1 }),
  Reconnecting: state({}),
  'Wrong token': state({ status: 'failed', lastError: { kind: 'auth', message: 'Invalid token' } }),
  'Time-out': state({ status: 'failed', lastError: { kind: 'timeout', message: 'No answer in 10 s' } }),
  'Closed by the server': state({ status: 'disconnected', lastClose: { code: 1001, reason: 'going away' } }),
}

const Wide = ({ children }: { children: ReactNode }) => <div className="w-full">{children}</div>

export const transportBannerComponents = [
  entry({
    id: 'transport-banner',
    name: 'TransportConnectionBanner',
    category: 'Chat',
    description: 'Says why the server of the workspace can’t be reached',
    component: TransportConnectionBanner,
    layout: 'top',
    wrapper: Wide,
    variants: Object.entries(STATES).map(([name, state]) => ({ name, props: { state } })),
    mockData: () => ({ state: STATES.Reconnecting, onRetry: () => log('onRetry') }),
  }),
]
