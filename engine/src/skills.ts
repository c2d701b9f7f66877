import { execFile } from 'node:child_process'
import {
  cpSync,
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { parseSkillFile } from '@lumet/shared/skills/skill-file'
import { invalidateSkillsCache, loadAllSkills } from '@lumet/shared/skills/skill-folders'
import type { LoadedSkill } from '@lumet/shared/skills/skill-types'
import { getEngineHome } from '@lumet/shared/utils/engine-home'
import { isPathInsideOrEqual } from '@lumet/shared/utils/paths'
import { describeFetchError, fetchUrl } from './http-fetch'
import { asRecord, readMergedSettings, updateSettings } from './settings/settings-file'

const INSTALL_TIMEOUT_MS = 110_000

function disabledSkills(cwd: string): string[] {
  const { disabled } = asRecord(readMergedSettings(cwd).skills)
  return Array.isArray(disabled) ? disabled.filter((slug) => typeof slug === 'string') : []
}

export function listSkills(cwd: string): (LoadedSkill & { enabled: boolean })[] {
  // Whoever installs a skill wants to use it at once.
  invalidateSkillsCache()
  const disabled = disabledSkills(cwd)
  const skills = loadAllSkills(process.env.LUMET_WORKSPACE_PATH || cwd, cwd)
  return skills.map((skill) => ({ ...skill, enabled: !disabled.includes(skill.slug) }))
}

/** A mention is an at sign and the skill's name, as a word of its own. */
export function findMentionedSkills(text: string, skills: LoadedSkill[]): LoadedSkill[] {
  const names = new Set([...text.matchAll(/(?<![\w@])@([\p{L}\p{N}_.-]+)/gu)].map((match) => match[1]))
  return skills.filter(({ slug }) => names.has(slug) || names.has(`${slug}.`))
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

function readSlug(skill: Record<string, unknown>): string {
  const { slug } = skill
  if (typeof slug !== 'string' || !/^[\p{L}\p{N}_-][\p{L}\p{N}_.-]*$/u.test(slug))
    throw new Error(`Not a skill name: ${String(slug)}`)
  return slug
}

function getInstallFolder(cwd: string, scope: unknown): string {
  return scope === 'workspace' || scope === 'project'
    ? join(cwd, '.orvan', 'skills')
    : join(getEngineHome(), 'skills')
}

async function fetchSkillFile(url: string, folder: string) {
  const response = await fetchUrl(url, { signal: AbortSignal.timeout(INSTALL_TIMEOUT_MS) })
  if (!response.ok) throw new Error(`the server answered ${response.status}`)
  writeFileSync(join(folder, 'SKILL.md'), await response.text())
}

/** Copies the skill's folder out of a repository; an address such as `.../tree/main/skills/x` names the folder. */
async function cloneSkill(url: string, slug: string, folder: string) {
  const [, repository = url, branch, path] = /^(.*?)\/tree\/([^/]+)\/?(.*)$/.exec(url) ?? []
  const clone = mkdtempSync(join(tmpdir(), 'skill-clone-'))
  try {
    const options = ['--depth=1', '--quiet', ...(branch ? [`--branch=${branch}`] : [])]
    await promisify(execFile)('git', ['clone', ...options, '--', repository, clone], {
      timeout: INSTALL_TIMEOUT_MS,
      env: { ...process.env, GIT_TERMINAL_PROMPT: '0' },
    })
    const places = path ? [path] : ['', join('skills', slug), slug]
    const source = places
      .map((place) => join(clone, place))
      .find((place) => isPathInsideOrEqual(clone, place) && existsSync(join(place, 'SKILL.md')))
    if (!source) throw new Error('no SKILL.md found there')
    cpSync(source, folder, {
      recursive: true,
      // Links could lead to files of this machine.
      filter: (file) => !lstatSync(file).isSymbolicLink() && !file.startsWith(join(clone, '.git')),
    })
  } finally {
    rmSync(clone, { recursive: true, force: true })
  }
}

export async function installSkill(cwd: string, skill: Record<string, unknown>) {
  const slug = readSlug(skill)
  const url = typeof skill.sourceUrl === 'string' ? skill.sourceUrl : ''
  if (!/^https?:\/\//.test(url)) throw new Error(`The skill ${slug} has no web address to install from`)
  const target = join(getInstallFolder(cwd, skill.scope), slug)
  const fresh = mkdtempSync(join(tmpdir(), 'skill-'))
  try {
    const isFile = new URL(url).pathname.endsWith('.md')
    await (isFile ? fetchSkillFile(url, fresh) : cloneSkill(url, slug, fresh))
    if (!parseSkillFile(readFileSync(join(fresh, 'SKILL.md'), 'utf8')))
      throw new Error('its SKILL.md has no name or no description')
    rmSync(target, { recursive: true, force: true })
    mkdirSync(target, { recursive: true })
    cpSync(fresh, target, { recursive: true })
  } catch (error) {
    throw new Error(`The skill ${slug} could not be installed: ${describeFetchError(error)}`)
  } finally {
    rmSync(fresh, { recursive: true, force: true })
  }
  setDisabled(cwd, slug, false)
  return { slug, installed: true, installedPath: target }
}

export function deleteSkill(cwd: string, skill: Record<string, unknown>) {
  const slug = readSlug(skill)
  const installed = listSkills(cwd).find((candidate) => candidate.slug === slug)
  if (!installed) return { slug, deleted: false, message: `There is no skill ${slug}` }
  rmSync(installed.path, { recursive: true })
  setDisabled(cwd, slug, false)
  return { slug, deleted: true }
}

export function setSkillEnabled(cwd: string, skill: Record<string, unknown>) {
  const slug = readSlug(skill)
  const installed = listSkills(cwd).find((candidate) => candidate.slug === slug)
  if (!installed) throw new Error(`There is no skill ${slug}`)
  const enabled = skill.enabled !== false
  setDisabled(cwd, slug, !enabled)
  return { slug, enabled, installedPath: installed.path }
}

function setDisabled(cwd: string, slug: string, isDisabled: boolean) {
  if (disabledSkills(cwd).includes(slug) === isDisabled) return
  updateSettings('user', cwd, (settings) => {
    const skills = asRecord(settings.skills)
    const others = (Array.isArray(skills.disabled) ? (skills.disabled as unknown[]) : []).filter(
      (other) => other !== slug,
    )
    settings.skills = { ...skills, disabled: isDisabled ? [...others, slug] : others }
  })
}
