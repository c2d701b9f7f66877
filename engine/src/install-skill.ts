import { execFile } from 'node:child_process'
import {
  cpSync,
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { promisify } from 'node:util'
import { parseSkillFile } from '@lumet/shared/skills/skill-file'
import { SKILL_MARKET_PROTOCOL } from '@lumet/shared/skills/skill-market'
import { getOrvanConfigDir } from '@lumet/shared/utils/orvan-config-dir'
import { removeOldTemporaries } from '@lumet/shared/utils/old-temporaries'
import { isPathInsideOrEqual } from '@lumet/shared/utils/paths'
import { describeFetchError, fetchUrl } from './http-fetch'
import { getShippedFolder, readSlug, setDisabled } from './skills'

const INSTALL_TIMEOUT_MS = 110_000
/** Of what lies in the temporary folder meanwhile. */
const FOLDER_PREFIX = 'orvan-skill-'

function getInstallFolder(cwd: string, scope: unknown): string {
  return scope === 'workspace' || scope === 'project'
    ? join(cwd, '.orvan', 'skills')
    : join(getOrvanConfigDir(), 'skills')
}

async function fetchSkillFile(url: string, folder: string) {
  const response = await fetchUrl(url, { signal: AbortSignal.timeout(INSTALL_TIMEOUT_MS) })
  if (!response.ok) throw new Error(`the server answered ${response.status}`)
  writeFileSync(join(folder, 'SKILL.md'), await response.text())
}

/** Copies the skill's folder out of a repository; an address such as `.../tree/main/skills/x` names the folder. */
async function cloneSkill(url: string, slug: string, folder: string) {
  const [, repository = url, branch, path] = /^(.*?)\/tree\/([^/]+)\/?(.*)$/.exec(url) ?? []
  const clone = mkdtempSync(join(tmpdir(), FOLDER_PREFIX))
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

/** The market's skills come with the app. */
function copyMarketSkill(name: string, folder: string) {
  const market = getShippedFolder('skill-market')
  const source = market && join(market, readSlug({ slug: name }))
  if (!source || !existsSync(source)) throw new Error(`the skill market has no ${name}`)
  cpSync(source, folder, { recursive: true })
}

async function fetchSkill(address: string, slug: string, folder: string) {
  if (address.startsWith(SKILL_MARKET_PROTOCOL))
    return copyMarketSkill(address.slice(SKILL_MARKET_PROTOCOL.length), folder)
  const isFile = new URL(address).pathname.endsWith('.md')
  await (isFile ? fetchSkillFile(address, folder) : cloneSkill(address, slug, folder))
}

/** A skill that somebody has only begun to write is listed nowhere, and nobody knows that it would be replaced. */
function isOtherFolder(path: string): boolean {
  if (!existsSync(path) || readdirSync(path).length === 0) return false
  const file = join(path, 'SKILL.md')
  return !existsSync(file) || !parseSkillFile(readFileSync(file, 'utf8'))
}

/** A kill leaves no half of a skill, which would look like the user's own folder and stand in the way for ever. */
function putInPlace(fresh: string, target: string, slug: string) {
  // On the same drive. Without a SKILL.md of its own, it is listed nowhere.
  const beside = join(dirname(target), `.new-${slug}`)
  const whole = join(beside, slug)
  try {
    rmSync(beside, { recursive: true, force: true })
    mkdirSync(whole, { recursive: true })
    cpSync(fresh, whole, { recursive: true })
    rmSync(target, { recursive: true, force: true })
    renameSync(whole, target)
  } finally {
    rmSync(beside, { recursive: true, force: true })
  }
}

export async function installSkill(cwd: string, skill: Record<string, unknown>) {
  const slug = readSlug(skill)
  const address = typeof skill.sourceUrl === 'string' ? skill.sourceUrl : ''
  if (!/^https?:\/\//.test(address) && !address.startsWith(SKILL_MARKET_PROTOCOL))
    throw new Error(`The skill ${slug} has no web address to install from`)
  const target = join(getInstallFolder(cwd, skill.scope), slug)
  await removeOldTemporaries(FOLDER_PREFIX)
  const fresh = mkdtempSync(join(tmpdir(), FOLDER_PREFIX))
  try {
    await fetchSkill(address, slug, fresh)
    if (!parseSkillFile(readFileSync(join(fresh, 'SKILL.md'), 'utf8')))
      throw new Error('its SKILL.md has no name or no description')
    if (isOtherFolder(target)) throw new Error(`${target} holds something else, which is yours to move`)
    putInPlace(fresh, target, slug)
  } catch (error) {
    throw new Error(`The skill ${slug} could not be installed: ${describeFetchError(error)}`)
  } finally {
    rmSync(fresh, { recursive: true, force: true })
  }
  setDisabled(cwd, slug, false)
  return { slug, installed: true, installedPath: target }
}
