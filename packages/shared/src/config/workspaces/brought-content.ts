import { errorText } from '@lumet/core/error-text'
import { createLogger } from '@lumet/core/scoped-logger'
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { getGoodCopyPath } from '../../utils/good-copy'
import { isAbsent } from '../../utils/regular-files'
import { getConfigPath, loadStoredConfig, updateStoredConfig } from '../global-config'
import { findPulledChange } from './pulled-commits'
import { countSubdirs, getWorkspaceSessionsPath, getWorkspaceSourcesPath } from './workspace-paths'
import type { Workspace } from './workspace-types'

const log = createLogger('config')

/** What waits in the last one is sent with the user's secrets. */
const CONTENT_FILES = ['permissions.json', 'automations.json', 'automations-retry-queue.jsonl']

/** Whether there is anything in the folder that could act by itself. */
export function bringsContent(rootPath: string): boolean {
  return (
    CONTENT_FILES.some((name) => !isAbsent(join(rootPath, name))) ||
    [getWorkspaceSourcesPath, getWorkspaceSessionsPath].some((getPath) => countSubdirs(getPath(rootPath)) > 0)
  )
}

/**
 * Whether the workspace's folder came from elsewhere with sources, permissions and automations to which the user has not
 * agreed, or git has changed them since: they could run programs, or let an agent do so.
 */
export function isContentHeldBack(rootPath: string): boolean {
  const config = loadStoredConfig()
  // A file that can't be read now doesn't say that the user agreed.
  if (!config && !isAbsent(getConfigPath())) return true
  const workspace = config?.workspaces.find((one) => one.rootPath === rootPath)
  return !!workspace && (workspace.broughtContent !== undefined || isContentPulled(workspace))
}

const findPulledContent = (rootPath: string, seenCommit?: string) =>
  findPulledChange(
    rootPath,
    [
      ...CONTENT_FILES,
      ...[getWorkspaceSourcesPath, getWorkspaceSessionsPath].map((getPath) => getPath(rootPath)),
    ],
    seenCommit,
  )

/** Notes what it finds, so that the user is asked. */
function isContentPulled({ id, rootPath, seenCommit }: Workspace): boolean {
  const pulled = findPulledContent(rootPath, seenCommit)
  if (!pulled || pulled.commit === seenCommit) return false
  try {
    updateStoredConfig(({ workspaces }) => {
      const workspace = workspaces.find((one) => one.id === id)
      if (!workspace) return false
      workspace.seenCommit = pulled.commit
      if (pulled.isChanged) workspace.broughtContent ??= 'unasked'
    })
  } catch (error) {
    log.warn(`The commit of ${rootPath} can't be noted now:`, errorText(error))
  }
  return pulled.isChanged
}

export function decideOnContent(workspaceId: string, isUsed: boolean): void {
  updateStoredConfig(({ workspaces }) => {
    const workspace = workspaces.find(({ id }) => id === workspaceId)
    if (!workspace?.broughtContent) return false
    if (isUsed) {
      // Should the file turn out to be damaged, nothing may come back that the user never saw.
      rmSync(getGoodCopyPath(join(workspace.rootPath, 'automations.json')), { force: true })
      delete workspace.broughtContent
      workspace.seenCommit = findPulledContent(workspace.rootPath)?.commit
    } else workspace.broughtContent = 'refused'
  })
}
