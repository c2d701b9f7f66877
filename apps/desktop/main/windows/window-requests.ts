/*
 * Connects the requests and notices that pages send to the code in the main process that answers
 * them. One function registers what needs no workspaces of the app's own, with the help of a host
 * for what differs between kinds of app; the other registers what works on this machine's
 * workspaces and its local server. Both build a typed table from name to answer and hand its
 * entries to the shell, which calls an answer with the asking window first and the page's
 * arguments after it.
 */
import { isProtectedWorkspace } from '@lumet/shared/config/workspaces/protected-workspace'
import { updateWorkspaceConfig } from '@lumet/shared/config/workspaces/workspace-folder'
import { getWorkspaceByNameOrId, removeWorkspace } from '@lumet/shared/config/workspaces/workspace-registry'
import { speakLikeWindow } from '@lumet/shared/i18n/user-language'
import { invoke } from '@lumet/shared/protocol/contract'
import { RESOURCES } from '@lumet/shared/protocol/contracts/resources'
import type {
  BlockingRequests,
  MainNotices,
  MainRequests,
  WindowNotices,
  WindowSetup,
} from '../../bridge/main-requests'
import type { Shell, Win, WindowHandler } from '../../shell/shell-types'
import { reportError } from '../logs/error-reports'
import { isProgram } from '../is-program'
import { mainLog } from '../logs/main-log'
import type { LocalServer } from '../server/local-server'
import { withRemoteServer } from '../remote-servers/connect-to-remote'
import { transferSession } from '../remote-servers/transfer-session'
import { createSignInCallbacks } from '../sign-in-callbacks'
import type { WindowManager } from './window-manager'

type AnyRequest = (...args: never[]) => unknown

/** For each request, what answers it for the window that asks. */
export type Answers<Requests> = {
  /**
   * A request `(path) => R` becomes an answer `(window, path) => R`, or one that promises `R`. A
   * member that is no function becomes `never`, so nothing can be given for it.
   */
  [Name in keyof Requests]: Requests[Name] extends AnyRequest
    ? (
        window: Win,
        ...args: Parameters<Requests[Name]>
      ) => ReturnType<Requests[Name]> | Promise<ReturnType<Requests[Name]>>
    : never
}

type EveryModeRequest = Extract<keyof MainRequests, `${'shell' | 'dialog' | 'app' | 'oauth'}:${string}`>

export interface WindowRequestHost {
  /** In the app itself if the address leads there. Fails for one that could do harm. */
  openUrl: (url: string) => Promise<void>
  /** Resolves once the server listens that the window's page is to use. */
  getSetup: (window: Win) => Promise<WindowSetup>
  getVoiceStreamUrl: () => string | null
}

/** What every page may ask of the app itself. */
export function answerWindowRequests(shell: Shell, host: WindowRequestHost): void {
  const blocking: Answers<BlockingRequests> = {
    'window:getSetup': (window) => host.getSetup(window),
    'voice:getStreamUrl': () => host.getVoiceStreamUrl(),
  }
  // The table must have every name that begins with one of the four prefixes, so a new `shell:`
  // request doesn't compile until it is answered here.
  const requests: Answers<Pick<MainRequests, EveryModeRequest>> = {
    'shell:openExternal': (_window, url) => host.openUrl(url),
    'shell:openPath': async (_window, path) => {
      // No click in the app starts a program.
      if (await isProgram(path)) {
        shell.showItem(path)
        return {}
      }
      // The shell tells of a failure by the text it resolves with, so the page gets that text as
      // `error` and the request itself still succeeds.
      const error = await shell.openPath(path)
      return error ? { error } : {}
    },
    'shell:showItem': (_window, path) => shell.showItem(path),
    'dialog:confirm': (window, spec) => shell.messageBox(window, spec),
    'dialog:openFile': (window, spec) => shell.openDialog(window, spec),
    ...createSignInCallbacks(),
    'app:changeLanguage': async (_window, language) => {
      await speakLikeWindow(language)
    },
  }
  // An error comes from the page as plain data. It is made into an `Error` again and given the
  // page's own stack, since the new one would point to this place.
  const notices: Answers<Pick<MainNotices, 'transport:status' | 'page:error'>> = {
    'page:error': (_window, { message, stack, breadcrumbs }) =>
      reportError(Object.assign(new Error(String(message)), { stack }), { where: 'page' }, breadcrumbs),
    'transport:status': (_window, report) => {
      const { level, message, ...details } = report
      // The level picks the log method by name, so one other than `error` and `warn` goes to
      // `info`, and no unknown method is called.
      mainLog[level === 'error' || level === 'warn' ? level : 'info'](message, details)
    },
  }
  for (const [name, answer] of Object.entries(blocking)) shell.handleSync(name, answer)
  for (const [name, answer] of Object.entries({ ...requests, ...notices })) {
    // `Object.entries` loses which arguments belong to which name, hence the cast. The tables
    // above have already been checked name by name.
    shell.handle(name, answer as WindowHandler)
  }
}

