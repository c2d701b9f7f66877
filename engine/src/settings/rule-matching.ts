import { escapePattern } from '@lumet/core/escape-pattern'
import type {
  OrvanPermissionRules,
  OrvanPermissionRuleType,
} from '@lumet/shared/dadud/core/engine-settings-types'
import { listStartedCommands, type StartedCommands } from '@lumet/shared/dadud/policy/started-commands'
import { followLinks } from '@lumet/shared/utils/path-containment'
import { expandPath } from '@lumet/shared/utils/paths'
import { join } from 'node:path'
import { isRequest, listRequests, toRequestPattern } from './request-rules'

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
/** In one command, all such signs are meant for the program. */
const ANY_ARGUMENTS = '[^]*'

/** Who allows `find *` means any search, not that what is found may be deleted or handed to other programs. */
const FIND_ACTION = /\s["']?-(exec|execdir|ok|okdir|delete|fprint0?|fprintf|fls)\b/g
const countFindActions = (text: string) => (/^find\s/.test(text) ? (text.match(FIND_ACTION)?.length ?? 0) : 0)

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
    if (countFindActions(target) > countFindActions(command)) return undefined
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

/** A host is no file, which links could lead elsewhere. */
const listTargets = (target: string) => (/[\\/]/.test(target) ? listPlaces(target) : [target])

type PathMatcher = ReturnType<typeof toPathMatcher>

/** Of each reading of the rules: a search holds them against thousands of files. */
const pathMatchers = new WeakMap<OrvanPermissionRules, Map<string, PathMatcher>>()

/** The strictest rule that fits decides. The user is asked about what may be a forbidden command. */
export function findRule(
  rules: OrvanPermissionRules,
  subject: RuleSubject,
): OrvanPermissionRuleType | undefined {
  const { names, target = '', cwd } = subject
  let started: StartedCommands | undefined
  const getStarted = () => (started ??= listStartedCommands(target))
  const matchers = pathMatchers.get(rules) ?? new Map<string, PathMatcher>()
  pathMatchers.set(rules, matchers)
  const isOfApi = names[0]?.startsWith('mcp__') && isRequest(target)
  let places: string[] | undefined
  const isPathMeant = (written: string, isPermissive: boolean) => {
    const pattern = isOfApi ? toRequestPattern(written, isPermissive) : written
    const key = JSON.stringify([pattern, cwd, isPermissive])
    const matches = matchers.get(key) ?? toPathMatcher(pattern, cwd, isPermissive)
    matchers.set(key, matches)
    return matches(isOfApi ? listRequests(target, isPermissive) : (places ??= listTargets(target)))
  }
  const found = (type: OrvanPermissionRuleType) =>
    rules[type].map((rule) => match(rule, subject, type, getStarted, isPathMeant))
  const denied = found('deny')
  if (denied.includes('certain')) return 'deny'
  if (denied.includes('possible') || found('ask').some(Boolean)) return 'ask'
  return found('allow').some(Boolean) ? 'allow' : undefined
}
