/*
 * Types the requests that list, inspect, switch, delete and install a workspace's skills. Most
 * take an optional folder and session, which should be the same ones the list was fetched with, or
 * the call may concern another set of skills. Switching a skill ends in a required scope, so
 * folder and session must be passed there even when undefined. The change push brings the whole
 * list along, and no new request is needed.
 */
import type { SkillMarketplaceItem } from '../../skills/skill-market'
import type { LoadedSkill } from '../../skills/skill-types'
import { call, localCall, push } from '../contract'

/**
 * A tree of names, not paths: a reader builds a path by joining the names on the way down. A
 * folder with one file is `{ name: 'docs', type: 'directory', children: [{ name: 'a.md', type:
 * 'file', size: 12 }] }`.
 */
export interface SkillFile {
  name: string
  /**
   * Tells which optional field to expect, but the type doesn't enforce it, so `children` needs a
   * check even on a directory.
   */
  type: 'file' | 'directory'
  /** Of files only. */
  size?: number
  /** Of folders only. */
  children?: SkillFile[]
}

export interface SkillMarketplaceInstallResult {
  id: string
  slug: string
  /**
   * May be missing after an install that worked, so go by `slug` to find the skill again.
   */
  installedPath?: string
  source: 'orvan-acp'
}

/** Skills of the engine depend on the folder and on the session, where one is open. */
export const SKILLS = {
  getSkills:
    call<(workspaceId: string, folder?: string, sessionId?: string) => Promise<LoadedSkill[]>>('skills:get'),
  getSkillFiles: call<(workspaceId: string, slug: string) => Promise<SkillFile[]>>('skills:getFiles'),
  deleteSkill:
    call<(workspaceId: string, slug: string, folder?: string, sessionId?: string) => Promise<void>>(
      'skills:delete',
    ),
  setSkillEnabled:
    call<
      (
        workspaceId: string,
        slug: string,
        enabled: boolean,
        folder: string | undefined,
        sessionId: string | undefined,
        scope: 'project' | 'global',
      ) => Promise<void>
    >('skills:setEnabled'),
  listSkillMarketplace:
    call<(workspaceId: string, folder?: string, sessionId?: string) => Promise<SkillMarketplaceItem[]>>(
      'skills:marketplaceList',
    ),
  installSkillFromMarketplace:
    call<
      (
        workspaceId: string,
        itemId: string,
        folder?: string,
        sessionId?: string,
      ) => Promise<SkillMarketplaceInstallResult>
    >('skills:marketplaceInstall'),
  openSkillEditor: localCall<(workspaceId: string, slug: string) => Promise<void>>('skills:openEditor'),
  showSkillInFinder: localCall<(workspaceId: string, slug: string) => Promise<void>>('skills:openFinder'),
  onSkillsChanged: push<[workspaceId: string, skills: LoadedSkill[]]>('skills:changed'),
}
