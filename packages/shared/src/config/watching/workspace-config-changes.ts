/*
 * Turns an edit in a workspace, already classified and debounced by `ConfigWatcher`, into
 * callbacks, some with just an id and others with what is now on disk. An event for a folder
 * doesn't say which entry came or went, so the names of sources and skills seen last are kept and
 * compared with a new listing. `takeBaseline` has to fill them first, or what was there all along
 * would be reported as new. Icons are fetched in the background and may lead to a second notice.
 */
import { existsSync } from 'node:fs'
import { debug } from '@lumet/core/scoped-logger'
import { permissionsConfigCache } from '../../dadud/policy/permissions-config'
import { readSessionHeader } from '../../sessions/session-file'
import { getSessionFilePath } from '../../sessions/session-folders'
import {
  downloadSkillIcon,
  invalidateSkillsCache,
  loadAllSkills,
  loadSkill,
  skillNeedsIconDownload,
} from '../../skills/skill-folders'
import {
  downloadSourceIcon,
  ensureSourcesDir,
  loadSource,
  loadWorkspaceSources,
  sourceNeedsIconDownload,
} from '../../sources/source-folders'
import { loadSourceGuide } from '../../sources/source-guide'
import { loadStatusConfig } from '../../statuses/status-file'
import { downloadStatusIcon, statusNeedsIconDownload } from '../../statuses/status-icons'
import type { ChangeHandlers } from './config-watcher-callbacks'
import { listFolderNames } from '../validation/check-file'
import { validateSource } from '../validation/validate-source'
import type { WorkspaceKind } from './watched-paths'
import { getWorkspaceSkillsPath, getWorkspaceSourcesPath } from '../workspaces/workspace-paths'

/** Reads a workspace's files after an edit and tells what became of them. */
export class WorkspaceConfigChanges {
  private knownSources = new Set<string>()
  private knownSkills = new Set<string>()

  constructor(
    private readonly root: string,
    private readonly workspaceId: string,
  ) {}

  /** What exists now is no news later. */
  takeBaseline(): void {
    // Emptied before the scans, which may throw: after a failure no names from an earlier start
    // are left, and the next folder event reports all it finds as added. The two scans fail
    // independently of each other.
    this.knownSources = new Set()
    this.knownSkills = new Set()
    try {
      ensureSourcesDir(this.root)
      this.knownSources = listFolders(getWorkspaceSourcesPath(this.root))
    } catch (error) {
      debug('[ConfigWatcher] Error scanning sources:', error)
    }
    try {
      this.knownSkills = listFolders(getWorkspaceSkillsPath(this.root))
    } catch (error) {
      debug('[ConfigWatcher] Error scanning skills:', error)
    }
  }

