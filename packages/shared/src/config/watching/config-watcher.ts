import { mkdirSync } from 'node:fs'
import { debug } from '@lumet/core/scoped-logger'
import { getAppPermissionsDir } from '../../dadud/policy/permission-file'
import { perf } from '../../utils/performance-tracing'
import { expandPath } from '../../utils/paths'
import { AppConfigChanges } from './app-config-changes'
import type { ChangeHandlers, ConfigWatcherCallbacks, Notify } from './config-watcher-callbacks'
import { getAppThemesDir } from '../appearance/theme-files'
import { getConfigDir } from '../user-folder'
import { watchFolder } from './watch-folder'
import { watchSessionFiles } from './watch-session-files'
import {
  classifyAppPath,
  classifyWorkspacePath,
  isWatchedAppPath,
  isWatchedWorkspacePath,
  type WatchedChange,
  type WatchedKind,
} from './watched-paths'
import { WorkspaceConfigChanges } from './workspace-config-changes'
import { isGitAtWork } from '../workspaces/pulled-commits'
import { getWorkspacePath } from '../workspaces/workspace-paths'

const DEBOUNCE_MS = 100
// Windows reports the rewrite of a session file in several steps.
const SESSION_META_DEBOUNCE_MS = process.platform === 'win32' ? 300 : DEBOUNCE_MS

/** What could run programs as soon as it is read. */
const ACTING_KINDS = /^(automations$|source|workspace-permissions$)/

/** Which workspace folders are watched, and for which workspace: a second watcher would report everything twice. */
const activeWatchers = new Map<string, string>()

/** Tells of edits that were made outside the running server, in the app's own files and in one workspace. */
export class ConfigWatcher {
  private readonly workspaceId: string
  private readonly workspaceDir: string
  private readonly app = new AppConfigChanges()
  private readonly workspace: WorkspaceConfigChanges
  private readonly handlers: ChangeHandlers<WatchedKind>
  private readonly debounceTimers = new Map<string, NodeJS.Timeout>()
  private closers: (() => Promise<void>)[] = []
  private leaveSessions = (): void => {}
  private isRunning = false

  constructor(
    workspaceIdOrPath: string,
    private readonly callbacks: ConfigWatcherCallbacks,
  ) {
    const isPath = /[/\\]/.test(workspaceIdOrPath)
    this.workspaceDir = isPath ? expandPath(workspaceIdOrPath) : getWorkspacePath(workspaceIdOrPath)
    this.workspaceId = workspaceIdOrPath.split(/[/\\]/).at(-1) || workspaceIdOrPath
    this.workspace = new WorkspaceConfigChanges(this.workspaceDir, this.workspaceId)
    this.handlers = {
      ...this.app.handlers,
      ...this.workspace.handlers,
      'workspace-folder': () => this.watchSessions(),
    }
  }

  getWorkspaceSlug(): string {
    return this.workspaceId
  }

  start(): void {
    if (this.isRunning) return
    this.isRunning = true
    const span = perf.span('configWatcher.start', { workspaceId: this.workspaceId })
    const owner = activeWatchers.get(this.workspaceDir)
    if (owner !== undefined) {
      debug(
        `[ConfigWatcher] WARNING: duplicate watcher for ${this.workspaceDir} (already owned by: ${owner}, new: ${this.workspaceId})`,
      )
    }
    activeWatchers.set(this.workspaceDir, this.workspaceId)
    debug('[ConfigWatcher] Starting for workspace:', this.workspaceId)

    this.attempt(getConfigDir(), () => {
      mkdirSync(getAppThemesDir(), { recursive: true })
      mkdirSync(getAppPermissionsDir(), { recursive: true })
    })
    this.watch(getConfigDir(), isWatchedAppPath, classifyAppPath)
    span.mark('watchGlobalConfigs')
    this.watch(this.workspaceDir, isWatchedWorkspacePath, classifyWorkspacePath)
    this.watchSessions()
    span.mark('watchWorkspaceDir')
    this.attempt(getConfigDir(), () => this.app.takeBaseline())
    this.workspace.takeBaseline()
    span.mark('takeBaseline')
    debug('[ConfigWatcher] Started watching files')
    span.end()
  }

