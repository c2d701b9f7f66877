/*
 * Answers the calls with which a window lists, switches, installs, deletes and opens the skills of
 * a workspace. Listing, deletion and enablement first ask shouldLoadSkillsFromOrvanAcp: on a yes
 * the request goes through the session manager to the agent engine, otherwise it concerns the
 * skill folders under the workspace root. An answer of the engine to a change also carries its new
 * offer of skills, which tellOfChange pushes on. Calls that read tolerate an unknown workspace,
 * whereas calls that change something throw.
 */
import { errorText } from '@lumet/core/error-text'
import { ORVAN_CODE_CONNECTION_SLUG } from '@lumet/shared/config/connections/connection-choice'
import { getDefaultLlmConnection, getLlmConnection } from '@lumet/shared/config/connections/llm-connections'
import { loadWorkspaceConfig } from '@lumet/shared/config/workspaces/workspace-folder'
import { getWorkspaceSkillsPath } from '@lumet/shared/config/workspaces/workspace-paths'
import {
  getWorkspaceByNameOrId,
  getWorkspaceOrThrow,
} from '@lumet/shared/config/workspaces/workspace-registry'
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { SKILLS } from '@lumet/shared/protocol/contracts/skills'
import type { RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import type { AdvertisedSkills } from '@lumet/shared/skills/provider-skills'
import {
  deleteSkill,
  isFolderName,
  loadAllSkills,
  tellOfUnreadableSkills,
} from '@lumet/shared/skills/skill-folders'
import {
  getSkillMarketplaceDefinition,
  SKILL_MARKETPLACE_DEFINITIONS,
} from '@lumet/shared/skills/skill-market'
import type { LoadedSkill } from '@lumet/shared/skills/skill-types'
import { untilAnswering } from '@lumet/shared/utils/answering-paths'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { HandlerDeps } from '../handler-deps'
import { registerHandlers } from '../register-handlers'
import { requireOwnWindow } from '../require-own-window'
import { pushSkills, toSkills } from './available-skills'
import { scanSkillDirectory } from './skill-folder'

/** The skills of a workspace: those of the agent engine, or of its folders where another connection answers. */
export function registerSkillsHandlers(server: RpcServer, deps: HandlerDeps): void {
  const { sessionManager, platform } = deps
  const { logger } = platform

  const listSkills = async (
    workspace: Workspace,
    folder?: string,
    sessionId?: string,
  ): Promise<LoadedSkill[]> => {
    // existsSync blocks the whole process while it runs, so the awaited wait for the path has to
    // come before it.
    if (folder) await untilAnswering(folder)
    // A folder that doesn't exist is dropped rather than refused, so the listing goes on with the
    // workspace alone.
    const workingDirectory = folder && existsSync(folder) ? folder : undefined
    if (!shouldLoadSkillsFromOrvanAcp(workspace, sessionId))
      return loadAllSkills(workspace.rootPath, workingDirectory)
    // This branch doesn't pass through loadAllSkills, so unreadable skill folders are reported by
    // a call of their own.
    tellOfUnreadableSkills(workspace.rootPath)
    const offer = await sessionManager.refreshAvailableCommands(sessionId ?? '', {
      workspaceId: workspace.id,
      workingDirectory,
    })
    if (offer.success) return toSkills(offer)
    const reason = offer.error ?? 'unknown error'
    // A failed discovery doesn't reject the call: the page gets an empty list, and the reason
    // stands in the log.
    logger.warn(`SKILLS_GET: Orvan ACP skill discovery failed for ${workspace.id}: ${reason}`)
    return []
  }

  // The results of deletion, enablement and installation serve as the offer here, so clients get
  // the new list without asking the engine again.
  const tellOfChange = ({ id }: Workspace, offer: Partial<AdvertisedSkills>): void =>
    pushSkills(server, id, toSkills(offer))

  // Refuses remote workspaces because their folders can't be opened on this machine. The action
  // opens the message, as in "Show in Finder is not available for remote workspaces".
  const openLocal = (workspaceId: string, slug: string, action: string): string => {
    const { remoteServer, rootPath } = getWorkspaceOrThrow(workspaceId)
    if (remoteServer) throw new Error(`${action} is not available for remote workspaces`)
    return getSkillFolder(rootPath, slug)
  }

  registerHandlers(server, SKILLS, {
    getSkills: async (_ctx, workspaceId, folder, sessionId) => {
      const workspace = getWorkspaceByNameOrId(workspaceId)
      if (workspace) return listSkills(workspace, folder, sessionId)
      logger.error(`SKILLS_GET: Workspace not found: ${workspaceId}`)
      return []
    },
    getSkillFiles: (_ctx, workspaceId, slug) => {
      const workspace = getWorkspaceByNameOrId(workspaceId)
      // getSkillFolder would throw on a bad name, and it is called outside the try block. Testing
      // the name here first turns that into an empty list.
      if (!workspace || !isFolderName(slug)) return []
      const folder = getSkillFolder(workspace.rootPath, slug)
      // The folder can vanish or be unreadable between the check and the scan, so both stand
      // inside the try block and a failure yields an empty list.
      try {
        return existsSync(folder) ? scanSkillDirectory(folder) : []
      } catch (error) {
        logger.error(`SKILLS_GET_FILES: Error scanning ${folder}:`, errorText(error))
        return []
      }
    },
    deleteSkill: async (_ctx, workspaceId, slug, workingDirectory, sessionId) => {
      const workspace = getWorkspaceOrThrow(workspaceId)
      // For folder skills nothing is pushed from here. The session manager is told of the changed
      // path instead, and the early return keeps the engine out of it.
      if (!shouldLoadSkillsFromOrvanAcp(workspace, sessionId)) {
        deleteSkill(workspace.rootPath, slug)
        // Its folder can be seen to go, but that takes a moment.
        sessionManager.notifyConfigFileChange(workspace.rootPath, `skills/${slug}`)
        return
      }
      const options = { workspaceId: workspace.id, workingDirectory }
      // Deletion is fixed to the global scope, unlike setSkillEnabled, which passes on the scope
      // that the caller gave.
      const request = { slug, scope: 'global' }
      const result = await sessionManager.deleteOrvanSkill(sessionId ?? '', request, options)
      // Success alone isn't enough: { success: true, skill: { deleted: false, message: 'in use' }
      // } throws "in use". The strict comparison lets an answer without a skill, or without the
      // deleted field, pass as done.
      if (!result.success || result.skill?.deleted === false) {
        throw new Error(result.error ?? result.skill?.message ?? 'Orvan ACP skill deletion failed')
      }
      tellOfChange(workspace, result)
    },
    setSkillEnabled: async (_ctx, workspaceId, slug, enabled, workingDirectory, sessionId, scope) => {
      const workspace = getWorkspaceOrThrow(workspaceId)
      // Folder skills have no switch here, so the call fails loudly instead of seeming to work.
      if (!shouldLoadSkillsFromOrvanAcp(workspace, sessionId)) {
        throw new Error('Skill enablement is only supported for Orvan skills')
      }
      const options = { workspaceId: workspace.id, workingDirectory }
      const request = { slug, enabled, scope }
      const result = await sessionManager.setOrvanSkillEnabled(sessionId ?? '', request, options)
      if (!result.success) throw new Error(result.error ?? 'Orvan ACP skill update failed')
      tellOfChange(workspace, result)
    },
    listSkillMarketplace: async (_ctx, workspaceId, folder, sessionId) => {
      const workspace = getWorkspaceByNameOrId(workspaceId)
      const skills = workspace ? await listSkills(workspace, folder, sessionId) : []
      // Items are matched by slug and not by marketplace id, so a skill that the user wrote under
      // the same slug also shows as installed.
      const installed = new Set(skills.map(({ slug }) => slug))
      return SKILL_MARKETPLACE_DEFINITIONS.map((item) => ({ ...item, installed: installed.has(item.slug) }))
    },
    installSkillFromMarketplace: async (_ctx, workspaceId, itemId, workingDirectory, sessionId) => {
      // The caller names just an item id. Name, description and source address come from the
      // definition, so the caller has no say in where the skill is fetched from.
      const item = getSkillMarketplaceDefinition(itemId)
      if (!item) throw new Error(`Unknown marketplace skill: ${itemId}`)
      const workspace = getWorkspaceOrThrow(workspaceId)
      const { id, slug, name, description, sourceUrl } = item
      // The window may not know yet of one that the user wrote, which would be lost.
      const present = await listSkills(workspace, workingDirectory, sessionId)
      if (present.some((skill) => skill.slug === slug)) throw new Error(`There is a skill ${slug} already`)
      const result = await sessionManager.installOrvanSkill(
        sessionId ?? '',
        { id, slug, name, description, sourceUrl, scope: 'global' },
        { workspaceId: workspace.id, workingDirectory },
      )
      const { success, skill, error } = result
      // Stricter than deletion: an answer without a skill, or with one not marked as installed,
      // counts as a failure even when success is true.
      if (!success || !skill?.installed) {
        throw new Error(error ?? skill?.message ?? 'Orvan ACP skill installation failed')
      }
      tellOfChange(workspace, result)
      logger.info(`Installed marketplace skill: ${slug}`)
      // The engine may have settled on another slug, so its own goes first. The definition's slug
      // fills in for a missing or an empty one.
      return { id, slug: skill.slug || slug, installedPath: skill.installedPath, source: 'orvan-acp' }
    },
    openSkillEditor: async (ctx, workspaceId, slug) => {
      // The window is checked before the workspace is looked up, so a refused caller learns
      // nothing about paths or names.
      requireOwnWindow(ctx, deps)
      // Where the platform has no openPath, the optional call skips its arguments too, so
      // openLocal doesn't run and the call ends without an error.
      await platform.openPath?.(join(openLocal(workspaceId, slug, 'Open in editor'), 'SKILL.md'))
    },
    showSkillInFinder: async (ctx, workspaceId, slug) => {
      requireOwnWindow(ctx, deps)
      platform.showItemInFolder?.(openLocal(workspaceId, slug, 'Show in Finder'))
    },
  })
}

/** An open session always has the engine; else the workspace's connection decides. */
function shouldLoadSkillsFromOrvanAcp({ rootPath }: Workspace, sessionId?: string): boolean {
  if (sessionId) return true
  // The workspace's own default wins over that of the app. With neither set there is no engine to
  // ask, and the folders are used.
  const slug = loadWorkspaceConfig(rootPath)?.defaults?.defaultLlmConnection ?? getDefaultLlmConnection()
  if (!slug) return false
  return slug === ORVAN_CODE_CONNECTION_SLUG || getLlmConnection(slug)?.providerType === 'orvan'
}

/**
 * The slug becomes part of a path that is read or opened. Since join resolves "..", a name must
 * pass isFolderName before it is joined, or the result could lie outside the skills folder.
 */
function getSkillFolder(workspaceRoot: string, slug: string): string {
  if (!isFolderName(slug)) throw new Error(`Not a skill name: ${slug}`)
  return join(getWorkspaceSkillsPath(workspaceRoot), slug)
}
