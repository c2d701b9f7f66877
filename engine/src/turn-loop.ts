import { USER_INTERRUPT_TEXT, type TranscriptToolStatus } from '@lumet/shared/dadud/engine-transcript'
import { coverageKey, decideApproval } from './approval'
import type { ClientRequests } from './client-requests'
import { chooseModel, type ModelEntry } from './model/model-entries'
import { streamAnswer, type ChatMessage, type ChatTool, type ModelAnswer } from './model/model-client'
import { promptParts, type PromptBlock } from './prompt-blocks'
import { buildChatMessages, type ChatExtras } from './sessions/chat-messages'
import { toolCallUpdate, toolResultUpdate, type SessionUpdate } from './sessions/history-updates'
import { openTranscript, type EngineSession } from './sessions/session'
import { interruptionRecord, type Transcript } from './sessions/transcript'
import { readMergedSettings } from './settings/settings-file'
import { shortenText } from './shorten-text'
import { listSkills } from './skills'
import { buildSystemPrompt } from './system-prompt'
import { BUILT_IN_TOOLS } from './tools/built-in-tools'
import { loadMcpTools } from './tools/mcp-tools'
import type { Tool, ToolArguments, ToolContext } from './tools/tool'

export type StopReason = 'end_turn' | 'max_tokens' | 'refusal' | 'cancelled'

/** Up to so many tools of servers are offered at once; of more, the model loads those it wants. */
const MAX_DIRECT_TOOLS = 30

/** One turn of a session, as its steps share it. */
export interface Turn {
  session: EngineSession
  transcript: Transcript
  client: ClientRequests
  signal: AbortSignal
  sendUpdate: (update: SessionUpdate) => void
}

export function beginTurn(session: EngineSession, client: ClientRequests, signal: AbortSignal): Turn {
  return {
    session,
    transcript: openTranscript(session),
    client,
    signal,
    // After a stop, the client hears nothing more of this turn.
    sendUpdate: (update) => signal.aborted || client.sendUpdate(session.id, update),
  }
}

export function requireModel(session: EngineSession): ModelEntry {
  const model = chooseModel(readMergedSettings(session.cwd), session.modelId)
  if (!model) throw new Error('No model is set up yet. Connect a model provider in the settings.')
  return model
}

/** Asks the model and records what came of it, also when it was stopped or failed on the way. */
export async function askModel(turn: Turn, messages: ChatMessage[], tools: ChatTool[]): Promise<ModelAnswer> {
  const { session, transcript, signal, sendUpdate } = turn
  const answer: ModelAnswer = { parts: [], toolCalls: [] }
  let isWhole = false
  try {
    const onText = (text: string, isThought: boolean) =>
      sendUpdate({
        sessionUpdate: isThought ? 'dadud_thought_chunk' : 'dadud_message_chunk',
        content: { type: 'text', text },
      })
    await streamAnswer({ model: requireModel(session), messages, tools, signal, onText }, answer)
    isWhole = true
    return answer
  } finally {
    // A call that didn't arrive whole is none.
    const calls = (isWhole ? answer.toolCalls : []).map(({ id, name, arguments: text }) => ({
      functionCall: { id, name, args: parseArguments(text) ?? {} },
    }))
    const parts = [...answer.parts, ...calls]
    const { usage } = answer
    if (parts.length > 0)
      transcript.append({ type: 'assistant', message: { parts }, ...(usage && { usage }) })
    if (usage)
      sendUpdate({
        sessionUpdate: 'dadud_message_chunk',
        content: { type: 'text', text: '' },
        _meta: { usage },
      })
  }
}

function parseArguments(text: string): ToolArguments | undefined {
  try {
    const value: unknown = text.trim() === '' ? {} : JSON.parse(text)
    return value !== null && typeof value === 'object' && !Array.isArray(value)
      ? (value as ToolArguments)
      : undefined
  } catch {
    return undefined
  }
}

function offeredTools(session: EngineSession): Tool[] {
  if (session.scratch) return []
  const { mcpTools, loadedTools } = session
  const direct =
    mcpTools.length <= MAX_DIRECT_TOOLS ? mcpTools : mcpTools.filter(({ name }) => loadedTools.has(name))
  return [...BUILT_IN_TOOLS, ...direct]
}

const toChatTool = ({ name, description, parameters }: Tool): ChatTool => ({
  type: 'function',
  function: { name, description, parameters },
})

