import { SKILLS } from '@lumet/shared/protocol/contracts/skills'
import type { RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import {
  mergeLoadedSkills,
  providerSkillsFromAvailableCommands,
  type AdvertisedSkills,
} from '@lumet/shared/skills/provider-skills'
import { invalidateSkillsCache, loadSkillFromDir } from '@lumet/shared/skills/skill-folders'
import type { LoadedSkill } from '@lumet/shared/skills/skill-types'
import { basename, dirname } from 'node:path'
import type { HandlerDeps } from '../handler-deps'

export function toSkills({ availableCommands = [], ...offer }: Partial<AdvertisedSkills>): LoadedSkill[] {
  return providerSkillsFromAvailableCommands({ availableCommands, ...offer }).map(withNameAndIcon)
}

/** The engine tells of skills by their folders' names. People know them by what stands in their files. */
function withNameAndIcon(skill: LoadedSkill): LoadedSkill {
  const { path, source, metadata } = skill
  const inFolder = path ? loadSkillFromDir(dirname(path), basename(path), source) : null
  if (!inFolder) return skill
  const { name, icon } = inFolder.metadata
  const { iconPath } = inFolder
  return { ...skill, metadata: { ...metadata, name, ...(icon && { icon }) }, ...(iconPath && { iconPath }) }
}

/** Windows load their lists anew, since the engine's depends on the session. */
export function pushSkills(server: RpcServer, workspaceId: string, skills: LoadedSkill[]): void {
  // The engine has changed the user's folders, too.
  invalidateSkillsCache()
  server.push(SKILLS.onSkillsChanged, { to: 'workspace', workspaceId }, workspaceId, skills)
}

/** Asks the engine for its skills and tells the workspace's windows of them, and of others that it doesn't know yet. */
export async function broadcastAvailableSkills(
  server: RpcServer,
  { sessionManager, platform }: Pick<HandlerDeps, 'sessionManager' | 'platform'>,
  workspaceId: string,
  { workingDirectory, sessionId = '' }: { workingDirectory?: string; sessionId?: string } = {},
  additional: LoadedSkill[] = [],
): Promise<void> {
  const offer = await sessionManager.refreshAvailableCommands(sessionId, { workspaceId, workingDirectory })
  if (!offer.success) {
    platform.logger.warn(
      `Orvan ACP skill refresh failed for ${workspaceId}: ${offer.error ?? 'unknown error'}`,
    )
  }
  const skills = mergeLoadedSkills(offer.success ? toSkills(offer) : [], additional)
  if (offer.success || skills.length > 0) pushSkills(server, workspaceId, skills)
}
