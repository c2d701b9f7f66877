import { escapePattern } from '@lumet/core/escape-pattern'
import { join } from 'node:path'
import type {
  OrvanPermissionRules,
  OrvanPermissionRuleType,
  OrvanPermissionSettings,
} from '@lumet/shared/dadud/core/engine-settings-types'
import { followLinks } from '@lumet/shared/utils/path-containment'
import { expandPath } from '@lumet/shared/utils/paths'
import {
  asRecord,
  getSettingsPath,
  isWorkspaceTrusted,
  readSettings,
  requireReadableSettings,
  updateSettings,
  type Settings,
  type SettingsScope,
} from './settings-file'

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
  const brought = rulesOf(readSettings('workspace', cwd))
  return {
    allow: isWorkspaceTrusted(cwd) ? [...own.allow, ...brought.allow] : own.allow,
    ask: [...own.ask, ...brought.ask],
    deny: [...own.deny, ...brought.deny],
  }
}

/** What the agent must hold to. Fails for a damaged file: nobody knows what it forbids. */
export function readRulesInForce(cwd: string): OrvanPermissionRules {
  requireReadableSettings(cwd)
  return mergeRules(cwd)
}

export function readPermissionSettings(cwd: string): OrvanPermissionSettings {
  const scope = (name: SettingsScope) => ({
    path: getSettingsPath(name, cwd),
    rules: rulesOf(readSettings(name, cwd)),
  })
  return { user: scope('user'), workspace: scope('workspace'), merged: mergeRules(cwd) }
}

export function setPermissionRules(
  scope: SettingsScope,
  cwd: string,
  type: OrvanPermissionRuleType,
  rules: string[],
): void {
  updateSettings(scope, cwd, (settings) => {
    settings.permissions = { ...asRecord(settings.permissions), [type]: rules }
  })
}

/** What a rule is held against: the tool's names, and what this call of it is about. */
export interface RuleSubject {
  names: string[]
  /** A command, a path or a host. */
  target?: string
  isCommand: boolean
  /** The folder from which paths in rules are meant. */
  cwd: string
}

function matchesTarget(pattern: string, target: string, wildcard: string): boolean {
  // "git *" and "git:*" stand for the bare command as well.
  const bare = /^(.*?)(?: |:)\*$/.exec(pattern)?.[1]
  if (bare !== undefined && target.trim() === bare) return true
  const expression = pattern
    .replace(/:\*$/, ' *')
    .split('*')
    .map(escapePattern)
    .join(wildcard)
    // "src/**/a" is also "src/a".
    .replace(/(\/|\\\\)\.\*\.\*\1/g, '$1(?:.*$1)?')
  return new RegExp(`^${expression}$`, 's').test(target.trim())
}

/**
 * By its name or where links lead; what is allowed has to be so by both. Whoever forbids a folder means all that is in it.
 */
function matchesPath(pattern: string, target: string, cwd: string, isPermissive: boolean): boolean {
  const path = expandPath(pattern, cwd)
  // The folder in front of the first wildcard may be a link, too.
  const [, folder = '', rest = ''] = /^([^*]*[\\/])(.*)$/s.exec(path) ?? []
  const places = [pattern, path, join(followLinks(folder), rest)]
  const patterns = isPermissive ? places : places.flatMap((place) => [place, join(place, '*')])
  const names = [target, followLinks(target)]
  // Many systems find the same file by capitals, too.
  const fold = (text: string) => (isPermissive ? text : text.toLowerCase())
  const isMatched = (name: string) => patterns.some((one) => matchesTarget(fold(one), fold(name), '.*'))
  return isPermissive ? names.every(isMatched) : names.some(isMatched)
}

/** Chinese keyboards give brackets and colons of full width. */
export function parseRule(rule: string): { name: string; pattern?: string } {
  const [, name = '', pattern] = /^([^(（]*)(?:[(（](.*)[)）])?$/s.exec(rule.trim()) ?? []
  return { name: name.trim(), pattern }
}

/** A word of the shell, also one that is quoted for its blanks. */
const WORD = `(?:"[^"]*"|'[^']*'|[^\\s"'])+`

/** What may stand in front of a command that runs all the same: words of the shell, variables, programs that start it. */
const LEAD = new RegExp(
  `^\\s*(?:${[
    '(?:if|then|elif|else|while|until|do|!)\\s+',
    // `command -v` only looks for a program.
    '(?:[^\\s=]*/)?(?:sudo|doas|env|xargs|nohup|exec|command(?!\\s+-[vV])|eval|timeout|time|nice|setsid|stdbuf|watch)\\s+',
    '(?:-[gu]|--user|--group)\\s+\\S+\\s+',
    '-\\S+\\s+',
    // Values of options, such as `-n 1` and `-I {}`; also the brace around several commands.
    '[\\d{%]\\S*\\s+',
    `\\w+=(?:${WORD})?\\s+`,
  ].join('|')})*`,
)

/** Where git works and how, which stands between its name and what it does. */
const GIT_OPTIONS = new RegExp(`^git(?:\\s+(?:(?:-[Cc]|--git-dir|--work-tree)\\s+${WORD}|-${WORD}))+(?=\\s)`)

/** What a shell is given to run as a text. */
const SHELL_TEXT = /(?:\beval|sh\b[^;&|"'\n]{0,80}?\s-\w*c)\s+(["'])((?:\\.|(?!\1)[^\\])*)\1/gs

const toMereCommand = (part: string) =>
  part
    .replace(LEAD, '')
    .replace(/^(\\|[^\s=]*\/)/, '')
    .replace(GIT_OPTIONS, 'git')
    .replace(/\s+/g, ' ')

/** The line itself, and each command in it, also by its mere name. */
function listCommands(line: string): string[] {
  const text = line.replace(/\\\r?\n/g, ' ').replace(SHELL_TEXT, ';$2;')
  const parts = text.split(/[;&|()`\n]|\$\(|\s-(?:exec|ok)(?:dir)?\s/)
  return [line, ...parts, ...parts.map(toMereCommand)]
}

function matches(rule: string, subject: RuleSubject, isPermissive: boolean): boolean {
  const { name, pattern } = parseRule(rule)
  if (!subject.names.includes(name)) return false
  if (pattern === undefined || pattern === '*') return true
  if (subject.target === undefined) return false
  if (!subject.isCommand) return matchesPath(pattern, subject.target, subject.cwd, isPermissive)
  const command = pattern.replace(/：\*$/, ':*')
  // What stands for "anything" in an allowed command must not bring a second command along.
  if (isPermissive) return matchesTarget(command, subject.target, '[^;&|<>$`()\\n\\r]*')
  return listCommands(subject.target).some((part) => matchesTarget(command, part, '.*'))
}

/** The strictest rule that fits decides. */
export function findRule(
  rules: OrvanPermissionRules,
  subject: RuleSubject,
): OrvanPermissionRuleType | undefined {
  return (['deny', 'ask', 'allow'] as const).find((type) =>
    rules[type].some((rule) => matches(rule, subject, type === 'allow')),
  )
}
