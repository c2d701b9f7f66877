/*
 * Turns changes in a workspace's folder into pushes to clients, reloads of session sources and
 * events for the workspace's automations. The watcher and the automation system of a folder sit in
 * two maps of the session context, both keyed by root path, and setting up, stopping and notifying
 * all go through these. The callbacks look the automation system up anew each time instead of
 * holding it, so one that comes while there is none still tells the clients and skips the rest.
 * Sessions are matched by root path, clients are told by workspace id.
 */
import { createConfigWatcher } from '@lumet/shared/config/watching/config-watcher'
import type { ConfigWatcherCallbacks } from '@lumet/shared/config/watching/config-watcher-callbacks'
import { formatValidationResult } from '@lumet/shared/config/validation/validation-result'
import { loadAllSkills } from '@lumet/shared/skills/skill-folders'
import { loadWorkspaceSources } from '@lumet/shared/sources/source-folders'
import { validateSessionStatus } from '@lumet/shared/statuses/status-file'
import { reloadSourcesForWorkspace } from './agents/session-sources'
import { startAutomations } from './automations/workspace-automations'
import { followStatuses } from './edits/gone-statuses'
import { receiveSessionHeader } from './edits/outside-metadata'
import { getAutomationMetadata } from './managed-session'
import type { SessionContext } from './session-context'
import * as push from './workspace-pushes'

/**
 * Watches a workspace's configuration, once per folder, and runs its automations. Clients know the workspace by the id
 * in the registry.
 */
export function setupConfigWatcher(context: SessionContext, rootPath: string, workspaceId: string): void {
  // A second call for the same folder does nothing, even with another workspace id: the callbacks
  // keep the id of the first call until the folder is stopped.
  if (context.configWatchers.has(rootPath)) return
  context.log.info(`Setting up ConfigWatcher for workspace: ${workspaceId} (${rootPath})`)
  // The three groups share no key, so the order of the spreads doesn't matter. A callback added to
  // two of them would silently replace the earlier one.
  const watcher = createConfigWatcher(rootPath, {
    ...reactToSharedSettings(context),
    ...reactToSources(context, rootPath, workspaceId),
    ...reactToWorkspaceFiles(context, rootPath, workspaceId),
  })
  context.configWatchers.set(rootPath, watcher)
  startAutomations(context, rootPath, workspaceId)
}

/** Whatever the workspace's automations have begun goes on. */
export function stopConfigWatcher(
  { configWatchers, automationSystems }: SessionContext,
  rootPath: string,
): void {
  // Neither end is awaited. Both entries are gone when this returns, so the folder can be set up
  // again at once, and callbacks still under way find no automation system.
  void configWatchers.get(rootPath)?.stop()
  configWatchers.delete(rootPath)
  void automationSystems.get(rootPath)?.dispose()
  automationSystems.delete(rootPath)
}

/** For a file that the app changed itself. */
export function notifyConfigFileChange(
  { configWatchers }: SessionContext,
  rootPath: string,
  relativePath: string,
): void {
  // Without a watcher for the folder this does nothing.
  configWatchers.get(rootPath)?.notifyFileChange(relativePath)
}

/** Called at once with the edit of the file, of which the watcher hears a moment later. */
export function noteLabelsOfUser({ labelsOfUser }: SessionContext, rootPath: string): void {
  // The mark stays until onLabelConfigChange has handed the change to the automations, which is
  // where it is removed.
  labelsOfUser.add(rootPath)
}

function reactToSharedSettings(context: SessionContext): ConfigWatcherCallbacks {
  return {
    onConfigChange: () => context.operations.followWorkspaces(),
    onLlmConnectionsChange: () => push.pushLlmConnectionsChanged(context),
    onPreferencesChange: () => push.pushPreferencesChanged(context),
    onAppThemeChange: (theme) => push.pushAppThemeChanged(context, theme),
    onDefaultPermissionsChange: () => push.pushDefaultPermissionsChanged(context),
  }
}

