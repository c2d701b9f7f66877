/*
 * Starts and stops one config watcher and passes its events on to callbacks that can be exchanged
 * while it runs. The watcher gets a fixed set of forwarders at the start; each writes a log line
 * and then looks up the current callback. Validation results are cut down to their error messages
 * on the way.
 */
import { debug } from '@lumet/core/scoped-logger'
import { createConfigWatcher, type ConfigWatcher } from './config-watcher'
import type { ConfigWatcherCallbacks } from './config-watcher-callbacks'

export interface ConfigWatcherManagerSettings {
  workspaceRootPath: string
  /** An agent without a window never watches. */
  isHeadless?: boolean
  onDebug?: (line: string) => void
}

/** Those changes of a workspace's configuration that concern an agent. */
export interface ConfigWatcherManagerCallbacks extends Pick<
  ConfigWatcherCallbacks,
  | 'onSourceChange'
  | 'onSourcesListChange'
  | 'onSkillChange'
  | 'onSkillsListChange'
  | 'onWorkspacePermissionsChange'
  | 'onSourcePermissionsChange'
  | 'onDefaultPermissionsChange'
  | 'onError'
> {
  /**
   * Gets the plain messages of the errors, where the watcher's own callback gets the whole result
   * with paths and warnings.
   */
  onValidationError?(file: string, errors: string[]): unknown
}

/** Watches one workspace for an agent that runs outside a session manager. */
export class ConfigWatcherManager {
  /**
   * Null exactly while nothing is watched; starting, stopping and the running check all go by it.
   */
  private watcher: ConfigWatcher | null = null

  constructor(
    private readonly settings: ConfigWatcherManagerSettings,
    private callbacks: ConfigWatcherManagerCallbacks = {},
  ) {}

  start(): void {
    // A second start keeps the running watcher, so events are not delivered twice.
    if (this.watcher) return
    if (this.settings.isHeadless) return this.log('Config watching disabled in headless mode')
    this.watcher = createConfigWatcher(this.settings.workspaceRootPath, this.createForwarders())
    this.log('Config watcher started')
  }

  /**
   * Does nothing if no watcher is running. The field is cleared before the wait, so the manager
   * counts as stopped at once and may be started again while the old watcher is still closing. A
   * second call during that time returns without waiting for it.
   */
  async stop(): Promise<void> {
    if (!this.watcher) return
    const stopped = this.watcher.stop()
    this.watcher = null
    this.log('Config watcher stopped')
    await stopped
  }

  isRunning(): boolean {
    return this.watcher !== null
  }

  /** The callbacks given replace the old ones, also while watching; the others stay. */
  updateCallbacks(callbacks: ConfigWatcherManagerCallbacks): void {
    // A callback passed explicitly as undefined replaces the old one too, which switches it off.
    this.callbacks = { ...this.callbacks, ...callbacks }
  }

  getWorkspaceRootPath(): string {
    return this.settings.workspaceRootPath
  }

  /**
   * Each forwarder reads the callbacks at the time of the event; taking them out once here would
   * leave the watcher with those from the start. The callback's return value is handed back, so
   * that the watcher can also notice a promise that rejects.
   */
  private createForwarders(): ConfigWatcherCallbacks {
    // The watcher passes null for something that was removed.
    const state = (record: unknown): string => (record ? 'updated' : 'deleted')
    return {
      onSourceChange: (slug, source) => {
        this.log(`Source changed: ${slug} ${state(source)}`)
        return this.callbacks.onSourceChange?.(slug, source)
      },
      onSourcesListChange: (sources) => {
        this.log(`Sources list changed: ${sources.length} sources`)
        return this.callbacks.onSourcesListChange?.(sources)
      },
      onSkillChange: (slug, skill) => {
        this.log(`Skill changed: ${slug} ${state(skill)}`)
        return this.callbacks.onSkillChange?.(slug, skill)
      },
      onSkillsListChange: (skills) => {
        this.log(`Skills list changed: ${skills.length} skills`)
        return this.callbacks.onSkillsListChange?.(skills)
      },
      onWorkspacePermissionsChange: (workspaceId) => {
        this.log(`Workspace permissions changed: ${workspaceId}`)
        return this.callbacks.onWorkspacePermissionsChange?.(workspaceId)
      },
      onSourcePermissionsChange: (slug) => {
        this.log(`Source permissions changed: ${slug}`)
        return this.callbacks.onSourcePermissionsChange?.(slug)
      },
      onDefaultPermissionsChange: () => {
        this.log('Default permissions changed')
        return this.callbacks.onDefaultPermissionsChange?.()
      },
      onValidationError: (file, result) => {
        // Warnings are left out, and so are the paths inside the file.
        const errors = result.errors.map((issue) => issue.message)
        this.log(`Config validation error: ${file} - ${errors.join(', ')}`)
        return this.callbacks.onValidationError?.(file, errors)
      },
      onError: (file, error) => {
        this.log(`Config file error: ${file} - ${error.message}`)
        return this.callbacks.onError?.(file, error)
      },
    }
  }

  private log(message: string): void {
    const line = `[ConfigWatcherManager] ${message}`
    this.settings.onDebug?.(line)
    debug(line)
  }
}
