import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { skillMentionPattern } from '@lumet/shared/mentions/at-sign-mentions'
import { invalidateSkillsCache, loadAllSkills, loadSkillsFromDir } from '@lumet/shared/skills/skill-folders'
import type { LoadedSkill } from '@lumet/shared/skills/skill-types'
import { listPlacesOf } from './settings/known-homes'
import { asRecord, readMergedSettings, updateSettings } from './settings/settings-file'

const texts = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((text) => typeof text === 'string') : []

/** What is switched off in the workspace for which this engine works. */
function disabledHere(disabledIn: unknown): string[] {
  const workspace = process.env.LUMET_WORKSPACE_PATH
  const lists = asRecord(disabledIn)
  const place = workspace && listPlacesOf(workspace).find((each) => Object.hasOwn(lists, each))
  return place ? texts(lists[place]) : []
}

/** What is switched off everywhere, and what is in the workspace for which this engine works. */
export function disabledSkills(cwd: string): string[] {
  const { disabled, disabledIn } = asRecord(readMergedSettings(cwd).skills)
  return [...texts(disabled), ...disabledHere(disabledIn)]
}

/** One of the folders of skills that come with the app; none when the engine runs without it. */
export function getShippedFolder(name: 'skills' | 'skill-market'): string | undefined {
  const base = process.env.LUMET_RESOURCES_BASE
  return base && join(base, 'resources', name)
}

/** Without a project folder, only the skills of the user and the workspace. */
function loadInstalledSkills(cwd: string, projectRoot?: string): LoadedSkill[] {
  // Whoever installs a skill wants to use it at once.
  invalidateSkillsCache()
  return loadAllSkills(process.env.LUMET_WORKSPACE_PATH || cwd, projectRoot)
}

/** A skill of the user's takes the place of a shipped one. */
export function listSkills(cwd: string): (LoadedSkill & { enabled: boolean })[] {
  const disabled = disabledSkills(cwd)
  const installed = loadInstalledSkills(cwd, cwd)
  const shippedFolder = getShippedFolder('skills')
  const shipped = shippedFolder ? loadSkillsFromDir(shippedFolder, 'provider') : []
  const isHidden = ({ slug }: LoadedSkill) => installed.some((skill) => skill.slug === slug)
  const skills = [...shipped.filter((skill) => !isHidden(skill)), ...installed]
  return skills.map((skill) => ({ ...skill, enabled: !disabled.includes(skill.slug) }))
}

export function findMentionedSkills(text: string, skills: LoadedSkill[]): LoadedSkill[] {
  return skills.filter(({ slug }) => skillMentionPattern(slug).test(text))
}

const LEVELS = { global: 'user', workspace: 'project', project: 'project', provider: 'bundled' }

export function describeSkills(cwd: string) {
  const skills = listSkills(cwd)
  return {
    availableSkills: skills.map(({ slug }) => slug),
    availableSkillDetails: skills.map((skill) => ({
      name: skill.slug,
      description: skill.metadata.description,
      body: skill.content,
      filePath: join(skill.path, 'SKILL.md'),
      level: LEVELS[skill.source],
      modelInvocable: skill.enabled,
    })),
  }
}

/** People name folders as they like: what is looked up among the skills that are there may have any name. */
const readName = ({ slug }: Record<string, unknown>) => String(slug)

export function readSlug(skill: Record<string, unknown>): string {
  const { slug } = skill
  if (typeof slug !== 'string' || !/^[\p{L}\p{N}_-][\p{L}\p{N}_.-]*$/u.test(slug))
    throw new Error(`Not a skill name: ${String(slug)}`)
  return slug
}

/**
 * Leaves alone what belongs to a project, unless the project's scope is named, and then also what has the same name and
 * lies unseen beneath it.
 */
export function deleteSkill(cwd: string, skill: Record<string, unknown>) {
  const slug = readName(skill)
  const isInProject = skill.scope === 'workspace' || skill.scope === 'project'
  const find = (skills: LoadedSkill[]) => skills.find((candidate) => candidate.slug === slug)
  const own = find(loadInstalledSkills(cwd, isInProject ? cwd : undefined))
  const listed = find(listSkills(cwd))
  if (!own || own.path !== listed?.path) {
    const other = listed?.source
    const reason =
      other === 'provider'
        ? `The skill ${slug} comes with the app. It can only be switched off.`
        : other
          ? `The skill ${slug} belongs to the project in ${cwd}`
          : `There is no skill ${slug}`
    return { slug, deleted: false, message: reason }
  }
  rmSync(own.path, { recursive: true })
  setDisabled(cwd, slug, false)
  return { slug, deleted: true }
}

export function setSkillEnabled(cwd: string, skill: Record<string, unknown>) {
  const slug = readName(skill)
  const installed = listSkills(cwd).find((candidate) => candidate.slug === slug)
  if (!installed) throw new Error(`There is no skill ${slug}`)
  const enabled = skill.enabled !== false
  setDisabled(cwd, slug, !enabled)
  return { slug, enabled, installedPath: installed.path }
}

export function setDisabled(cwd: string, slug: string, isDisabled: boolean) {
  if (disabledSkills(cwd).includes(slug) === isDisabled) return
  const workspace = process.env.LUMET_WORKSPACE_PATH
  updateSettings('user', cwd, (settings) => {
    const skills = asRecord(settings.skills)
    const disabledIn = asRecord(skills.disabledIn)
    const change = (list: unknown, isMeant: boolean) => [
      ...texts(list).filter((other) => other !== slug),
      ...(isDisabled && isMeant ? [slug] : []),
    ]
    settings.skills = {
      ...skills,
      disabled: change(skills.disabled, !workspace),
      ...(workspace && {
        disabledIn: { ...disabledIn, [workspace]: change(disabledHere(disabledIn), true) },
      }),
    }
  })
}
