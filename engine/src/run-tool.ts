import { errorText } from '@lumet/core/error-text'
import { expandPath } from '@lumet/shared/utils/paths'
import { normalizeToolName } from '@lumet/shared/dadud/backend/turns/tool-names'
import { isHandoverTool } from '@lumet/shared/dadud/session-tools'
import { USER_INTERRUPT_TEXT, type TranscriptToolStatus } from '@lumet/shared/dadud/engine-transcript'
import { refuseUnknownArguments } from '@lumet/shared/utils/given-arguments'
import { untilAnswering } from '@lumet/shared/utils/answering-paths'
import { findStoredPath } from '@lumet/shared/utils/stored-names'
import { coverageKey, decideApproval } from './approval'
import { runHooks } from './hooks/run-hooks'
import { listTexts } from './reads-keys'
import { HANDED_OVER } from './sessions/session'
import { fingerprintLimits, listAllowedCommands, untilRulesAnswer } from './settings/permission-rules'
import { asRecord } from './settings/settings-file'
import { MAX_APP_RESULT_LENGTH, shortenText } from './shorten-text'
import { BUILT_IN_TOOLS } from './tools/built-in-tools'
import { StoppedCommand } from './tools/run-shell-command'
import {
  isFromServer,
  textPreview,
  type Tool,
  type ToolArguments,
  type ToolContext,
  type ToolOutput,
} from './tools/tool'
import type { Turn } from './turn'

export interface ToolOutcome {
  status: TranscriptToolStatus
  text: string
  /** Refused, or stopped before it began, such as while the user was asked. */
  hasNotRun?: boolean
  /** By a command, before it was stopped. */
  printed?: string
  pictures?: ToolOutput['pictures']
}

const REFUSED =
  "The user did not allow this. Don't reach for the same another way; ask what they want instead."

/** Whoever answers within that time needs no notification. */
const NOTIFY_AFTER_MS = 1000

interface Call {
  id: string
  tool: Tool
  args: ToolArguments
  /** Only the user may answer, not the rules of the app. */
  isForUser?: boolean
  problem?: string
  /** What the user forbids; nothing while that can't be read. */
  limits?: string
  /** Those commands of a shell's line that the user allows by themselves. */
  allowed?: string[]
  isConfirmed?: boolean
}

