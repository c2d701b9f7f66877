/*
 * Ties a local page server, browser windows, panes and permissions together into one object that
 * the app calls. `start` builds these parts and puts them into `running`; what goes through
 * `shell()` throws until then. Signals from the pages come back through `onSignal`, which passes
 * them on to the listeners and click handlers kept here. The proxy, the dark state and the wish to
 * stay awake live in variables that all these functions share, so that a window or pane made later
 * can still get the current value.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import type { NetworkProxySettings } from '@lumet/shared/config/config-types'
import { NO_DISPLAY } from './browser-process'
import type { BrowserWindow } from './browser-window'
import { findDownloadsFolder } from './downloads-folder'
import { findBrowser } from './find-browser'
import { canWriteTo, lockInstance, type InstanceLock } from './instance-lock'
import { showOpenFileDialog } from './open-file-dialog'
import { openExternal, openPath, showItem } from './open-outside'
import { createPageRequests } from './page-requests'
import { startPageServer, type PageServer } from './page-server'
import { ASK_PATH, OPEN_PATH, type PageSignal } from './page/page-protocol'
import { PANE_PATH, PaneSet } from './pane-set'
import { PagePermissions } from './permissions'
import { createProxyLogin, proxyFlags } from './proxy-flags'
import { restartAfterExit } from './restart'
import { notifyOnDesktop } from './desktop-notifications'
import { showLauncherCount } from './session-bus'
import { ShellError, type Reply, type Shell, type Win } from './shell-types'
import { registerUrlScheme } from './url-scheme'
import { WindowSet } from './window-set'

export interface ShellOptions {
  /** Shown to the user; `id` names the app to the desktop. */
  name: string
  id: string
  version: string
  appPath: string
  resourcesPath: string
  iconFile: string
  /** The folder of the built pages, and the built script that runs first in each of them. */
  pagesFolder: string
  pageScript: string
  /** Where the shell keeps what must last: the browser's profiles and the pages' port. */
  folder: string
  /** A browser of the user's choice, as a command or a path. */
  browser?: string
}

/** The packaging step writes it beside the app's code. */
const PACKAGED_MARKER = 'packaged'

/**
 * Set as a whole by `start`, so that no caller meets a shell with windows but no panes.
 */
interface Running {
  pages: PageServer
  windows: WindowSet
  panes: PaneSet
  permissions: PagePermissions
}