export type BrowserRequest = Extract<keyof MainRequests, `${'pane' | 'toolbar'}:${string}`>
/**
 * Whatever no other group claims lands here, so a request with a new prefix has to be answered in
 * the table below.
 */
type LocalRequest = Exclude<keyof MainRequests, EveryModeRequest | BrowserRequest | 'window:invoke'>

/** What pages may ask of an app that has workspaces of its own. */
export function answerWorkspaceRequests(
  shell: Shell,
  windows: WindowManager,
  server: Promise<LocalServer>,
): void {
  // The server may still be starting while these are registered. Answers that need it await it
  // themselves, so an early request waits, while pinning and calls to another server go on without
  // it.
  const requests: Answers<Pick<MainRequests, LocalRequest>> = {
    'workspace:remove': async (_window, workspaceId) => {
      const workspace = getWorkspaceByNameOrId(workspaceId)
      if (isProtectedWorkspace(workspace)) return false
      // First, since it keeps its files in the folder that goes.
      await (await server).messaging.removeWorkspace(workspaceId)
      // Not reached when messaging fails to let go: the request then fails and the workspace stays
      // registered.
      return removeWorkspace(workspaceId)
    },
    'workspace:setPinned': (_window, workspaceId, pinned) => {
      const workspace = getWorkspaceByNameOrId(workspaceId)
      if (!workspace || isProtectedWorkspace(workspace)) return false
      return updateWorkspaceConfig(workspace.rootPath, (config) => {
        config.pinned = Boolean(pinned)
      })
    },
    'server:invokeOnServer': (_window, url, token, channel, ...args) =>
      withRemoteServer({ url, token }, (client) => client.invoke(channel, ...args)),
    'resources:importHere': async (_window, workspaceId, bundle) => {
      // Takes the same way as an import to a remote server, only over the loopback address. The
      // port and token are known once the server has started.
      const { port, token } = await server
      return withRemoteServer({ url: `ws://127.0.0.1:${port}`, token }, (client) =>
        invoke(client, RESOURCES.importResources, workspaceId, bundle, 'skip'),
      )
    },
    'session:transferToRemoteWorkspace': async (window, sessionId, targetWorkspaceId, index, count) => {
      const { operations, sessions } = (await server).sessionManager.context
      const shownId = windows.getWorkspaceForWindow(window.id)
      // With the local workspace `a` shown and a session of `b`, the source is `b`. If `a` lives
      // on a remote server, or the session isn't known here, it is `a`.
      const isElsewhere = shownId && getWorkspaceByNameOrId(shownId)?.remoteServer
      return transferSession(operations, {
        sessionId,
        // The window also lists the sessions of this machine's other workspaces.
        sourceWorkspaceId: (!isElsewhere && sessions.get(sessionId)?.workspace.id) || shownId,
        targetWorkspaceId,
        onProgress: (chunkSent, chunkTotal) => {
          // A page that gives no index and count moves a single session, told as index 0 of 1.
          const progress: Parameters<WindowNotices['transfer:progress']>[0] = {
            sessionIndex: index ?? 0,
            sessionCount: count ?? 1,
            chunkSent,
            chunkTotal,
          }
          window.send('transfer:progress', progress)
        },
      })
    },
  }
  for (const [name, answer] of Object.entries(requests)) shell.handle(name, answer as WindowHandler)
}
