import { decodeText } from '@lumet/core/decode-text'
import { existsSync, readdirSync, rmSync, statSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { getWorkspaceSkillsPath, listSubdirNames } from '../config/workspaces/workspace-paths'
import { downloadIcon, findIconFile } from '../icons/icon-files'
import { needsIconDownload } from '../icons/icon-values'
import { getOrvanConfigDir } from '../utils/orvan-config-dir'
import { readRegularFileSync } from '../utils/regular-files'
import { tellLeftOut } from '../utils/storage-problems'
import { parseSkillFile } from './skill-file'
import type { LoadedSkill, SkillSource } from './skill-types'

const SKILLS_CACHE_TTL = 5 * 60_000

const cachedLists = new Map<string, { skills: LoadedSkill[]; loadedAt: number }>()

/** In front of the name of a skill that is not the workspace's own. */
export const AGENTS_PLUGIN_NAME = '.agents'

export const PROJECT_ORVAN_SKILLS_DIR = join('.orvan', 'skills')
export const PROJECT_DADUD_SKILLS_DIR = join('.agents', 'skills')

const getUserSkillsDir = () => join(getOrvanConfigDir(), 'skills')

// Of each two places, the first one wins.
export function getGlobalSkillsDirs(): string[] {
  return [getUserSkillsDir(), join(homedir(), PROJECT_DADUD_SKILLS_DIR)]
}

function getProjectSkillsDirs(projectRoot: string): string[] {
  return [PROJECT_ORVAN_SKILLS_DIR, PROJECT_DADUD_SKILLS_DIR].map((folder) => join(projectRoot, folder))
}

/** Where a skill is looked for; the first place that has it wins. */
export function listSkillsDirs(
  workspaceRoot: string,
  projectRoot?: string,
): { dir: string; source: SkillSource }[] {
  const places: [SkillSource, string[]][] = [
    ['project', projectRoot ? getProjectSkillsDirs(projectRoot) : []],
    ['workspace', [getWorkspaceSkillsPath(workspaceRoot)]],
    ['global', getGlobalSkillsDirs()],
  ]
  return places.flatMap(([source, dirs]) => dirs.map((dir) => ({ dir, source })))
}

/** A slug is one folder name; anything else would reach outside the skills folder. */
export function isFolderName(slug: string): boolean {
  return slug !== '' && slug !== '.' && slug !== '..' && !/[/\\]/.test(slug)
}

/** Null for a folder that holds no skill. */
export function loadSkillFromDir(skillsDir: string, slug: string, source: SkillSource): LoadedSkill | null {
  if (!isFolderName(slug)) return null
  const path = join(skillsDir, slug)
  try {
    if (!statSync(path).isDirectory()) return null
    const file = join(path, 'SKILL.md')
    const parsed = parseSkillFile(decodeText(readRegularFileSync(file)))
    if (!parsed) {
      // Other programs keep theirs in the other places, in whatever form.
      if (source === 'workspace' || skillsDir === getUserSkillsDir()) tellLeftOut(file)
      return null
    }
    const iconPath = getSkillIconPath(path)
    return {
      slug,
      metadata: parsed.metadata,
      content: parsed.body,
      ...(iconPath && { iconPath }),
      path,
      source,
    }
  } catch {
    return null
  }
}

export function loadSkillsFromDir(skillsDir: string, source: SkillSource): LoadedSkill[] {
  try {
    if (!existsSync(skillsDir)) return []
    return readdirSync(skillsDir, { withFileTypes: true })
      .filter((entry) => entry.isDirectory())
      .flatMap((entry) => loadSkillFromDir(skillsDir, entry.name, source) ?? [])
  } catch {
    return []
  }
}

/** The skills of one layer, where the earlier folder wins. */
export function loadSkillsFromDirs(skillsDirs: string[], source: SkillSource): LoadedSkill[] {
  const skills = new Map<string, LoadedSkill>()
  for (const skill of skillsDirs.flatMap((dir) => loadSkillsFromDir(dir, source))) {
    if (!skills.has(skill.slug)) skills.set(skill.slug, skill)
  }
  return [...skills.values()]
}

export function loadWorkspaceSkills(workspaceRoot: string): LoadedSkill[] {
  return loadSkillsFromDir(getWorkspaceSkillsPath(workspaceRoot), 'workspace')
}

/** By reading them. The engine leaves them out of its lists, and only this process reaches the user. */
export function tellOfUnreadableSkills(workspaceRoot: string): void {
  loadWorkspaceSkills(workspaceRoot)
  loadSkillsFromDir(getUserSkillsDir(), 'global')
}

export function loadSkill(workspaceRoot: string, slug: string): LoadedSkill | null {
  return loadSkillFromDir(getWorkspaceSkillsPath(workspaceRoot), slug, 'workspace')
}

/** From the first place that has it, read anew. */
export function loadSkillBySlug(
  workspaceRoot: string,
  slug: string,
  projectRoot?: string,
): LoadedSkill | null {
  for (const { dir, source } of listSkillsDirs(workspaceRoot, projectRoot)) {
    const skill = loadSkillFromDir(dir, slug, source)
    if (skill) return skill
  }
  return null
}

/** In the workspace's own folder, whether or not its file can be read. */
export function skillExists(workspaceRoot: string, slug: string): boolean {
  return isFolderName(slug) && existsSync(join(getWorkspaceSkillsPath(workspaceRoot), slug, 'SKILL.md'))
}

export function listSkillSlugs(workspaceRoot: string): string[] {
  return listSubdirNames(getWorkspaceSkillsPath(workspaceRoot)).filter((slug) =>
    skillExists(workspaceRoot, slug),
  )
}

export function getSkillIconPath(skillPath: string): string | undefined {
  return findIconFile(skillPath)
}

/** False when there is none. Fails when it could not be deleted. */
export function deleteSkill(workspaceRoot: string, slug: string): boolean {
  const path = join(getWorkspaceSkillsPath(workspaceRoot), slug)
  if (!isFolderName(slug) || !existsSync(path)) return false
  rmSync(path, { recursive: true })
  invalidateSkillsCache()
  return true
}

/**
 * The user's skills, then the workspace's, then the project's; a later one takes the place of an earlier one with the
 * same slug. The list is shared by all callers and must not be changed.
 */
export function loadAllSkills(workspaceRoot: string, projectRoot?: string): LoadedSkill[] {
  const key = `${workspaceRoot}::${projectRoot ?? ''}`
  const cached = cachedLists.get(key)
  if (cached && Date.now() - cached.loadedAt < SKILLS_CACHE_TTL) return cached.skills
  const skills = new Map<string, LoadedSkill>()
  for (const skill of [
    ...loadSkillsFromDirs(getGlobalSkillsDirs(), 'global'),
    ...loadWorkspaceSkills(workspaceRoot),
    ...(projectRoot ? loadSkillsFromDirs(getProjectSkillsDirs(projectRoot), 'project') : []),
  ]) {
    skills.set(skill.slug, skill)
  }
  const list = [...skills.values()]
  cachedLists.set(key, { skills: list, loadedAt: Date.now() })
  return list
}

export function invalidateSkillsCache(): void {
  cachedLists.clear()
}

export function skillNeedsIconDownload(skill: LoadedSkill): boolean {
  return needsIconDownload(skill.metadata.icon, skill.iconPath)
}

export function downloadSkillIcon(skillPath: string, iconUrl: string): Promise<string | null> {
  return downloadIcon(skillPath, iconUrl, 'Skills')
}