export function createShell(options: ShellOptions): Shell {
  const isPackaged = existsSync(join(options.appPath, PACKAGED_MARKER))
  const requests = createPageRequests()
  const schemes = new Map<string, (url: string) => Promise<Reply>>()
  const darkListeners = new Set<(dark: boolean) => void>()
  // For notifications shown by a page; the key is the number given out in `notify`, and a click
  // removes its entry.
  const notificationClicks = new Map<number, () => void>()
  let onLink: (window: Win, url: string) => void = () => {}
  let running: Running | undefined
  let lock: InstanceLock | undefined
  let proxy: NetworkProxySettings | undefined
  let isDark = false
  let isAwake = false
  let lastNotification = 0

  // For what makes no sense before `start`. `quit` and `setProxy` look at `running` themselves,
  // because they may come earlier.
  const shell = (): Running => {
    if (!running) throw new Error('The shell has not started.')
    return running
  }

  // A page that loads after `keepAwake(true)` was not there to be told, so it is told on loading.
  const onSignal = (window: BrowserWindow, signal: PageSignal) => {
    if (signal.kind === 'loaded' && isAwake) window.tellPage('keepAwake', true)
    else if (signal.kind === 'visibility') void window.followVisibility(signal)
    else if (signal.kind === 'link') onLink(window, signal.url)
    else if (signal.kind === 'notificationClick') {
      notificationClicks.get(signal.id)?.()
      notificationClicks.delete(signal.id)
    } else if (signal.kind === 'dark' && signal.dark !== isDark) {
      // Each window may report the same change. With `isDark` false and two windows reporting
      // true, the first sets it and the second no longer differs, so listeners hear the change
      // once.
      isDark = signal.dark
      for (const listener of darkListeners) listener(isDark)
    }
  }

  // The browser and the display are checked before the page server opens its port, so that failing
  // there leaves nothing to close. If the windows then fail to start, the server is closed and the
  // caller gets the error.
  const start = async (): Promise<void> => {
    const { pagesFolder, iconFile } = options
    const program = findBrowser(options.browser)
    requireDisplay()
    const folder = canWriteTo(options.folder) ? options.folder : makeFolderForNow()
    const pages = await startPageServer({ pagesFolder, iconFile, portFile: join(folder, 'page-port') })
    const permissions = new PagePermissions(pages.origin)
    const windows = new WindowSet({
      program,
      profile: join(folder, 'windows'),
      // A function, so that each call reads the proxy of that moment and not the one known at the
      // start.
      flags: () => [`--class=${options.id}`, ...proxyFlags(proxy)],
      pageScript: readFileSync(options.pageScript, 'utf8'),
      title: options.name,
      host: { origin: pages.origin, schemes, call: requests.call, onSignal },
      onBrowser: (browser) => permissions.applyTo(browser),
    })
    const panes = new PaneSet(
      () => ({ program, profile: join(folder, 'panes'), flags: proxyFlags(proxy) }),
      pages.origin,
      findDownloadsFolder(),
    )
    pages.route(OPEN_PATH, windows.openRoute)
    pages.route(PANE_PATH, panes.pictureRoute)
    pages.route(
      ASK_PATH,
      requests.route((key) => windows.findByKey(key)),
    )
    // Comes before the windows start, because what they signal meanwhile may lead back to methods
    // that need `shell()`.
    running = { pages, windows, panes, permissions }
    await windows.start().catch((error) => {
      pages.close()
      throw error
    })
  }

  // Exiting also runs the handler that deletes a temporary folder, so the browsers that write to
  // it must have closed by then.
  const quit = async (): Promise<void> => {
    await Promise.all([running?.windows.close(), running?.panes.close()])
    // Not before: a new start would meet browsers that are still closing.
    lock?.release()
    process.exit(0)
  }

  return {
    isPackaged,
    appPath: options.appPath,
    resourcesPath: options.resourcesPath,
    version: options.version,
    pageOrigin: () => shell().pages.origin,
    start,
    // False means that another process holds the folder and has received our arguments; this one
    // should then not start.
    async lock(onArgv) {
      lock = await lockInstance(options.folder, process.argv, onArgv)
      return lock !== undefined
    },
    // The command keeps the program and its first argument only: started as `node main.js
    // some-link`, it becomes `node main.js`, without the link of this one start.
    registerScheme: (scheme) =>
      registerUrlScheme(scheme, {
        id: options.id,
        name: options.name,
        iconFile: options.iconFile,
        command: [process.execPath, ...process.argv.slice(1, 2)],
      }),
    quit: () => void quit(),
    // The restart has to be arranged first, since `quit` ends the process.
    relaunch() {
      restartAfterExit()
      void quit()
    },

    open: (window) => shell().windows.open(window),
    focused: () =>
      shell()
        .windows.all()
        .find((window) => window.isFocused) ?? null,
    windows: () => shell().windows.all(),
    handle: requests.handle,
    handleSync: requests.handleSync,
    onLink: (listener) => void (onLink = listener),

    openExternal,
    openPath,
    showItem: (path) => void showItem(path),
    async messageBox(window, spec) {
      const { response } = await (window as BrowserWindow).inPage('confirm', spec)
      return { response }
    },
    // Undefined when the user cancels, which differs from texts that were left empty.
    async askForTexts(window, spec, asked) {
      const { response, texts } = await (window as BrowserWindow).inPage('confirm', spec, asked)
      return response === spec.cancelId ? undefined : texts
    },
    openDialog: (_window, spec) => showOpenFileDialog(spec),
    // Falls back to the first window's page when the desktop takes no notification. Without a
    // window, nothing is shown.
    async notify(notification) {
      if (await notifyOnDesktop(options, notification)) return
      const window = shell().windows.all()[0]
      if (!window) return
      const id = ++lastNotification
      notificationClicks.set(id, notification.onClick)
      window.tellPage('notify', id, notification.title, notification.body)
    },
    setBadge: (count) => showLauncherCount(options.id, count),
    keepAwake(on) {
      isAwake = on
      for (const window of shell().windows.all()) window.tellPage('keepAwake', on)
    },

    dark: () => isDark,
    onDark(listener) {
      darkListeners.add(listener)
      return () => darkListeners.delete(listener)
    },
    allowMicrophone: (on) => shell().permissions.allowMicrophone(on),
    // Compares by content, so that equal settings in a new object don't restart the panes. Before
    // `start` the value is only stored, and the flags read it later.
    async setProxy(settings) {
      if (isDeepStrictEqual(settings, proxy)) return
      proxy = settings
      await running?.panes.restart()
    },
    serveScheme: (scheme, answer) => void schemes.set(scheme, answer),
    openPane(host) {
      const findProxyLogin = createProxyLogin(() => proxy)
      return shell().panes.open({
        ...host,
        // The login of the proxy settings goes first; the host is asked only when that gives
        // nothing.
        onSignIn: async (...asked) => findProxyLogin(...asked) ?? host.onSignIn?.(...asked),
      })
    },
  }
}

/** Browsers need to write. Where the user's own folder is read-only, the chats in it can so be read all the same. */
function makeFolderForNow(): string {
  const folder = mkdtempSync(join(tmpdir(), 'lumet-desktop-'))
  // An `exit` handler can't wait for anything asynchronous, hence the synchronous removal.
  process.on('exit', () => rmSync(folder, { recursive: true, force: true }))
  return folder
}

/**
 * Either variable is enough: X11 sets the first and Wayland the second. Other systems have
 * neither, so they aren't checked.
 */
function requireDisplay(): void {
  const hasDisplay = process.env.DISPLAY || process.env.WAYLAND_DISPLAY
  if (process.platform === 'linux' && !hasDisplay) throw new ShellError(NO_DISPLAY)
}
