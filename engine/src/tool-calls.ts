import { errorText } from '@lumet/core/error-text'
import { USER_INTERRUPT_TEXT, type TranscriptToolStatus } from '@lumet/shared/dadud/engine-transcript'
import { coverageKey, decideApproval } from './approval'
import type { ModelAnswer } from './model/model-client'
import { promptParts } from './prompt-blocks'
import { toolCallUpdate, toolResultUpdate } from './sessions/history-updates'
import { saveImage } from './sessions/transcript'
import { shortenText } from './shorten-text'
import { BUILT_IN_TOOLS } from './tools/built-in-tools'
import type { ToolArguments, ToolContext, ToolOutput } from './tools/tool'
import type { Turn } from './turn'

/** Nothing for a text that is no JSON object. */
export function parseArguments(text: string): ToolArguments | undefined {
  try {
    const value: unknown = text.trim() === '' ? {} : JSON.parse(text)
    return value !== null && typeof value === 'object' && !Array.isArray(value)
      ? (value as ToolArguments)
      : undefined
  } catch {
    return undefined
  }
}

interface ToolOutcome {
  status: TranscriptToolStatus
  text: string
  pictures?: ToolOutput['pictures']
}

/** Runs a call when the user lets it, and gives its result or what went wrong. */
async function runTool(
  turn: Turn,
  id: string,
  name: string,
  args: ToolArguments | undefined,
): Promise<ToolOutcome> {
  const { session, client, signal, sendUpdate } = turn
  try {
    const tools = session.scratch ? [] : [...BUILT_IN_TOOLS, ...session.mcpTools]
    const tool = tools.find((candidate) => candidate.name === name)
    if (!tool) throw new Error(`There is no tool ${name}.`)
    if (!args) throw new Error('The arguments are not a JSON object.')

    const askUser: ToolContext['askUser'] = (always, preview = []) =>
      client.askPermission({ session, id, tool, args, always, preview, signal })
    const approval = decideApproval(tool, args, session, client.isDesktop)
    if (approval.decision === 'refuse') throw new Error(approval.reason)
    if (approval.decision === 'ask') {
      const answer = await askUser('Always in this session', tool.preview?.(args, session.cwd))
      if (!answer.isAllowed) throw new Error(answer.reason ?? 'The user did not allow this.')
      if (answer.isAlways) session.alwaysAllowed.add(coverageKey(tool, args, session.cwd))
    }
    const output = await tool.run(args, { session, signal, askUser, sendUpdate })
    signal.throwIfAborted()
    const { text, pictures } = typeof output === 'string' ? { text: output } : output
    return { status: 'completed', text: shortenText(text), pictures }
  } catch (error) {
    if (signal.aborted) return { status: 'cancelled', text: USER_INTERRUPT_TEXT }
    return { status: 'failed', text: shortenText(errorText(error)) }
  }
}

/** Runs one call of the model, records its result and takes in what the user wrote meanwhile. */
export async function runToolCall(turn: Turn, call: ModelAnswer['toolCalls'][number]): Promise<void> {
  const { session, transcript, client, signal, sendUpdate } = turn
  const { id, name } = call
  const args = parseArguments(call.arguments)
  // The task list is sent as the plan that it is.
  const isShown = name !== 'todo_write'
  if (isShown) sendUpdate(toolCallUpdate(id, name, args ?? {}))
  const {
    status,
    text,
    pictures = [],
  }: ToolOutcome = signal.aborted
    ? { status: 'cancelled', text: USER_INTERRUPT_TEXT }
    : await runTool(turn, id, name, args)
  const response = status === 'completed' ? { output: text } : { error: text }
  transcript.append({
    type: 'tool_result',
    message: {
      parts: [
        { functionResponse: { id, name, response } },
        ...pictures.map(({ data, mimeType }) => ({ image: saveImage(session.id, data, mimeType) })),
      ],
    },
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