/** Whoever judges a call follows these. What it writes into a file may name any place. */
function namedPaths(tool: Tool, args: ToolArguments, cwd: string): string[] {
  const listWords = () =>
    String(args.command)
      .split(/[\s'"`;|&()<>=]+/)
      .filter((word) => /[~/\\]/.test(word))
  // The app's browser takes commands, too.
  const named = isFromServer(tool) || tool.kind === 'execute' ? [args, listWords()] : tool.target(args, cwd)
  return listTexts(named).map((text) => expandPath(text, cwd))
}

const describeForHooks = ({ tool, args }: Call) => ({
  tool_name: normalizeToolName(tool.name, tool.kind),
  tool_input: args,
  engineToolName: tool.trueName ?? tool.name,
})

function questionsAbout({ session, client, signal }: Turn, call: Call): ToolContext['askUser'] {
  return async (always, preview = []) => {
    void runHooks(session, 'PermissionRequest', describeForHooks(call), signal)
    const notification = { title: 'The agent waits for an answer', message: call.tool.title(call.args) }
    const timer = setTimeout(() => {
      void runHooks(session, 'Notification', notification, signal)
    }, NOTIFY_AFTER_MS)
    try {
      return await client.askPermission({ session, ...call, always, preview, signal })
    } finally {
      clearTimeout(timer)
    }
  }
}

/** What "always" covers, for those whom a chat shows nothing else of it. */
function nameAlways(tool: Tool, isNamed: boolean): string {
  if (tool.kind === 'fetch') return 'Always for this site, in this session'
  // Of a server's tool, the next call may be a `DROP` where this one is a `SELECT`.
  return isFromServer(tool) && !isNamed
    ? 'Always for anything this tool does, in this session'
    : 'Always in this session'
}

/** Gives the call as it may run. Fails with the reason when the rules, a hook or the user are against it. */
async function requireConsent(turn: Turn, call: Call, askUser: ToolContext['askUser']): Promise<Call> {
  const { session, client, signal } = turn
  const { tool, args } = call
  const judge = async () => {
    // Even a drive may be gone once somebody answers.
    await untilAnswering(session.cwd, ...namedPaths(tool, args, session.cwd))
    await untilRulesAnswer(session.cwd)
    signal.throwIfAborted()
    const approval = decideApproval(tool, args, session, client.isDesktop)
    if (approval.decision === 'refuse') throw new Error(approval.reason)
    return approval
  }
  await judge()
  const objections = await runHooks(session, 'PreToolUse', describeForHooks(call), signal)
  signal.throwIfAborted()
  if (objections.length > 0) throw new Error(objections.join('\n\n'))
  // Hooks and users take their time, in which the mode and the rules may change.
  const approval = await judge()
  if (approval.decision === 'allow') return call
  call.isForUser = approval.isForUser
  call.problem = approval.problem ?? approval.warning
  call.limits = approval.problem ? undefined : fingerprintLimits(session.cwd)
  if (tool.kind === 'execute' && !approval.problem)
    call.allowed = listAllowedCommands([tool.name, ...tool.ruleNames], String(args.command), session.cwd)
  const preview = [
    ...(call.problem ? textPreview(call.problem) : []),
    ...((await tool.preview?.(args, session)) ?? []),
  ]
  // Whoever forbids something while the question lies open may mean this.
  const coverage = approval.problem ? undefined : coverageKey(tool, args, session)
  const always = nameAlways(tool, tool.target(args, session.cwd) !== undefined)
  const answer = await askUser(always, preview)
  if (!answer.isAllowed) throw new Error(answer.reason ?? REFUSED)
  await judge()
  if (answer.isAlways && coverage) session.alwaysAllowed.add(coverage)
  return { ...call, args: answer.args ?? args, isConfirmed: !answer.isByRule }
}

async function runPermitted(turn: Turn, call: Call, askUser: ToolContext['askUser']): Promise<ToolOutput> {
  const { session, signal, sendUpdate } = turn
  const { isConfirmed } = call
  const described = describeForHooks(call)
  try {
    const output = await call.tool.run(call.args, { session, signal, isConfirmed, askUser, sendUpdate })
    signal.throwIfAborted()
    const { text, pictures } = typeof output === 'string' ? { text: output, pictures: [] } : output
    const remarks = await runHooks(session, 'PostToolUse', { ...described, tool_response: text }, signal)
    // Such as what a linter finds in the file. Answers of servers are read by programs, too.
    const isHeard = call.tool.kind === 'edit' && !isFromServer(call.tool)
    return { text: [text, ...(isHeard ? remarks : [])].join('\n\n'), pictures }
  } catch (error) {
    if (!signal.aborted)
      await runHooks(session, 'PostToolUseFailure', { ...described, error: errorText(error) }, signal)
    throw error
  }
}

/** What stands beside a plan, say, was not interrupted by the user. */
export function describeStop({ reason }: AbortSignal, hasBegun = false): ToolOutcome {
  if (reason === HANDED_OVER) return { status: 'failed', text: `Not run. ${HANDED_OVER.message}` }
  return { status: 'cancelled', text: USER_INTERRUPT_TEXT, hasNotRun: !hasBegun }
}

/**
 * A command would run in another folder than the one that a model named in its own way, and a text that was to be appended
 * would replace the file. What is only read comes with a remark.
 */
function checkLeftOut(tool: Tool, given: ToolArguments): string {
  if (isFromServer(tool)) return ''
  const names = Object.keys(asRecord(asRecord(tool.parameters).properties))
  const refusal = refuseUnknownArguments(names, given)
  if (!refusal) return ''
  if (['edit', 'execute'].includes(tool.kind)) throw new Error(`Nothing was done: ${refusal}`)
  return `\n\n[${tool.name} left something out: ${refusal}]`
}

/** The call as it is judged, shown to the user and run. */
async function completeArguments(
  tool: Tool,
  given: ToolArguments,
  { session }: Turn,
): Promise<ToolArguments> {
  const args = tool.complete?.(given, session) ?? given
  if (isFromServer(tool) || typeof args.path !== 'string') return args
  const path = expandPath(args.path, session.cwd)
  const stored = await findStoredPath(path)
  return stored === path ? args : { ...args, path: stored }
}

/** Runs a call when the user lets it, and gives its result or what went wrong. */
export async function runTool(
  turn: Turn,
  id: string,
  name: string,
  args: ToolArguments | undefined,
): Promise<ToolOutcome> {
  const { session, signal } = turn
  let isHandedOver = false
  let hasBegun = false
  let remark = ''
  try {
    const tools = session.scratch ? [] : [...BUILT_IN_TOOLS, ...session.mcpTools]
    const tool = tools.find((candidate) => candidate.name === name)
    if (!tool) {
      const meant = tools.find((candidate) => candidate.name.endsWith(`__${name}`))
      throw new Error(`There is no tool ${name}.${meant ? ` Its full name is ${meant.name}.` : ''}`)
    }
    if (!args)
      throw new Error(
        'The arguments are not a whole JSON object. If your answer reached its length limit, write less at once, such as a long file in several parts.',
      )
    const call: Call = { id, tool, args: await completeArguments(tool, args, turn) }
    remark = checkLeftOut(tool, args)
    const askUser = questionsAbout(turn, call)
    const permitted = await requireConsent(turn, call, askUser)
    isHandedOver = tool.isFromApp === true && isHandoverTool(tool.name)
    hasBegun = true
    const { text, pictures } = await runPermitted(turn, permitted, askUser)
    signal.throwIfAborted()
    // The app has already put longer results of its sources into files.
    const maxLength = tool.isFromApp ? MAX_APP_RESULT_LENGTH : undefined
    return { status: 'completed', text: shortenText(text, maxLength) + remark, pictures }
  } catch (error) {
    if (signal.aborted && isHandedOver) return { status: 'completed', text: 'Waiting for the user.' }
    if (signal.aborted) {
      const printed = error instanceof StoppedCommand ? shortenText(error.printed) : undefined
      return { ...describeStop(signal, hasBegun), printed }
    }
    return { status: 'failed', text: shortenText(errorText(error)) + remark, hasNotRun: !hasBegun }
  }
}
