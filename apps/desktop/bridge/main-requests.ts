import type { PageError } from '../transport/page-error'
import type { RemoteServerConfig } from '@lumet/shared/config/workspaces/workspace-types'
import type {
  ConfirmDialogResult,
  ConfirmDialogSpec,
  FileDialogResult,
  FileDialogSpec,
  OpenPathResult,
} from '@lumet/shared/protocol/client-capabilities'
import type { TransportConnectionState } from '@lumet/shared/protocol/connection-state'
import type { PaneInput } from '../shell/shell-types'
import type { SystemWarnings, TransferProgress, TransferredSession } from '../transport/desktop-api'
import type { MenuCloseNotice, ToolbarState } from '../transport/pane-view'
import type { ResourceBundle, ResourceImportResult } from '@lumet/shared/resources/resource-types'

// What a window's bridge and the main process say to each other, beside the calls that go to servers. Each name
// stands with its arguments and its answer. What arrives from a page is unchecked: the main process checks it.

/** The page stands still until the shell's `handleSync` has answered. */
export interface BlockingRequests {
  /** Asked once by every page that loads. */
  'window:getSetup': () => WindowSetup
  /** With its token; null when dictation is off or its server does not run. */
  'voice:getStreamUrl': () => string | null
}

/** Answered through the shell's `handle`. A thin client answers the first groups and `window:invoke` only. */
export interface MainRequests {
  /** Fails with the system's error text. */
  'shell:openExternal': (url: string) => void
  'shell:openPath': (path: string) => OpenPathResult
  'shell:showItem': (path: string) => void

  'dialog:confirm': (spec: ConfirmDialogSpec) => ConfirmDialogResult
  'dialog:openFile': (spec: FileDialogSpec) => FileDialogResult

  'app:changeLanguage': (language: string) => void

  /** False for a protected or unknown workspace. */
  'workspace:remove': (workspaceId: string) => boolean
  'workspace:setPinned': (workspaceId: string, pinned: boolean) => boolean

  /** One call over a connection of its own. */
  'server:invokeOnServer': (url: string, token: string, channel: string, ...args: unknown[]) => unknown
  /** Into a workspace of this machine, whatever server the window uses. What it has already stays. */
  'resources:importHere': (workspaceId: string, bundle: ResourceBundle) => ResourceImportResult
  /** Tells the asking window its progress. */
  'session:transferToRemoteWorkspace': (
    sessionId: string,
    targetWorkspaceId: string,
    sessionIndex: number,
    sessionCount: number,
  ) => TransferredSession

  /** Listens on this machine for the browser's return from a sign-in. */
  'oauth:openCallback': () => { id: string; url: string }
  /** The query of the address that the browser came back to; fails when the callback was closed before. */
  'oauth:awaitCallback': (id: string, state: string) => Record<string, string>
  'oauth:closeCallback': (id: string) => void

  /** For an app that runs no server: a call of this machine's own channels that concern windows. */
  'window:invoke': (channel: string, ...args: unknown[]) => unknown

  'pane:getPictureUrl': (paneId: string) => string
  'pane:copy': (paneId: string, cut: boolean) => string

  // Each does nothing for a pane that is gone. `navigate` fails as the navigation does.
  'toolbar:ready': (paneId: string) => void
  'toolbar:navigate': (paneId: string, text: string) => void
  'toolbar:goBack': (paneId: string) => void
  'toolbar:goForward': (paneId: string) => void
  'toolbar:reload': (paneId: string) => void
  'toolbar:stop': (paneId: string) => void
  'toolbar:setMenuGeometry': (paneId: string, open: boolean, height: number) => void
  'toolbar:toggleDockExpanded': (paneId: string) => void
  'toolbar:hideWindow': (paneId: string) => void
  'toolbar:closeWindowEntirely': (paneId: string) => void
}

/** One way: a page sends them with `tell`, and the shell's `handle` takes them too. */
export interface MainNotices {
  /** What becomes of a connection to another machine, for the log. */
  'transport:status': (report: TransportStatusReport) => void
  /** What went wrong in a page, for whoever the reports go to. */
  'page:error': (error: PageError) => void
  /** Where a window is that uses another machine's server only. */
  'window:showsWorkspace': (workspaceId: string) => void
  'pane:input': (paneId: string, event: PaneInput) => void
  'pane:resize': (paneId: string, width: number, height: number) => void
}

/** What the main process sends to a window. */
export interface WindowNotices {
  /** A push of `window:invoke`'s channels. */
  'window:push': (channel: string, ...args: unknown[]) => void
  'transfer:progress': (progress: TransferProgress) => void
  'pane:pointer': (paneId: string, pointer: string) => void
  'pane:saved': (paneId: string, name: string) => void
  'pane:notSaved': (paneId: string, name: string) => void
  'pane:copied': (paneId: string, text: string) => void
  'toolbar:state': (state: ToolbarState) => void
  'toolbar:themeColor': (color: string | null) => void
  'toolbar:closeMenu': (notice: MenuCloseNotice) => void
}

export interface WindowSetup {
  server: LocalServer | OnlyServer
  systemWarnings: SystemWarnings
  /** Whether the settings offer to open the app's server to other machines. */
  isServerModeOffered: boolean
  /** Those of the views that are hidden by default to which the sidebar leads. */
  optionalViews: string[]
}

/** The server that runs in the main process, and beside it the one on which the window's workspace lives. */
export interface LocalServer {
  kind: 'local'
  port: number
  token: string
  /** Empty when the window has none. */
  workspaceId: string
  remoteServer: RemoteServerConfig | null
}

/** A thin client runs no server: the environment names the one that it uses for everything. */
export interface OnlyServer {
  kind: 'only'
  url: string
  token: string
  workspaceId?: string
}

export interface TransportStatusReport extends Pick<
  TransportConnectionState,
  'status' | 'attempt' | 'nextRetryInMs' | 'url'
> {
  level: 'info' | 'warn' | 'error'
  message: string
  error?: TransportConnectionState['lastError']
  close?: TransportConnectionState['lastClose']
}
