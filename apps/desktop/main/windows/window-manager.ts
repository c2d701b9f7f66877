import { waitAtMost } from '@lumet/core/time-limit'
import type { Push } from '@lumet/shared/protocol/contract'
import { SYSTEM } from '@lumet/shared/protocol/contracts/system'
import { SYSTEM_GUI } from '@lumet/shared/protocol/contracts/system-gui'
import { WORKSPACE_GUI } from '@lumet/shared/protocol/contracts/workspace-gui'
import type { EventSink, RequestContext } from '@lumet/shared/protocol/rpc-contracts'
import type { Bounds, Shell, Win } from '../../shell/shell-types'
import { parseDeepLink, type DeepLinkTarget } from '@lumet/shared/protocol/deep-link'
import { windowLog } from '../logs/main-log'
import { WindowClients } from './window-clients'
import type { SavedWindow } from './window-state'

export interface ManagedWindow {
  window: Win
  /** Empty while the user has not chosen one. */
  workspaceId: string
  isFocusedMode: boolean
}

export interface CreateWindowOptions {
  workspaceId: string
  /** A smaller window that shows nothing but its session. */
  focused?: boolean
  /** Where its page goes first. */
  initialDeepLink?: string
}

export type CloseSource = 'window-button' | 'keyboard-shortcut'

const WINDOW_SIZE = { width: 1400, height: 900 }
const FOCUSED_WINDOW_SIZE = { width: 900, height: 700 }
/** A page that does not answer for so long loses its window. */
const CLOSE_ANSWER_MS = 3000
const CONNECT_LIMIT_MS = 10_000
const BOUNDS_LIMIT_MS = 1000

/** Owns the app's windows: which workspace each of them shows, and how they are closed and told things. */
export class WindowManager {
  readonly clients = new WindowClients()
  /** Told when nobody looks at a workspace any more, since its last window has closed. */
  onWorkspaceClosed: (workspaceId: string) => void = () => {}
  readonly #shell: Shell
  readonly #windows = new Map<number, ManagedWindow>()
  readonly #browserWindows = new Set<Win>()
  readonly #opening = new Map<string, Promise<Win>>()
  readonly #closeTimers = new Map<number, NodeJS.Timeout>()
  readonly #onAllClosed: () => void
  #push: EventSink | undefined
  #openingCount = 0
  #isAppQuitting = false
  #lastClosedWorkspaceId: string | undefined

