import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import type {
  OrvanPermissionRules,
  OrvanPermissionRuleType,
  OrvanPermissionSettings,
} from '@lumet/shared/dadud/core/engine-settings-types'
import { validateBashCommand } from '@lumet/shared/dadud/policy/bash-validator'
import type { SeenCommand } from '@lumet/shared/dadud/policy/shell-validation'
import { WILDCARD } from '@lumet/shared/dadud/policy/wildcards'
import { isSilent, untilAnswering } from '@lumet/shared/utils/answering-paths'
import { expandPath } from '@lumet/shared/utils/paths'
import { listKnownHomes } from './known-homes'
import { findRule, foldPath, parseRule } from './rule-matching'
import {
  asRecord,
  getSettingsPath,
  isContentTrusted,
  readSettings,
  requireReadableSettings,
  updateSettings,
  type Settings,
  type SettingsScope,
} from './settings-file'
import { listWorkspaceFolders } from './workspace-folder'

const RULE_TYPES = ['allow', 'ask', 'deny'] as const

export function isRuleType(value: unknown): value is OrvanPermissionRuleType {
  return RULE_TYPES.includes(value as OrvanPermissionRuleType)
}

function rulesOf(settings: Settings): OrvanPermissionRules {
  const permissions = asRecord(settings.permissions)
  // Who writes a single rule by hand may leave out the brackets of the list.
  const list = (type: OrvanPermissionRuleType) =>
    [permissions[type]].flat().filter((rule): rule is string => typeof rule === 'string')
  return { allow: list('allow'), ask: list('ask'), deny: list('deny') }
}

/** Of settings that nobody has agreed to, what keeps the agent from something counts all the same. */
function mergeRules(cwd: string): OrvanPermissionRules {
  const own = rulesOf(readSettings('user', cwd))
  const workspace = readSettings('workspace', cwd)
  const brought = rulesOf(workspace)
  return {
    allow: isContentTrusted(cwd, workspace) ? [...own.allow, ...brought.allow] : own.allow,
    ask: [...own.ask, ...brought.ask],
    deny: [...own.deny, ...brought.deny],
  }
}

/** In characters. A rule that stands for more than anybody would write means all that its tool does. */
const MOST_MEANT = 100_000