function reactToSources(
  context: SessionContext,
  rootPath: string,
  workspaceId: string,
): ConfigWatcherCallbacks {
  // Without an argument the list is read from disk. The callbacks about a single source need that,
  // since clients are sent the whole list.
  const pushSources = (sources = loadWorkspaceSources(rootPath)): void =>
    push.pushSourcesChanged(context, workspaceId, sources)
  return {
    async onSourcesListChange(sources) {
      // Clients get the list before the sessions' sources are reloaded, so they don't wait for it.
      pushSources(sources)
      await reloadSourcesForWorkspace(context, rootPath)
    },
    async onSourceChange(slug, source) {
      context.log.info(`Source '${slug}' changed:`, source ? 'updated' : 'deleted')
      pushSources()
      await reloadSourcesForWorkspace(context, rootPath)
    },
    // A changed guide is only pushed; the sessions' sources aren't reloaded for it.
    onSourceGuideChange: () => pushSources(),
  }
}

function reactToWorkspaceFiles(
  context: SessionContext,
  rootPath: string,
  workspaceId: string,
): ConfigWatcherCallbacks {
  const { automationSystems, log } = context
  return {
    onStatusConfigChange() {
      // This comes before the push, so that sessions have left a status that is gone by the time
      // clients hear of the new list.
      followStatuses(context, rootPath)
      push.pushStatusesChanged(context, workspaceId)
    },
    onStatusIconChange: () => push.pushStatusesChanged(context, workspaceId),
    async onLabelConfigChange() {
      push.pushLabelsChanged(context, workspaceId)
      // The order matters: the call starts while the folder is still marked in labelsOfUser, and
      // the mark is removed before the wait. Removed after it, a mark set by a further edit in the
      // meantime would be lost with the old one.
      const told = automationSystems.get(rootPath)?.emitLabelConfigChange()
      context.labelsOfUser.delete(rootPath)
      await told
    },
    onAutomationsConfigChange() {
      const result = automationSystems.get(rootPath)?.reloadConfig()
      // There is no result when the workspace has no automation system. Clients are told in each
      // case, also after a failed reload.
      if (result && !result.success) {
        log.error(`Failed to reload automations for workspace ${workspaceId}:`, result.errors)
      }
      push.pushAutomationsChanged(context, workspaceId)
    },
    onAutomationRunsChange: () => push.pushAutomationRan(context, workspaceId),
    onSkillsListChange: (skills) => push.pushSkillsChanged(context, workspaceId, skills),
    onSkillChange: () => push.pushSkillsChanged(context, workspaceId, loadAllSkills(rootPath)),
    async onSessionMetadataChange(sessionId, header) {
      const managed = context.sessions.get(sessionId)
      // This also ends the call for an unknown session, whose root path is undefined. The
      // comparison is needed because a copied workspace folder can hold a session with the same id
      // as one of another workspace.
      if (managed?.workspace.rootPath !== rootPath) return
      receiveSessionHeader(context, managed, header)
      // The agent of an edit marks its own session as done. Nobody sees it, so no automation is meant.
      if (managed.hidden) return
      // The header holds no permission mode, and no name when the engine has it.
      const { labels, isFlagged, name = managed.name } = header
      // It may still hold one that the workspace has no more.
      const sessionStatus = validateSessionStatus(rootPath, header.sessionStatus)
      // Values of the header win over those in memory, also where labels or the flag are missing
      // and so become undefined. Only the name falls back to the one in memory.
      const metadata = getAutomationMetadata({ ...managed, labels, isFlagged, sessionStatus, name })
      // Kept from before the wait, to see afterwards whether another value was put in its place.
      // Only the value that this update was about may be cleared, and only if the update returned
      // something.
      const { changedByAutomations } = managed
      const told = await automationSystems.get(rootPath)?.updateSessionMetadata(managed.id, metadata)
      if (told?.length && managed.changedByAutomations === changedByAutomations) {
        managed.changedByAutomations = undefined
      }
    },
    onValidationError: (file, result) => log.warn(`Check ${file}.`, formatValidationResult(result)),
    onError: (file, error) => log.error(`Failed to take up a change of ${file}:`, error),
  }
}
