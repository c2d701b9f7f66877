import { enableDebug } from '@lumet/core/debug-switch'
import { setPerfEnabled } from '@lumet/shared/utils/performance-tracing'
import { getKeepAwakeWhileRunning } from '@lumet/shared/config/app-settings'
import { getCredentialManager } from '@lumet/shared/credentials/credential-manager'
import { classifyExternalUrl, DEEP_LINK_SCHEME } from '@lumet/shared/utils/external-url'
import { setupI18n } from '@lumet/shared/i18n/setup'
import type { Shell } from '../shell/shell-types'
import { AppExit } from './app-exit'
import { forgetInstalledUpdate } from './auto-update'
import { answerPanePages } from './browser/answer-pane-pages'
import { createBuiltInBrowser } from './browser/built-in-browser'
import { handleDeepLink } from './deep-links/handle-deep-link'
import { isDebugMode } from './logs/debug-mode'
import { createDesktopPlatform } from './desktop-platform'
import { Dictation } from './dictation'
import { reportError } from './logs/error-reports'
import { KeepAwake } from './keep-awake'
import type { LaterStarts } from './later-starts'
import type { LocalServer, LocalServerHost } from './server/local-server'
import { getLogFilePath, mainLog } from './logs/main-log'
import { applyConfiguredProxySettings } from './network-proxy/network-proxy'
import { publishEnvironment } from './published-environment'
import { createInitialWindows } from './windows/initial-windows'
import { registerThumbnailHandler } from './thumbnails'
import { createUnreadBadge } from './windows/unread-badge'
import { WindowManager } from './windows/window-manager'
import { answerWindowRequests, answerWorkspaceRequests } from './windows/window-requests'
import { describeLocalSetup, describeThinClientSetup } from './windows/window-setup'
import { saveWindowState } from './windows/window-state'
import type { ChosenServer } from './remote-servers/chosen-server'

export interface AppStart {
  shell: Shell
  /** The folder of the built app. */
  assetsRoot: string
  /** Settles when the shell can open windows, or never will. */
  shellStarted: Promise<void>
  laterStarts: LaterStarts
  /** The server that its windows are for, when it is to run none itself. */
  chosenServer?: ChosenServer
}