  constructor(shell: Shell, onAllClosed: () => void = () => {}) {
    this.#shell = shell
    this.#onAllClosed = onAllClosed
    shell.onDark((dark) => this.#pushToAll(SYSTEM.onSystemThemeChange, dark))
  }

  /** Until it is called, windows can't be told anything. */
  setRpcEventSink(push: EventSink): void {
    this.#push = push
  }

  /** From then on windows close without being asked. */
  setAppQuitting(isQuitting: boolean): void {
    this.#isAppQuitting = isQuitting
  }

  async createWindow(options: CreateWindowOptions): Promise<Win> {
    const { workspaceId, focused: isFocusedMode = false, initialDeepLink } = options
    this.#openingCount++
    const opening = this.#shell.open({
      page: 'index.html',
      query: { workspaceId, ...(isFocusedMode && { focused: 'true' }) },
      ...(isFocusedMode ? FOCUSED_WINDOW_SIZE : WINDOW_SIZE),
    })
    const window = await opening.finally(() => this.#openingCount--)
    this.#windows.set(window.id, { window, workspaceId, isFocusedMode })
    window.on('focus', () => this.pushToWindow(window, SYSTEM_GUI.onWindowFocusChange, true))
    window.on('blur', () => this.pushToWindow(window, SYSTEM_GUI.onWindowFocusChange, false))
    window.on('closeKey', () => this.#requestClose(window, 'keyboard-shortcut'))
    window.on('closed', () => this.#forget(window.id))
    windowLog.info(`Created window for workspace ${workspaceId} (focused: ${isFocusedMode})`)
    const target = initialDeepLink ? parseDeepLink(initialDeepLink) : null
    if (target) void this.navigate(window, target)
    return window
  }

  /** Shows nothing but a page of the built-in browser. While it is open, the app goes on. */
  async openBrowserWindow(options: { instanceId: string; width: number; height: number }): Promise<Win> {
    const { instanceId, width, height } = options
    this.#openingCount++
    const opening = this.#shell.open({ page: 'browser.html', query: { instanceId }, width, height })
    const window = await opening.finally(() => this.#openingCount--)
    this.#browserWindows.add(window)
    window.on('closed', () => {
      this.#browserWindows.delete(window)
      this.#endWithoutWindows()
    })
    return window
  }

  /** Calls for one workspace at the same time get the same window. */
  async focusOrCreateWindow(workspaceId: string): Promise<Win> {
    const windows = this.getAllWindowsForWorkspace(workspaceId)
    // A link leads on in the window where it was clicked.
    const present = windows.find((window) => window === this.getFocusedWindow()) ?? windows[0]
    if (present) {
      present.focus()
      return present
    }
    const opening = this.#opening.get(workspaceId) ?? this.createWindow({ workspaceId })
    this.#opening.set(workspaceId, opening)
    try {
      return await opening
    } finally {
      this.#opening.delete(workspaceId)
    }
  }

  getAllWindows(): ManagedWindow[] {
    return [...this.#windows.values()].filter(({ window }) => window.alive)
  }

  getWindowByWebContentsId(id: number | null): Win | null {
    return (id !== null && this.#find(id)?.window) || null
  }

  /** Clients of other machines send window ids, too. */
  isOwnWindow({ webContentsId, clientId }: RequestContext): boolean {
    if (webContentsId === null || !this.#find(webContentsId)) return false
    return this.clients.find(webContentsId) === clientId
  }

  getWindowByWorkspace(workspaceId: string): Win | null {
    return this.getAllWindows().find((managed) => managed.workspaceId === workspaceId)?.window ?? null
  }

  getAllWindowsForWorkspace(workspaceId: string): Win[] {
    return this.getAllWindows().flatMap((managed) =>
      managed.workspaceId === workspaceId ? managed.window : [],
    )
  }

  getWorkspaceForWindow(id: number): string | null {
    return this.#find(id)?.workspaceId ?? null
  }

  getFocusedWindow(): Win | null {
    return this.#shell.focused()
  }

  getLastActiveWindow(): Win | null {
    return this.getFocusedWindow() ?? this.getAllWindows()[0]?.window ?? null
  }

  /** The workspace of the focused window, else of the first one that has any. */
  getActiveWorkspaceId(): string | undefined {
    const focused = this.getFocusedWindow()
    const ids = this.getAllWindows().map((managed) => managed.workspaceId)
    return (focused && this.getWorkspaceForWindow(focused.id)) || ids.find(Boolean)
  }

  /** Who leaves by the window's close button has no window any more when the app ends. */
  getLastFocusedWorkspaceId(): string | undefined {
    const focused = this.getFocusedWindow()
    if (focused) return this.getWorkspaceForWindow(focused.id) ?? undefined
    return this.getAllWindows().length === 0 ? this.#lastClosedWorkspaceId : undefined
  }

  updateWindowWorkspace(id: number, workspaceId: string): boolean {
    const managed = this.#find(id)
    if (!managed) {
      windowLog.warn(`Cannot update workspace for unknown window ${id}`, [...this.#windows.keys()])
      return false
    }
    windowLog.info(`Updated window ${id} from workspace ${managed.workspaceId} to ${workspaceId}`)
    managed.workspaceId = workspaceId
    return true
  }

  /** Asks the window's page, which may close something inside instead. */
  closeWindow(id: number): void {
    const window = this.getWindowByWebContentsId(id)
    if (window) this.#requestClose(window, 'window-button')
  }

  forceCloseWindow(id: number): void {
    this.cancelPendingClose(id)
    this.getWindowByWebContentsId(id)?.destroy()
  }

  cancelPendingClose(id: number): void {
    clearTimeout(this.#closeTimers.get(id))
    this.#closeTimers.delete(id)
  }

  async getWindowStates(): Promise<SavedWindow[]> {
    const states = this.getAllWindows().map(async ({ window, workspaceId, isFocusedMode }) => {
      const bounds = await boundsWithin(window, BOUNDS_LIMIT_MS)
      return {
        type: 'main' as const,
        workspaceId,
        bounds,
        ...(isFocusedMode && { focused: true as const }),
        ...(window.url && { url: window.url }),
      }
    })
    return Promise.all(states)
  }

  /** Tells the window's page alone; lost while the page is not connected. */
  pushToWindow<Args extends unknown[]>(window: Win, push: Push<Args>, ...args: NoInfer<Args>): void {
    const clientId = this.clients.find(window.id)
    if (clientId) this.#push?.(push, { to: 'client', clientId }, ...args)
  }

  /** Like `pushToWindow`, but waits for the page of a window that has just been opened. */
  async pushWhenReady<Args extends unknown[]>(
    window: Win,
    push: Push<Args>,
    ...args: NoInfer<Args>
  ): Promise<void> {
    await this.clients.waitFor(window.id, CONNECT_LIMIT_MS)
    this.pushToWindow(window, push, ...args)
  }

  async navigate(window: Win, { view, action, actionParams }: DeepLinkTarget): Promise<void> {
    if (!view && !action) return
    await this.pushWhenReady(window, SYSTEM.onDeepLinkNavigate, { view, action, actionParams })
  }

  #find(id: number): ManagedWindow | undefined {
    const managed = this.#windows.get(id)
    return managed?.window.alive ? managed : undefined
  }

  #pushToAll<Args extends unknown[]>(push: Push<Args>, ...args: NoInfer<Args>): void {
    for (const { window } of this.getAllWindows()) this.pushToWindow(window, push, ...args)
  }

  #requestClose(window: Win, source: CloseSource): void {
    if (this.#isAppQuitting) return window.destroy()
    this.pushToWindow(window, WORKSPACE_GUI.onCloseRequested, { source })
    this.cancelPendingClose(window.id)
    const timer = setTimeout(() => this.forceCloseWindow(window.id), CLOSE_ANSWER_MS)
    this.#closeTimers.set(window.id, timer)
  }

  #forget(id: number): void {
    this.cancelPendingClose(id)
    const { workspaceId } = this.#windows.get(id)!
    this.#windows.delete(id)
    this.#lastClosedWorkspaceId = workspaceId
    windowLog.info(`Window closed for workspace ${workspaceId}`)
    if (!this.getWindowByWorkspace(workspaceId)) this.onWorkspaceClosed(workspaceId)
    this.#endWithoutWindows()
  }

  #endWithoutWindows(): void {
    const count = this.#windows.size + this.#browserWindows.size + this.#openingCount
    if (count === 0) this.#onAllClosed()
  }
}

/** A browser that hangs must not hold up the app's end. */
async function boundsWithin(window: Win, limitMs: number): Promise<Bounds> {
  const bounds = await waitAtMost(window.bounds(), limitMs).catch(() => undefined)
  return bounds ?? { x: 0, y: 0, ...WINDOW_SIZE }
}
