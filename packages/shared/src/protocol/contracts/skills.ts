import type { LoadedSkill } from '../../skills/skill-types'
import { call, localCall, push } from '../contract'

export interface SkillFile {
  name: string
  type: 'file' | 'directory'
  /** Of files only. */
  size?: number
  /** Of folders only. */
  children?: SkillFile[]
}

export interface SkillMarketplaceItem {
  id: string
  slug: string
  name: string
  tagline: string
  description: string
  iconKey?: string
  heroImage?: string
  /** Where the engine installs it from. */
  sourceUrl: string
  websiteUrl?: string
  examples: { title: string; prompt: string }[]
  installed: boolean
}

export interface SkillMarketplaceInstallResult {
  id: string
  slug: string
  installedPath?: string
  source: 'orvan-acp'
}

export const SKILLS = {
  getSkills:
    call<(workspaceId: string, folder?: string, engineSessionId?: string) => Promise<LoadedSkill[]>>(
      'skills:get',
    ),
  getSkillFiles: call<(workspaceId: string, slug: string) => Promise<SkillFile[]>>('skills:getFiles'),
  deleteSkill:
    call<(workspaceId: string, slug: string, folder?: string, engineSessionId?: string) => Promise<void>>(
      'skills:delete',
    ),
  setSkillEnabled:
    call<
      (
        workspaceId: string,
        slug: string,
        enabled: boolean,
        folder: string | undefined,
        engineSessionId: string | undefined,
        scope: 'project' | 'global',
      ) => Promise<void>
    >('skills:setEnabled'),
  listSkillMarketplace:
    call<(workspaceId: string, folder?: string, engineSessionId?: string) => Promise<SkillMarketplaceItem[]>>(
      'skills:marketplaceList',
    ),
  installSkillFromMarketplace:
    call<
      (
        workspaceId: string,
        itemId: string,
        folder?: string,
        engineSessionId?: string,
      ) => Promise<SkillMarketplaceInstallResult>
    >('skills:marketplaceInstall'),
  openSkillEditor: localCall<(workspaceId: string, slug: string) => Promise<void>>('skills:openEditor'),
  showSkillInFinder: localCall<(workspaceId: string, slug: string) => Promise<void>>('skills:openFinder'),
  onSkillsChanged: push<[workspaceId: string, skills: LoadedSkill[]]>('skills:changed'),
}