/** Brings up everything behind the windows, and the first of them. Fails when there can be no window or no server. */
export async function runApp(start: AppStart): Promise<void> {
  const { shell, assetsRoot, shellStarted, laterStarts, chosenServer } = start
  if (isDebugMode) {
    enableDebug()
    setPerfEnabled(true)
  }
  logStrayErrors()
  publishEnvironment(shell, assetsRoot)
  setupI18n()
  const exit = new AppExit(shell)
  const windows = new WindowManager(shell, exit.quit)
  const followLink = async (link: string) => {
    const { success, error } = await handleDeepLink(link, windows)
    if (!success) throw new Error(error)
  }
  const openLink = (link: string) => {
    followLink(link).catch((error) => mainLog.error('Failed to handle deep link:', error))
  }
  // The last one comes when the terminal is closed that the app was started in.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, exit.quit)
  exit.addStep('let later starts wait', () => laterStarts.end())
  // What was chosen on another machine's server is remembered at once.
  if (!chosenServer) exit.addStep('save the open windows', () => saveOpenWindows(windows))
  exit.addStep('close the windows', () => closeWindows(windows))
  const platform = createDesktopPlatform(shell, exit.quit)
  const keepAwake = new KeepAwake((on) => shell.keepAwake(on))
  keepAwake.setKeepAwakeSetting(getKeepAwakeWhileRunning())
  registerThumbnailHandler(shell, platform.imageProcessor)
  const openUrl = async (url: string) => {
    const { kind } = classifyExternalUrl(url)
    if (kind === 'dangerous') throw new Error(`Refused to open ${url}`)
    if (kind === 'internal-deeplink') await followLink(url)
    else await shell.openExternal(url)
  }
  shell.onLink((_window, url) => {
    openUrl(url).catch((error) => mainLog.warn('Could not open an address of a page:', error))
  })

  const browser = createBuiltInBrowser(shell, windows, (url) => {
    // Links to other programs lead nowhere: a web page must not start them.
    if (url.startsWith(`${DEEP_LINK_SCHEME}:`)) openLink(url)
  })

  await applyConfiguredProxySettings(shell)
  forgetInstalledUpdate()

  // The window opens while the server starts; its page waits for the server itself.
  const isThinClient = chosenServer !== undefined
  const updateBadge = createUnreadBadge(shell)
  const { relaunch } = exit
  const host = { shell, platform, assetsRoot, windows, keepAwake, updateBadge, browser, relaunch }
  const [server] = await Promise.all([isThinClient ? undefined : beginServer(host), shellStarted])
  const announcePage = isThinClient
    ? (await import('./handlers/serve-own-windows')).serveOwnWindows({ shell, windows }, platform)
    : undefined
  const dictation = new Dictation(shell)
  answerWindowRequests(shell, {
    getVoiceStreamUrl: () => dictation.getStreamUrl(),
    openUrl,
    getSetup: async (window) => {
      const workspaceId = windows.getWorkspaceForWindow(window.id) ?? ''
      announcePage?.(window)
      return server
        ? describeLocalSetup(await server.started, workspaceId)
        : describeThinClientSetup(chosenServer!, workspaceId)
    },
  })
  if (server) {
    answerWorkspaceRequests(shell, windows, server.started)
    answerPanePages(shell, browser)
    exit.addStep('stop the server', async () => (await server.started).stop())
    void dictation.start()
    exit.addStep('stop dictation', () => dictation.stop())
    exit.addStep('close the browser', () => browser.instances.destroyAll())
  }
  exit.addStep('let the display sleep', () => keepAwake.release())
  await Promise.all([server?.started, createInitialWindows(windows, isThinClient, server?.startEngine)])

  laterStarts.follow((argv) => {
    const link = findDeepLink(argv)
    if (link) openLink(link)
    else windows.getAllWindows()[0]?.window.focus()
  })
  const ownLink = findDeepLink(process.argv)
  if (ownLink) openLink(ownLink)
  shell.registerScheme(process.env.LUMET_DEEPLINK_SCHEME || DEEP_LINK_SCHEME).catch((error) => {
    mainLog.warn('Links into the app will not open it:', error)
  })
  if (server) await checkCredentials()
  mainLog.info('App initialized successfully. Log file:', getLogFilePath())
}

/** Resolves when the server's code is loaded and the user's configuration stands; the server itself takes longer. */
async function beginServer(
  host: LocalServerHost,
): Promise<{ started: Promise<LocalServer>; startEngine: (workspaceId: string) => void }> {
  const { startEngineAhead, startLocalServer } = await import('./server/local-server')
  const started = startLocalServer(host)
  started.catch(() => {
    // Whoever waits for it hears of it.
  })
  return { started, startEngine: (workspaceId) => startEngineAhead(host.platform, workspaceId) }
}

function findDeepLink(argv: string[]): string | undefined {
  const scheme = process.env.LUMET_DEEPLINK_SCHEME || DEEP_LINK_SCHEME
  return argv.find((argument) => argument.startsWith(`${scheme}://`))
}

async function saveOpenWindows(windows: WindowManager): Promise<void> {
  windows.setAppQuitting(true)
  const lastFocusedWorkspaceId = windows.getLastFocusedWorkspaceId()
  saveWindowState({ windows: await windows.getWindowStates(), lastFocusedWorkspaceId })
}

/** The server then has nobody left to wait for. */
function closeWindows(windows: WindowManager): void {
  for (const { window } of windows.getAllWindows()) window.destroy()
}

async function checkCredentials(): Promise<void> {
  const { healthy, issues } = await getCredentialManager().checkHealth()
  if (!healthy) mainLog.warn('Credential health check failed:', issues)
}

/** One failure must not end the work of all sessions. */
function logStrayErrors(): void {
  process.on('uncaughtException', (error) => {
    mainLog.error('Uncaught exception:', error)
    reportError(error)
  })
  process.on('unhandledRejection', (reason) => {
    mainLog.error('Unhandled rejection:', reason)
    reportError(reason)
  })
}
