import { findStringEnd } from '@lumet/core/json-text'
import { isHandoverTool } from '@lumet/shared/dadud/session-tools'
import type { ModelAnswer } from './model/chat-types'
import { promptParts } from './prompt-blocks'
import { describeStop, runTool, type ToolOutcome } from './run-tool'
import { buildHistoryUpdates, toolCallUpdate, toolResultUpdate } from './sessions/history-updates'
import { saveImage } from './sessions/transcript'
import type { ToolArguments } from './tools/tool'
import type { Turn } from './turn'
import { recordContext } from './turn-context'

/** Nothing for a text that is no JSON object. Where a tool takes no arguments, some models write `null`. */
export function parseArguments(text: string): ToolArguments | undefined {
  try {
    const value: unknown = /^\s*(null\s*)?$/.test(text) ? {} : JSON.parse(text)
    return value !== null && typeof value === 'object' && !Array.isArray(value)
      ? (value as ToolArguments)
      : undefined
  } catch {
    return undefined
  }
}

/** An id of more digits than a number of the program holds would reach the tool as another one. */
function findInexactNumber(json: string): string | undefined {
  const tokens = /"|-?\d[\d.eE+-]*/g
  for (let token = tokens.exec(json); token; token = tokens.exec(json)) {
    const [digits] = token
    if (digits === '"') tokens.lastIndex = findStringEnd(json, token.index) + 1
    else if (/^-?\d{16,}$/.test(digits) && String(Number(digits)) !== digits) return digits
  }
  return undefined
}

const refuseNumber = (digits: string): ToolOutcome => ({
  status: 'failed',
  text: `The number ${digits} is too long to be passed on exactly, so nothing was done. Write it as a text, in quotes, if the tool takes one.`,
})

/** The model knows some tools by another name than people do. */
export function findTrueName({ mcpTools }: Turn['session'], name: string): string {
  return mcpTools.find((tool) => tool.name === name)?.trueName ?? name
}

/** Runs one call of the model, records its result and takes in what the user wrote meanwhile. */
export async function runToolCall(turn: Turn, call: ModelAnswer['toolCalls'][number]): Promise<void> {
  const { session, transcript, client, signal, sendUpdate } = turn
  const { id, name } = call
  const args = parseArguments(call.arguments)
  // The task list is sent as the plan that it is, unless it is refused.
  const isPlan = name === 'todo_write'
  const trueName = findTrueName(session, name)
  const tellCall = () => sendUpdate(toolCallUpdate(id, trueName, args ?? {}))
  if (!isPlan) tellCall()
  const inexact = args && findInexactNumber(call.arguments)
  const run = () => (inexact ? refuseNumber(inexact) : runTool(turn, id, name, args))
  const outcome: ToolOutcome = signal.aborted ? describeStop(signal) : await run()
  const { status, text, pictures = [], hasNotRun, printed } = outcome
  const response =
    status === 'completed'
      ? { output: text }
      : { error: text, ...(hasNotRun && { hasNotRun }), ...(printed && { printed }) }
  transcript.append({
    type: 'tool_result',
    message: {
      parts: [
        { functionResponse: { id, name, ...(trueName !== name && { trueName }), response } },
        ...pictures.map(({ data, mimeType }) => ({ image: saveImage(session.id, data, mimeType) })),
      ],
    },
    toolCallResult: { callId: id, status, resultDisplay: text },
  })
  const isFailed = status !== 'completed'
  if (isPlan && isFailed) tellCall()
  if (!isPlan || isFailed) sendUpdate(toolResultUpdate(id, trueName, isFailed, text))
  // The app may be about to end the turn, and then nobody would answer what was taken in.
  if (signal.aborted || isHandoverTool(name)) return
  // What the user wrote meanwhile reaches the model with its next request.
  for (const { blocks, displayText, messageId } of await client.drainMessages(session.id)) {
    const { parts, turnContext } = promptParts(session, blocks)
    const hasText = parts.some((part) => part.text)
    const record = transcript.append({
      type: 'user',
      messageId,
      message: { parts: hasText ? parts : [{ text: displayText }, ...parts] },
    })
    await recordContext(turn, record.uuid, turnContext)
    // Only then does it wait no longer.
    buildHistoryUpdates([record]).forEach(sendUpdate)
  }
}
