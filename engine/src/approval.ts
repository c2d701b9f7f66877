import { errorText } from '@lumet/core/error-text'
import type {
  OrvanPermissionRules,
  OrvanPermissionRuleType,
} from '@lumet/shared/dadud/core/engine-settings-types'
import { getSessionToolConsent, SESSION_TOOL_PREFIX } from '@lumet/shared/dadud/session-tools'
import { isAppFile, isGuardedFile, saysWhatRuns } from '@lumet/shared/dadud/policy/guarded-files'
import { showsProcesses } from '@lumet/shared/dadud/policy/process-secrets'
import { listQuoted, listStartedCommands } from '@lumet/shared/dadud/policy/started-commands'
import { followLinks } from '@lumet/shared/utils/path-containment'
import { expandPath } from '@lumet/shared/utils/paths'
import { relative, sep } from 'node:path'
import { isOwnNote } from './auto-memory'
import { listTexts, readsKeys, toPath } from './reads-keys'
import type { EngineSession } from './sessions/session'
import { findWayToForbiddenFile, type NamedFiles } from './settings/forbidden-files'
import { readRulesInForce } from './settings/permission-rules'
import { findRule, parseRule, type RuleSubject } from './settings/rule-matching'
import { isFromServer, type Tool, type ToolArguments } from './tools/tool'

export type Approval =
  | { decision: 'allow' }
  /** `isForUser`: the app may not answer by itself. `problem`: the rules can't be read. `warning`: what they say to it. */
  | { decision: 'ask'; isForUser?: boolean; problem?: string; warning?: string }
  | { decision: 'refuse'; reason: string }

function isChange(tool: Tool): boolean {
  return tool.kind === 'edit' || tool.kind === 'execute' || (isFromServer(tool) && !tool.isReadOnly)
}

/**
 * What "always" covers: this command in this folder, this file, this host, or this tool of a server as it is now, on the
 * data that the session asks now; and only until the user forbids something else, which may be this.
 */
export function coverageKey(
  tool: Tool,
  args: ToolArguments,
  session: EngineSession,
  { ask, deny } = readRulesInForce(session.cwd),
): string {
  return JSON.stringify([describeCoverage(tool, args, session), ask, deny])
}

/** For a user who has chosen again to be asked about edits. */
export function forgetEdits({ alwaysAllowed }: EngineSession): void {
  for (const key of alwaysAllowed) if (key.startsWith('["edit:')) alwaysAllowed.delete(key)
}

function describeCoverage(tool: Tool, args: ToolArguments, session: EngineSession): string {
  const { cwd } = session
  const { directory = '.' } = args
  const place = tool.kind === 'execute' ? `${expandPath(String(directory), cwd)}:` : ''
  const subject = `${place}${tool.target(args, cwd) ?? tool.name}`
  if (!isFromServer(tool)) return `${tool.kind}:${subject}`
  // The agent of the next session may do unasked what is asked about in this one.
  if (tool.name === `${SESSION_TOOL_PREFIX}send_dadud_message`)
    return `${tool.name}:${String(args.sessionId)}`
  if (getSessionToolConsent(tool.name, args)) return `${tool.name}:${subject}`
  // A server may make something else of a tool once it was agreed to.
  const definition = JSON.stringify([
    tool.description,
    tool.parameters,
    tool.isReadOnly,
    tool.reach?.(args, session),
    // A tool that is called `query` may be given anything, of which plan mode allows little.
    session.mode === 'plan',
  ])
  return `${tool.name}:${subject}${definition}`
}

/** The app checks what is written to its files, and knows which files are more than text; in every mode. */
function isJudgedByApp(path: string, cwd: string): boolean {
  const workspaceRootPath = process.env.LUMET_WORKSPACE_PATH
  if (isOwnNote(path, cwd)) return false
  return (
    isAppFile(path, workspaceRootPath) || isGuardedFile(path, { workspaceRootPath, workingDirectory: cwd })
  )
}

/** Who allows `Edit(**)` does not mean the files that say what may run unasked: a rule has to name them. */
function isMeant({ allow }: OrvanPermissionRules, { names, target = '', cwd }: RuleSubject): boolean {
  const place = { workspaceRootPath: process.env.LUMET_WORKSPACE_PATH, workingDirectory: cwd }
  if (!saysWhatRuns(target, place)) return true
  const parts = relative(cwd, target).split(sep)
  const own = parts.filter((part, i) => /^\.[^.]/.test(part) || i === parts.length - 1)
  return allow.map(parseRule).some(({ name, pattern = '' }) => {
    return names.includes(name) && own.some((part) => pattern.includes(part))
  })
}

const FORBIDDEN = "The user's permission rules forbid this."
const SEARCH_ELSEWHERE =
  "This goes through files that the user's permission rules forbid. Search with the tool grep, which leaves them out, or exclude them, or name only other folders."

const NAMES_FORBIDDEN =
  'This names a file, or a folder with a file, that your permission rules keep from the agent.'