/** With what is meant by quotes and by braces: whoever forbids `Read({a,"b"})` relies on it. */
function listMeanings(rule: string): string[] {
  const { name, pattern } = parseRule(rule)
  if (pattern === undefined) return [rule]
  const meanings = new Set([pattern.trim()])
  // Only the host counts, with any port.
  const host = /^(?:domain:|https?:\/\/)?([^/]+)/.exec(pattern.trim())?.[1]
  if (host && /^(WebFetch|web_fetch)$/.test(name)) meanings.add(host).add(`${host}:?*`)
  let meant = 0
  // This also goes through what it adds.
  for (const one of meanings) {
    const braces = one.match(/\{[^{}]*\}/g)?.find((text) => /[,，]/.test(text)) ?? ''
    const choices = braces ? braces.slice(1, -1).split(/[,，]/) : []
    meant += one.length + choices.length * (one.length - braces.length)
    if (meant > MOST_MEANT) return [name]
    // Without the last of `{a,b,}/*`, that would be all there is.
    const isStart = one.startsWith(`${braces}/`)
    for (const choice of choices)
      if (choice.trim() || !isStart) meanings.add(one.replace(braces, () => choice.trim()))
    meanings.add(one.replace(/^(["'`“„‘])(.*)["'`”“’]$/s, '$2'))
  }
  // `{a,b,}` is not the whole folder.
  if (pattern) meanings.delete('')
  return [...meanings].map((one) => `${name}(${one})`)
}

/** What else the workspace forbids, each with the folder from which it is meant: it holds in all its chats. */
const readRulesElsewhere = (cwd: string) =>
  listWorkspaceFolders(cwd).map((folder) => ({ folder, ...rulesOf(readSettings('workspace', folder)) }))

function placeRule(rule: string, folder: string): string[] {
  const { name, pattern } = parseRule(rule)
  if (!pattern) return [rule]
  const placed = `${name}(${expandPath(pattern, folder)})`
  // Seen from where the chat works, `./**` would be all that is there.
  return /^\.\.?([\\/]\**)?$/.test(pattern) ? [placed] : [rule, placed]
}

/** What the agent must hold to. Of what is allowed, only what stands there counts. */
function readMeantRules(cwd: string): OrvanPermissionRules {
  const { allow, ask, deny } = mergeRules(cwd)
  const elsewhere = readRulesElsewhere(cwd)
  const list = (type: 'ask' | 'deny') =>
    elsewhere.flatMap(({ folder, [type]: rules }) =>
      rules.flatMap(listMeanings).flatMap((rule) => placeRule(rule, folder)),
    )
  return {
    allow,
    ask: [...ask.flatMap(listMeanings), ...list('ask')],
    deny: [...deny.flatMap(listMeanings), ...list('deny')],
  }
}

/** What a rule names in front of the first wildcard, as if that were a path. */
const findPlace = (rule: string, cwd: string) =>
  expandPath(parseRule(rule).pattern?.split(WILDCARD)[0] ?? '', cwd)

/** To be awaited before rules are held against paths: one may name a network drive that hangs. */
export async function untilRulesAnswer(cwd: string): Promise<void> {
  await Promise.allSettled(listWorkspaceFolders(cwd).map((folder) => untilAnswering(folder)))
  const places = Object.values(readMeantRules(cwd)).flatMap((rules: string[]) =>
    rules.map((rule) => findPlace(rule, cwd)),
  )
  await Promise.allSettled([...new Set(places)].map((place) => untilAnswering(place)))
}

/**
 * What was forbidden in a home folder from which this one was copied, or that is gone, as on the computer before this one,
 * is meant in the present one, too. Who forbade all of it meant somebody else's.
 */
function findInPresentHome(rule: string, knownHomes: readonly string[]): string[] {
  const { name, pattern = '' } = parseRule(rule)
  const path = pattern.replace(/^\/+/, '/').normalize()
  const [gone = ''] = /^(?:\/home|\/Users|[a-z]:[\\/]Users)[\\/][^\\/*]+/i.exec(path) ?? []
  const former = gone && (isSilent(gone) || !existsSync(gone)) ? [gone] : []
  return [...new Set([...knownHomes, ...former])]
    .filter((home) => home !== homedir() && foldPath(path.slice(0, home.length)) === foldPath(home))
    .map((home) => path.slice(home.length))
    .filter((rest) => /^[\\/]+(?![*\\/]*$)/.test(rest))
    .map((rest) => `${name}(${join(homedir(), ...rest.split(/[\\/]+/))})`)
}

/**
 * What the agent must hold to. Fails for a damaged file: nobody knows what it forbids. Rules on a drive that hangs rest,
 * since nothing there can be reached, and a look at it would keep all sessions waiting.
 */
export function readRulesInForce(cwd: string): OrvanPermissionRules {
  for (const folder of [cwd, ...listWorkspaceFolders(cwd)]) requireReadableSettings(folder)
  const { allow, ask, deny } = readMeantRules(cwd)
  const homes = listKnownHomes()
  const listReachable = (rules: string[]) => rules.filter((rule) => !isSilent(findPlace(rule, cwd)))
  const listStrict = (rules: string[]) =>
    listReachable(rules.flatMap((rule) => [rule, ...findInPresentHome(rule, homes)]))
  return { allow: listReachable(allow), ask: listStrict(ask), deny: listStrict(deny) }
}

/** Another text whenever the user forbids something else, and not when a drive that a rule names comes or goes. */
export function fingerprintLimits(cwd: string): string {
  const { ask, deny } = readMeantRules(cwd)
  return createHash('sha256')
    .update(JSON.stringify([ask, deny]))
    .digest('base64url')
}

/** Where the home folder is one of the workspace's, its file is that of the user, who sees it by itself. */
const listShownElsewhere = (cwd: string) =>
  readRulesElsewhere(cwd).filter(
    ({ folder }) => getSettingsPath('workspace', folder) !== getSettingsPath('user', folder),
  )

/** Both scopes may name the same rule, and who writes by hand may do so twice. */
const withoutRepeats = ({ allow, ask, deny }: OrvanPermissionRules): OrvanPermissionRules => ({
  allow: [...new Set(allow)],
  ask: [...new Set(ask)],
  deny: [...new Set(deny)],
})

/** Fails for a damaged file, as the agent does: it must not look like one that forbids nothing. */
export function readPermissionSettings(cwd: string): OrvanPermissionSettings {
  for (const folder of listWorkspaceFolders(cwd)) requireReadableSettings(folder)
  const scope = (name: SettingsScope) => ({
    path: getSettingsPath(name, cwd),
    rules: withoutRepeats(rulesOf(readSettings(name, cwd))),
  })
  const [user, workspace, merged] = [scope('user'), scope('workspace'), withoutRepeats(mergeRules(cwd))]
  for (const { ask, deny } of listShownElsewhere(cwd))
    for (const rules of [workspace.rules, merged]) {
      rules.ask = [...new Set([...rules.ask, ...ask])]
      rules.deny = [...new Set([...rules.deny, ...deny])]
    }
  return { user, workspace, merged }
}

export function setPermissionRules(
  scope: SettingsScope,
  cwd: string,
  type: OrvanPermissionRuleType,
  rules: string[],
): void {
  const write = (folder: string, kept: string[]) =>
    updateSettings(scope, folder, (settings) => {
      settings.permissions = { ...asRecord(settings.permissions), [type]: kept }
    })
  // What is shown of the workspace's other folders stays there, from where its paths are meant, or goes there.
  const elsewhere = scope === 'workspace' && type !== 'allow' ? listShownElsewhere(cwd) : []
  for (const { folder, [type]: there } of elsewhere) {
    const kept = there.filter((rule) => rules.includes(rule))
    if (kept.length < there.length) write(folder, kept)
  }
  const own = rulesOf(readSettings(scope, cwd))[type]
  const isElsewhere = (rule: string) => elsewhere.some(({ [type]: there }) => there.includes(rule))
  write(
    cwd,
    rules.filter((rule) => own.includes(rule) || !isElsewhere(rule)),
  )
}

/** The commands of a line that the user allows by themselves, each as it stands there. */
export function listAllowedCommands(names: string[], line: string, cwd: string): string[] {
  const { allow } = readRulesInForce(cwd)
  const rules = { allow, ask: [], deny: [] }
  const allowed: string[] = []
  const covers = ({ text: target }: SeenCommand) => {
    if (findRule(rules, { names, target, isCommand: true, isOneCommand: true, cwd })) allowed.push(target)
    return true
  }
  if (allow.length > 0) validateBashCommand(line, { patterns: [], consent: { folder: cwd, covers } })
  return allowed
}
