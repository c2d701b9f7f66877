import type { ALL_CONTRACTS } from '@lumet/shared/protocol/all-contracts'
import type { SetupNeeds } from '@lumet/shared/protocol/app-requests'
import type { Push, AnyContract } from '@lumet/shared/protocol/contract'
import type { TransportConnectionState } from '@lumet/shared/protocol/connection-state'
import type { PageError } from './page-error'
import type { PaneView } from './pane-view'
import type { ResourceBundle, ResourceImportResult } from '@lumet/shared/resources/resource-types'

type Contracts = typeof ALL_CONTRACTS

type Method<Contract> =
  Contract extends Push<infer Args>
    ? (callback: (...args: Args) => void) => () => void
    : Contract extends AnyContract
      ? NonNullable<Contract['type']>
      : never

type PlainMethods = {
  [Key in keyof Contracts as Key extends `${string}.${string}` ? never : Key]: Method<Contracts[Key]>
}

type Namespaces = {
  [
    Name in keyof Contracts extends infer Key
      ? Key extends `${infer Space}.${string}`
        ? Space
        : never
      : never
  ]: {
    [Key in keyof Contracts as Key extends `${Name}.${infer Rest}` ? Rest : never]: Method<Contracts[Key]>
  }
}

export interface OAuthRequest {
  sourceSlug: string
  sessionId?: string
  authRequestId?: string
}

export interface OAuthResult {
  success: boolean
  error?: string
  email?: string
}

export interface TransferProgress {
  sessionIndex: number
  sessionCount: number
  chunkSent: number
  chunkTotal: number
}

/** The session as the other server has it now. */
export interface TransferredSession {
  sessionId: string
  warnings?: string[]
}

export interface SystemWarnings {
  vcredistMissing: boolean
  downloadUrl?: string
}

/** What the window's bridge does itself. */
export interface BridgeOperations {
  getRuntimeEnvironment: () => string
  getSetupNeeds: () => Promise<SetupNeeds>
  getTransportConnectionState: () => Promise<TransportConnectionState>
  onTransportConnectionStateChanged: (callback: (state: TransportConnectionState) => void) => () => void
  reconnectTransport: () => Promise<void>
  getVoiceStreamUrl: () => string | null
  performOAuth: (request: OAuthRequest) => Promise<OAuthResult>
  removeWorkspace: (workspaceId: string) => Promise<boolean>
  setWorkspacePinned: (workspaceId: string, pinned: boolean) => Promise<boolean>
  invokeOnServer: (url: string, token: string, channel: string, ...args: unknown[]) => Promise<unknown>
  /** Into a workspace of this machine, whatever server the window uses. What it has already stays. */
  importResourcesHere: (workspaceId: string, bundle: ResourceBundle) => Promise<ResourceImportResult>
  transferSessionToWorkspace: (
    sessionId: string,
    targetWorkspaceId: string,
    sessionIndex?: number,
    sessionCount?: number,
  ) => Promise<TransferredSession>
  onTransferProgress: (callback: (progress: TransferProgress) => void) => () => void
  /** Whether the settings offer to open the app's server to other machines. */
  isServerModeOffered: () => boolean
  /** The app runs no server: all that its pages ask for is on another machine. */
  isServerElsewhere: () => boolean
  /** Whether the sidebar leads to this view, which is hidden by default. */
  isViewOffered: (name: 'automations' | 'skillMarketplace') => boolean
  getSystemWarnings: () => Promise<SystemWarnings>
  changeLanguage: (language: string) => Promise<void>
  /** The path of a picked or dropped file; null for one that has none. */
  /** For whoever the app's error reports go to. */
  reportPageError: (error: PageError) => void
  getFilePath: (file: File) => string | null
  paneView: PaneView
}

/** The object through which a page reaches the servers and its own window. */
export type DesktopApi = PlainMethods &
  Namespaces &
  BridgeOperations & {
    /** Whether the server to which the channel goes has it. */
    isChannelAvailable: (channel: string) => boolean
  }
