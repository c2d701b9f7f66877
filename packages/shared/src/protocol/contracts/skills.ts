import type { LoadedSkill } from '../../skills/skill-types'
import { call, localCall, push } from '../contract'

export const SKILLS = {
  getSkills:
    call<(workspaceId: string, folder?: string, engineSessionId?: string) => Promise<LoadedSkill[]>>(
      'skills:get',
    ),
  getSkillFiles: call('skills:getFiles'),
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
  listSkillMarketplace: call('skills:marketplaceList'),
  installSkillFromMarketplace: call('skills:marketplaceInstall'),
  openSkillEditor: localCall('skills:openEditor'),
  showSkillInFinder: localCall('skills:openFinder'),
  onSkillsChanged: push<[workspaceId: string, skills: LoadedSkill[]]>('skills:changed'),
}
