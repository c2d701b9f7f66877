import { escapePattern } from '@lumet/core/escape-pattern'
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
import { listStartedCommands, type StartedCommands } from '@lumet/shared/dadud/policy/started-commands'
import { WILDCARD } from '@lumet/shared/dadud/policy/wildcards'
import { isSilent, untilAnswering } from '@lumet/shared/utils/answering-paths'
import { followLinks } from '@lumet/shared/utils/path-containment'
import { expandPath } from '@lumet/shared/utils/paths'
import { listKnownHomes } from './known-homes'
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

/** What a rule is held against: the tool's names, and what this call of it is about. */
export interface RuleSubject {
  names: string[]
  /** A command, a path or a host. */
  target?: string
  isCommand: boolean
  /** One that was taken out of its line, and holds nothing that a shell would put in. */
  isOneCommand?: boolean
  /** The folder from which paths in rules are meant. */
  cwd: string
  /** One of the tools by which the app serves a session, such as to hand in a plan. */
  isOfSession?: boolean
}

type Matcher = (text: string) => boolean

/**
 * `[0-4]` is one of these signs and `[!0-4]` any other, unless it can only be the name of a folder, such as `[user-id]`.
 */
function toChoice(literal: string, not: string | undefined, signs: string): string {
  const isInOrder = [...signs.matchAll(/(.)-(.)/g)].every(([, first, last]) => first! <= last!)
  return isInOrder ? `(?:${literal}|[${not ? '^/\\\\' : ''}${signs}])` : literal
}

/** As in a shell, `?` is any one sign. */
const toSource = (text: string) =>
  escapePattern(text)
    .replaceAll('\\?', '.')
    .replace(/\\\[(!|\\\^)?([\w-]+)\\\]/g, toChoice)

/** `wildcard` is what an asterisk stands for. Unless that is anything at all, other signs stand for themselves. */
function toMatcher(pattern: string, wildcard = '.*'): Matcher {
  // "git *" and "git:*" stand for the bare command as well.
  const bare = /^(.*?)(?: |:)\*$/.exec(pattern)?.[1]
  const source = pattern
    .replace(/:\*$/, ' *')
    .split('*')
    .map(wildcard === '.*' ? toSource : escapePattern)
    .join(wildcard)
    // "src/**/a" is also "src/a".
    .replace(/(\/|\\\\)\.\*\.\*\1/g, '$1(?:.*$1)?')
    // Two in a row would try each way to share a long text between them.
    .replace(/(\.\*){2,}/g, '.*')
  const expression = new RegExp(`^${source}$`, 's')
  return (text) => text.trim() === bare || expression.test(text.trim())
}

/** A path by its name, and where links lead. */
export const listPlaces = (path: string): string[] => [path, followLinks(path)]

/** Many systems find the same file by capitals, too; and names from a Mac have other characters that look the same. */
export const foldPath = (path: string): string => path.normalize().toLowerCase()