/** Runs a call when the user lets it, and gives its result or what went wrong. */
async function runTool(
  turn: Turn,
  id: string,
  name: string,
  args: ToolArguments | undefined,
): Promise<{ status: TranscriptToolStatus; text: string }> {
  const { session, client, signal, sendUpdate } = turn
  try {
    const tool = [...BUILT_IN_TOOLS, ...session.mcpTools].find((candidate) => candidate.name === name)
    if (!tool) throw new Error(`There is no tool ${name}.`)
    if (!args) throw new Error('The arguments are not a JSON object.')

    const askUser: ToolContext['askUser'] = (always, preview = []) =>
      client.askPermission({ session, id, tool, args, always, preview, signal })
    const approval = decideApproval(tool, args, session)
    if (approval.decision === 'refuse') throw new Error(approval.reason)
    if (approval.decision === 'ask') {
      const answer = await askUser('Always in this session', tool.preview?.(args, session.cwd))
      if (!answer.isAllowed) throw new Error('The user did not allow this.')
      if (answer.isAlways) session.alwaysAllowed.add(coverageKey(tool, args, session.cwd))
    }
    const text = await tool.run(args, { session, signal, askUser, sendUpdate })
    signal.throwIfAborted()
    return { status: 'completed', text: shortenText(text) }
  } catch (error) {
    if (signal.aborted) return { status: 'cancelled', text: USER_INTERRUPT_TEXT }
    return { status: 'failed', text: shortenText(error instanceof Error ? error.message : String(error)) }
  }
}

async function runToolCall(turn: Turn, call: ModelAnswer['toolCalls'][number]): Promise<void> {
  const { session, transcript, client, signal, sendUpdate } = turn
  const { id, name } = call
  const args = parseArguments(call.arguments)
  // The task list is sent as the plan that it is.
  const isShown = name !== 'todo_write'
  if (isShown) sendUpdate(toolCallUpdate(id, name, args ?? {}))
  const { status, text } = signal.aborted
    ? { status: 'cancelled' as const, text: USER_INTERRUPT_TEXT }
    : await runTool(turn, id, name, args)
  const response = status === 'completed' ? { output: text } : { error: text }
  transcript.append({
    type: 'tool_result',
    message: { parts: [{ functionResponse: { id, name, response } }] },
    toolCallResult: { callId: id, status, resultDisplay: text },
  })
  if (isShown) sendUpdate(toolResultUpdate(id, name, status !== 'completed', text))
  if (signal.aborted) return
  // What the user wrote meanwhile reaches the model with its next request.
  for (const { blocks, displayText } of await client.drainMessages(session.id)) {
    const { parts } = promptParts(session, blocks)
    const hasText = parts.some((part) => part.text)
    transcript.append({
      type: 'user',
      message: { parts: hasText ? parts : [{ text: displayText }, ...parts] },
    })
  }
}

const STOP_REASONS: Record<string, StopReason> = { length: 'max_tokens', content_filter: 'refusal' }

async function converse(turn: Turn, extras: ChatExtras): Promise<StopReason> {
  const { session, transcript, signal } = turn
  let missingServers: string[] = []
  if (!session.scratch) {
    const loaded = await loadMcpTools(session, signal)
    session.mcpTools = loaded.tools
    missingServers = loaded.failures
  }
  for (;;) {
    const tools = offeredTools(session)
    const unloadedTools = session.mcpTools.filter((tool) => !tools.includes(tool)).map(({ name }) => name)
    const messages = buildChatMessages(transcript.records, extras)
    if (!session.scratch) {
      const content = buildSystemPrompt(session, { skills: extras.skills, unloadedTools, missingServers })
      messages.unshift({ role: 'system', content })
    }
    const answer = await askModel(turn, messages, tools.map(toChatTool))
    if (answer.toolCalls.length === 0) return STOP_REASONS[answer.finishReason ?? ''] ?? 'end_turn'
    for (const call of answer.toolCalls) await runToolCall(turn, call)
    signal.throwIfAborted()
  }
}

/** Ends a turn that was stopped as one: recorded, and told to the client by the stop reason alone. */
export async function untilStopped(turn: Turn, run: () => Promise<StopReason>): Promise<StopReason> {
  try {
    turn.signal.throwIfAborted()
    return await run()
  } catch (error) {
    if (!turn.signal.aborted) throw error
    turn.transcript.append(interruptionRecord())
    return 'cancelled'
  }
}

/** Takes the user's message, lets the model answer and use its tools until it calls none. */
export function runTurn(turn: Turn, blocks: PromptBlock[]): Promise<StopReason> {
  const { session, transcript } = turn
  const { parts, context } = promptParts(session, blocks)
  const { uuid } = transcript.append({ type: 'user', message: { parts } })
  return untilStopped(turn, () => {
    const skills = session.scratch ? [] : listSkills(session.cwd).filter(({ enabled }) => enabled)
    return converse(turn, { skills, contextOfTurn: { uuid, texts: context } })
  })
}
