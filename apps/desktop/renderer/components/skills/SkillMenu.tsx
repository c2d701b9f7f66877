/*
 * Fills the shared entity menu for one skill with its route, its file and the text for deletion.
 * What the caller passes for deleting and sending goes through unchanged.
 */
import type { LoadedSkill } from '@lumet/shared/skills/skill-types'
import { useAtomValue } from 'jotai'
import { useTranslation } from 'react-i18next'
import { windowWorkspaceAtom } from '@/atoms/window-state'
import { EntityMenu } from '@/components/entity-list/EntityMenu'
import { routes } from '@/navigation/routes'
import { getSkillFile } from './skill-places'

export interface SkillMenuProps {
  skill: LoadedSkill
  onDelete?: () => void
  onSend?: () => void
}

export function SkillMenu({ skill, ...actions }: SkillMenuProps) {
  const { t } = useTranslation()
  // With a remote server the skill's path does not belong to this computer, so the menu gets none.
  // Until the workspace is known, it counts as local.
  const isRemote = Boolean(useAtomValue(windowWorkspaceAtom)?.remoteServer)
  return (
    <EntityMenu
      route={routes.view.skills(skill.slug)}
      path={skill.path && !isRemote ? getSkillFile(skill) : undefined}
      deleteLabel={t('sidebarMenu.deleteSkill')}
      {...actions}
    />
  )
}
