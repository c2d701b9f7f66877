import type { LoadedSkill } from '@lumet/shared/skills/skill-types'

export type SkillPlace = 'project' | 'global' | 'builtin' | 'workspace' | 'other'

const withSlashes = (path: string) => path.replaceAll('\\', '/')

/** Where a skill comes from, in the order of the list. The engine also reports those of the workspace's own folder. */
export function getSkillPlace(skill: LoadedSkill, workspaceRoot: string | undefined): SkillPlace {
  const { source, providerLevel, path } = skill
  if (source !== 'provider') return source
  if (workspaceRoot && withSlashes(path).startsWith(`${withSlashes(workspaceRoot)}/skills/`))
    return 'workspace'
  if (providerLevel === 'user') return 'global'
  if (providerLevel === 'bundled') return 'builtin'
  return providerLevel === 'project' ? 'project' : 'other'
}

export const getSkillFile = ({ path }: LoadedSkill): string => `${path.replace(/[/\\]+$/, '')}/SKILL.md`

const USER_FOLDERS = ['/.orvan/skills/', '/.agents/skills/']

/** The skill's file; one of the user's own folder without the way to it. */
export function getSkillLocation(skill: LoadedSkill): string {
  const file = getSkillFile(skill)
  const isGlobal = skill.source === 'global' || skill.providerLevel === 'user'
  const marker = isGlobal && USER_FOLDERS.find((folder) => file.includes(folder))
  return marker ? `~${file.slice(file.indexOf(marker))}` : file
}