  /**
   * `ConfigWatcher` copies these into its own table and calls them from there, so they have to be
   * arrow functions that keep this instance as `this`. What they throw at once is caught there and
   * goes to `onError`.
   */
  readonly handlers: ChangeHandlers<WorkspaceKind> = {
    'workspace-permissions': (notify) => {
      // Must come before the notice: `notify` runs the callback at once, and that may ask for the
      // permissions again.
      permissionsConfigCache.invalidateWorkspace(this.root)
      notify('onWorkspacePermissionsChange', this.workspaceId)
    },

    automations: (notify) => notify('onAutomationsConfigChange', this.workspaceId),

    'automation-runs': (notify) => notify('onAutomationRunsChange', this.workspaceId),

    'sources-folder': (notify) => {
      const folder = getWorkspaceSourcesPath(this.root)
      const { added, removed } = updateKnown(this.knownSources, listFolders(folder))
      // A folder whose source can't be loaded yet is passed over but counts as known from here on.
      // When its `config.json` is written, `source-config` reports it.
      for (const slug of added) {
        const source = loadSource(this.root, slug)
        if (source) notify('onSourceChange', slug, source)
      }
      for (const slug of removed) notify('onSourceChange', slug, null)
      notify('onSourcesListChange', existsSync(folder) ? loadWorkspaceSources(this.root) : [])
    },

    'source-config': (notify, slug) => {
      const result = validateSource(this.root, slug)
      // An invalid file yields the validation result alone; no `onSourceChange` follows, so
      // listeners aren't handed a broken source.
      if (!result.valid) return notify('onValidationError', `sources/${slug}/config.json`, result)
      const source = loadSource(this.root, slug)
      notify('onSourceChange', slug, source)
      const icon = source?.config.icon
      if (!icon || !sourceNeedsIconDownload(this.root, slug, source.config)) return
      // Loads the source again once the icon is there instead of reusing the object from above, as
      // the file may have changed during the download.
      whenDownloaded(downloadSourceIcon(this.root, slug, icon), () =>
        notify('onSourceChange', slug, loadSource(this.root, slug)),
      )
    },

    'source-guide': (notify, slug) => {
      const guide = loadSourceGuide(this.root, slug)
      if (guide) notify('onSourceGuideChange', slug, guide)
      const source = loadSource(this.root, slug)
      if (source) notify('onSourceChange', slug, source)
    },

    'source-permissions': (notify, slug) => {
      permissionsConfigCache.invalidateSource(this.root, slug)
      notify('onSourcePermissionsChange', slug)
    },

    'skills-folder': (notify) => {
      const folder = getWorkspaceSkillsPath(this.root)
      const { added, removed } = updateKnown(this.knownSkills, listFolders(folder))
      invalidateSkillsCache()
      for (const slug of added) {
        const skill = loadSkill(this.root, slug)
        if (skill) notify('onSkillChange', slug, skill)
      }
      for (const slug of removed) notify('onSkillChange', slug, null)
      notify('onSkillsListChange', existsSync(folder) ? loadAllSkills(this.root) : [])
    },

    skill: (notify, slug) => {
      const skill = loadSkill(this.root, slug)
      notify('onSkillChange', slug, skill)
      const icon = skill?.metadata.icon
      if (!icon || !skillNeedsIconDownload(skill)) return
      whenDownloaded(downloadSkillIcon(skill.path, icon), () =>
        notify('onSkillChange', slug, loadSkill(this.root, slug)),
      )
    },

    'session-header': (notify, id) => {
      const path = getSessionFilePath(this.root, id)
      // The event may also stem from a removed session or from a folder that has no file yet.
      // Nothing is told then.
      const header = existsSync(path) ? readSessionHeader(path) : null
      if (header) notify('onSessionMetadataChange', id, header)
    },

    'status-config': (notify) => {
      const tell = (): void => notify('onStatusConfigChange', this.workspaceId)
      // The first notice doesn't wait for icons; each one that arrives brings another. With three
      // to download, of which one fails, listeners are called 1 + 2 = 3 times.
      tell()
      for (const status of loadStatusConfig(this.root).statuses) {
        if (!status.icon || !statusNeedsIconDownload(this.root, status)) continue
        whenDownloaded(downloadStatusIcon(this.root, status.id, status.icon), tell)
      }
    },

    'status-icon': (notify, fileName) => notify('onStatusIconChange', this.workspaceId, fileName),

    'label-config': (notify) => notify('onLabelConfigChange', this.workspaceId),
  }
}

function listFolders(folder: string): Set<string> {
  return new Set(existsSync(folder) ? listFolderNames(folder) : [])
}

/** Brings the known names up to date and gives what changed, each in the order in which the names came up. */
function updateKnown(known: Set<string>, present: Set<string>): { added: string[]; removed: string[] } {
  // With a and b known and b and c present, c is added, a is removed, and the same set then holds
  // b and c. A renamed folder thus shows up as one removed and one added.
  const added = [...present].filter((name) => !known.has(name))
  const removed = [...known].filter((name) => !present.has(name))
  for (const name of added) known.add(name)
  for (const name of removed) known.delete(name)
  return { added, removed }
}

/** The handler does not wait for the network. */
function whenDownloaded(download: Promise<string | null>, then: () => void): void {
  // A null path means no second notice. An error thrown by `then` ends up in the same debug line,
  // not in `onError`.
  download
    .then((path) => path && then())
    .catch((error: unknown) => debug('[ConfigWatcher] Icon download failed:', error))
}