  /** No callback follows, but for that of an icon whose download is under way. Resolves when all files are let go. */
  async stop(): Promise<void> {
    if (!this.isRunning) return
    this.isRunning = false
    activeWatchers.delete(this.workspaceDir)
    for (const timer of this.debounceTimers.values()) clearTimeout(timer)
    this.debounceTimers.clear()
    this.leaveSessions()
    const closers = this.closers
    this.closers = []
    debug('[ConfigWatcher] Stopped')
    for (const closed of await Promise.allSettled(closers.map((close) => close()))) {
      if (closed.status === 'rejected') debug('[ConfigWatcher] Error closing a watcher:', closed.reason)
    }
  }

  /** For a writer that wants its change seen in any case. Takes a path inside the workspace, written with "/". */
  notifyFileChange(path: string): void {
    if (this.isRunning) this.schedule(path, classifyWorkspacePath(path))
  }

  private watch(
    folder: string,
    isWatched: (path: string) => boolean,
    classify: (path: string) => WatchedChange | null,
  ): void {
    this.attempt(folder, () => {
      this.closers.push(
        watchFolder(folder, {
          isWatched,
          onChange: (path) => this.schedule(path, classify(path)),
          onError: (error) => this.reportError(folder, error),
        }),
      )
    })
  }

  /** Called anew when the workspace's folder was away. */
  private watchSessions(): void {
    this.leaveSessions()
    this.leaveSessions = watchSessionFiles(this.workspaceDir, {
      onChange: (id) => this.notifyFileChange(`sessions/${id}/session.jsonl`),
      onError: (error) => this.reportError('sessions', error),
    })
  }

  /** Several events of one save become one call of the handler. */
  private schedule(path: string, change: WatchedChange | null): void {
    if (!change || !this.isRunning) return
    const { kind, name } = change
    const key = `${kind}:${name}`
    clearTimeout(this.debounceTimers.get(key))
    const handle = (): void => {
      this.debounceTimers.delete(key)
      // Whether the user has to agree to it can't be known before.
      if (ACTING_KINDS.test(kind) && isGitAtWork(this.workspaceDir)) return this.schedule(path, change)
      const file = kind.endsWith('-folder') ? `${path.split('/')[0]}/` : path
      this.attempt(file, () => this.handlers[kind](this.createNotify(file), name))
    }
    const delay = kind === 'session-header' ? SESSION_META_DEBOUNCE_MS : DEBOUNCE_MS
    this.debounceTimers.set(key, setTimeout(handle, delay))
  }

  private createNotify(file: string): Notify {
    return (name, ...values) => {
      const callback = this.callbacks[name] as ((...values: unknown[]) => unknown) | undefined
      // Called at once; if it is asynchronous, nobody else would see it fail.
      const tell = async (): Promise<unknown> => callback?.apply(this.callbacks, values)
      tell().catch((error: unknown) => this.reportError(file, error))
    }
  }

  private attempt(file: string, work: () => void): void {
    try {
      work()
    } catch (error) {
      this.reportError(file, error)
    }
  }

  private reportError(file: string, error: unknown): void {
    debug(`[ConfigWatcher] Error at ${file}:`, error)
    const tell = async (): Promise<unknown> =>
      this.callbacks.onError?.(file, error instanceof Error ? error : new Error(String(error)))
    tell().catch((failure: unknown) => debug('[ConfigWatcher] The error handler failed:', failure))
  }
}

export function createConfigWatcher(
  workspaceIdOrPath: string,
  callbacks: ConfigWatcherCallbacks,
): ConfigWatcher {
  const watcher = new ConfigWatcher(workspaceIdOrPath, callbacks)
  watcher.start()
  return watcher
}
