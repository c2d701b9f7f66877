/*
 * Shows a skill's icon without a frame, asking for it by skill and window workspace, with a
 * lightning bolt until there is one.
 */
import type { LoadedSkill } from '@lumet/shared/skills/skill-types'
import { useAtomValue } from 'jotai'
import { Zap } from 'lucide-react'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { useEntityIcon } from '@/hooks/use-entity-icon'
import { skillIconRequest } from '@/lib/icons/entity-icons'
import { EntityIcon, type EntityIconProps } from './EntityIcon'

export interface SkillAvatarProps extends Pick<EntityIconProps, 'size' | 'fluid' | 'className'> {
  skill: LoadedSkill
}

export function SkillAvatar({ skill, ...look }: SkillAvatarProps) {
  const workspaceId = useAtomValue(windowWorkspaceIdAtom) ?? ''
  const icon = useEntityIcon(skillIconRequest(skill, workspaceId))
  // The caller's look comes last; its type lets it set the size, the filling and the class, but
  // not the icon or its name.
  return <EntityIcon chromeless icon={icon} fallbackIcon={Zap} alt={skill.metadata.name} {...look} />
}