/** What the user's rules say. While nobody can tell what they forbid, the user decides each time. */
function judgeByRules(
  subject: RuleSubject,
  getFiles: (() => NamedFiles) | undefined,
): {
  rules?: OrvanPermissionRules
  rule?: OrvanPermissionRuleType
  reason?: string
  problem?: string
  warning?: string
} {
  try {
    const rules = readRulesInForce(subject.cwd)
    const rule = findRule(rules, subject)
    const way = rule !== 'deny' && getFiles && findWayToForbiddenFile(rules, subject.cwd, getFiles)
    // Agents search all the time, and nobody wants to be asked each time.
    if (way === 'search') return { rule: 'deny', reason: SEARCH_ELSEWHERE }
    return way ? { rules, rule: 'ask', warning: NAMES_FORBIDDEN } : { rules, rule }
  } catch (error) {
    return { rule: 'ask', problem: `The permission rules can't be read: ${errorText(error)}` }
  }
}

/** Addresses of files also stand among other words, as in the browser's commands, one of which takes paths, too. */
const FILE_ADDRESS = /\bfile:[^\s"'`<>;]+|(?<=\bnavigate\s+["'`]?)(?:~?\/|[a-z]:\\)[^"'`;\n]+/gi

/** A server's tool may take any text for a file; without a slash, too many are words. */
function findNamedFiles(tool: Tool, args: ToolArguments, cwd: string): (() => NamedFiles) | undefined {
  if (isFromServer(tool)) {
    return () => {
      const { script } = args
      const quoted = typeof script === 'string' ? listQuoted(script) : []
      const texts = [...listTexts(args), ...listTexts(quoted)].filter((text) => /[\\/]/.test(text))
      const addresses = texts.flatMap((text) => text.match(FILE_ADDRESS) ?? [])
      const words = [...texts, ...addresses.map((address) => toPath(address, cwd))]
      return { words, changed: tool.isReadOnly ? [] : words, folders: [cwd] }
    }
  }
  if (tool.kind !== 'execute') return undefined
  const { command, directory = '.' } = args
  return () => {
    const folder = expandPath(String(directory), cwd)
    const { words, changed, ...found } = listStartedCommands(String(command), folder)
    // A program or a query that stands in the line is no path, and would take minutes to look up.
    return { ...found, words: listTexts([...words]), changed: listTexts([...changed]) }
  }
}

/** Decides by the session's mode, the user's rules and earlier answers whether a call may run. */
export function decideApproval(
  tool: Tool,
  args: ToolArguments,
  session: EngineSession,
  isDesktop: boolean,
): Approval {
  const { cwd, mode } = session
  const target = tool.target(args, cwd)
  const isSecret = ['read', 'search'].includes(tool.kind) && target && showsProcesses(followLinks(target))
  if (isSecret && mode === 'plan')
    return { decision: 'refuse', reason: 'What other programs were given is not shown in plan mode.' }
  const consent = tool.isFromApp ? getSessionToolConsent(tool.name, args) : undefined
  const subject = {
    names: [tool.name, ...tool.ruleNames],
    target,
    isCommand: tool.kind === 'execute',
    cwd,
    isOfSession: consent !== undefined,
  }
  const judgement = judgeByRules(subject, findNamedFiles(tool, args, cwd))
  const { rules, rule, reason = FORBIDDEN, problem, warning } = judgement
  const askUser = {
    decision: 'ask',
    isForUser: true,
    ...(problem && { problem }),
    ...(warning && { warning }),
  } as const
  if (rule === 'deny') return { decision: 'refuse', reason }
  const isKey = mode !== 'yolo' && consent === undefined && readsKeys(tool, args, cwd)
  // What is asked about each time may differ each time, though the call is the same.
  const isCoverable = consent !== 'ask' && !(isKey && isFromServer(tool))
  const isCovered = isCoverable && rules && session.alwaysAllowed.has(coverageKey(tool, args, session, rules))
  if (mode === 'plan' && (consent ? consent === 'change' : isChange(tool))) {
    // The app knows which commands only read, and where plans are written.
    if (isDesktop) return (rule === 'ask' || isKey) && !isCovered ? askUser : { decision: 'ask' }
    return {
      decision: 'refuse',
      reason: 'Nothing may be changed in plan mode. Finish the plan and call exit_plan_mode.',
    }
  }
  if (isCovered) {
    // The app remembers the answer, too, and refuses what would break its files.
    const isOfApp = tool.kind === 'edit' && target && isJudgedByApp(target, cwd)
    const isLeftToApp = isDesktop && (isOfApp || (mode === 'plan' && isFromServer(tool)))
    return { decision: isLeftToApp ? 'ask' : 'allow' }
  }
  // Such a tool may change something all the same, which nobody means to allow for plan mode.
  const isGuess = mode === 'plan' && tool.isReadOnly === 'by name'
  if (rule === 'ask') return askUser
  const isAllowed = rule && !isGuess && (tool.kind !== 'edit' || isMeant(rules!, subject))
  if (isAllowed) return { decision: rule }
  if (isKey) return askUser
  if (isSecret && mode !== 'yolo') return { decision: 'ask' }
  // Without the app, the user is the one who judges.
  const isJudged = isDesktop || mode !== 'yolo'
  if (isJudged && tool.kind === 'edit' && target && isJudgedByApp(target, cwd)) return { decision: 'ask' }
  if (mode === 'yolo' || (tool.isTrusted && !isGuess) || consent === 'free') return { decision: 'allow' }
  if (tool.kind === 'edit' && (mode === 'auto-edit' || (isDesktop && isOwnNote(target, cwd))))
    return { decision: 'allow' }
  return { decision: isChange(tool) || tool.kind === 'fetch' || isFromServer(tool) ? 'ask' : 'allow' }
}