/** What is allowed has to be so by all of a path's places. Whoever forbids a folder means all that is in it. */
export function toPathMatcher(
  pattern: string,
  cwd: string,
  isPermissive: boolean,
): (places: readonly string[]) => boolean {
  const path = expandPath(pattern, cwd)
  // The folder in front of the first wildcard may be a link, too.
  const [, folder = '', rest = ''] = /^([^*]*[\\/])(.*)$/s.exec(path) ?? []
  const here = [path, join(followLinks(folder), rest)]
  // `[!a]*` would be any path that begins with another drive's letter.
  const meant = /^\[[!^]/.test(pattern) ? here : [pattern, ...here]
  const patterns = isPermissive
    ? meant
    : [...meant, followLinks(path)].flatMap((place) => [place, join(place, '*')])
  const fold = (text: string) => (isPermissive ? text : foldPath(text))
  const matchers = [...new Set(patterns.map(fold))].map((one) => toMatcher(one))
  const isMatched = (place: string) => {
    const text = fold(place)
    return matchers.some((matches) => matches(text))
  }
  return (places) => (isPermissive ? places.every(isMatched) : places.some(isMatched))
}

/** Chinese keyboards give brackets and colons of full width. The last bracket may be missing. */
export function parseRule(rule: string): { name: string; pattern?: string } {
  const [, name = '', pattern] = /^([^(（]*)(?:[(（](.*?)[)）]?)?$/s.exec(rule.trim()) ?? []
  return { name: name.trim(), pattern }
}

/** `possible`: a command that only the shell or another program knows may be meant. */
type Match = 'certain' | 'possible' | undefined

/** What stands for "anything" in an allowed command must not bring a second command along. */
const NO_SECOND_COMMAND = '[^;&|<>$`()\\n\\r]*'
/** In one command, all such signs stand in quotes, but for the one that ends what `find` is to run. */
const ANY_ARGUMENTS = '(?:[^\\\\]|\\\\[^;])*'

const collapseBlanks = (text: string) => text.replace(/\s+/g, ' ')

const SEVERAL_FLAGS = / -([a-z]{2,}|[a-z] -[a-z])/i

/** `rm -fr` and `rm -r -f` are `rm -rf`, and so is `rm -Rfv` where those flags are `meant`. */
const joinFlags = (text: string, meant = '') =>
  collapseBlanks(text).replace(/( -[a-z]+)+(?= |$)/gi, (flags) => {
    const letters = [...new Set(flags.replace(/[ -]/g, '').toLowerCase())].sort()
    const isMeant = meant !== '' && [...meant].every((letter) => letters.includes(letter))
    return ` -${isMeant ? meant : letters.join('')}`
  })

function match(
  rule: string,
  subject: RuleSubject,
  type: OrvanPermissionRuleType,
  getStarted: () => StartedCommands,
  isPathMeant: (pattern: string, isPermissive: boolean) => boolean,
): Match {
  const { name, pattern } = parseRule(rule)
  // Many write `mcp__crm__*` for all tools of a server.
  const isMeant = name.startsWith('mcp__') ? toMatcher(name) : (text: string) => text === name
  if (!subject.names.some(isMeant)) return undefined
  // Who writes `mcp__*` means the servers that can be seen.
  if (subject.isOfSession && name.startsWith('mcp__*')) return undefined
  if (pattern === undefined || pattern === '*') return 'certain'
  const { target, isCommand } = subject
  const isPermissive = type === 'allow'
  // Nobody knows which part of what a server's tool is given the rule means.
  if (target === undefined) return name.startsWith('mcp__') && !isPermissive ? 'possible' : undefined
  if (!isCommand) return isPathMeant(pattern, isPermissive) ? 'certain' : undefined
  const command = pattern.replace(/[:：]\*$/, ' *')
  if (isPermissive) {
    const wildcard = subject.isOneCommand ? ANY_ARGUMENTS : NO_SECOND_COMMAND
    return toMatcher(command, wildcard)(target) ? 'certain' : undefined
  }
  const started = getStarted()
  const meant = SEVERAL_FLAGS.test(command) ? / -([a-z]+)/.exec(joinFlags(command))?.[1] : undefined
  const normalizers = [collapseBlanks, ...(meant ? [(text: string) => joinFlags(text, meant)] : [])]
  const matchers = normalizers.map((normalize) => {
    const matches = toMatcher(normalize(command))
    return (text: string) => matches(normalize(text))
  })
  const isMatched = (text: string) => matchers.some((matches) => matches(text))
  if (isMatched(target) || [...started.certain].some(isMatched)) return 'certain'
  return started.hasUnknown || [...started.possible].some(isMatched) ? 'possible' : undefined
}

type PathMatcher = ReturnType<typeof toPathMatcher>

/** Of each reading of the rules: a search holds them against thousands of files. */
const pathMatchers = new WeakMap<OrvanPermissionRules, Map<string, PathMatcher>>()

/** The strictest rule that fits decides. The user is asked about what may be a forbidden command. */
export function findRule(
  rules: OrvanPermissionRules,
  subject: RuleSubject,
): OrvanPermissionRuleType | undefined {
  const { target = '', cwd } = subject
  let started: StartedCommands | undefined
  const getStarted = () => (started ??= listStartedCommands(target))
  const matchers = pathMatchers.get(rules) ?? new Map<string, PathMatcher>()
  pathMatchers.set(rules, matchers)
  let places: string[] | undefined
  const isPathMeant = (pattern: string, isPermissive: boolean) => {
    const key = JSON.stringify([pattern, cwd, isPermissive])
    const matches = matchers.get(key) ?? toPathMatcher(pattern, cwd, isPermissive)
    matchers.set(key, matches)
    // A host is no file, which links could lead elsewhere.
    return matches((places ??= /[\\/]/.test(target) ? listPlaces(target) : [target]))
  }
  const found = (type: OrvanPermissionRuleType) =>
    rules[type].map((rule) => match(rule, subject, type, getStarted, isPathMeant))
  const denied = found('deny')
  if (denied.includes('certain')) return 'deny'
  if (denied.includes('possible') || found('ask').some(Boolean)) return 'ask'
  return found('allow').some(Boolean) ? 'allow' : undefined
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
