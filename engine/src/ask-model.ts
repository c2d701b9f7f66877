import { getMessageId } from '@lumet/shared/dadud/engine-transcript'
import { randomBytes, randomUUID } from 'node:crypto'
import { chooseModel, type ModelEntry } from './model/model-entries'
import type { ChatMessage, ChatTool, ModelAnswer } from './model/chat-types'
import { streamAnswer } from './model/model-client'
import type { EngineSession } from './sessions/session'
import { requireReadableSettings } from './settings/settings-file'
import { findTrueName, parseArguments } from './tool-calls'
import type { Turn } from './turn'

function requireModel({ cwd, modelId: chosen }: EngineSession): ModelEntry {
  const model = chooseModel(cwd, chosen)
  if (!model) {
    requireReadableSettings(cwd)
    throw new Error('No model is set up yet. Connect a model provider in the settings.')
  }
  // Another provider would read what this one was told, and nobody would know.
  if (chosen && model.id !== chosen) throw new Error(`The model ${chosen} is no longer connected`)
  return model
}

/** Some endpoints give calls no id, or always the same; the app tells the calls of a session by it. */
function nameCalls(calls: ModelAnswer['toolCalls'], records: Turn['transcript']['records']): void {
  const parts = records.flatMap(({ message }) => message?.parts ?? [])
  const taken = new Set(parts.map(({ functionCall }) => functionCall?.id))
  for (const call of calls) {
    // No endpoint takes less, and some no more.
    if (!call.id || taken.has(call.id)) call.id = randomBytes(5).toString('hex').slice(1)
    taken.add(call.id)
  }
}

/** Asks the model and records what came of it, also when it was stopped or failed on the way. */
export async function askModel(turn: Turn, messages: ChatMessage[], tools: ChatTool[]): Promise<ModelAnswer> {
  const { session, transcript, signal, sendUpdate } = turn
  const answer: ModelAnswer = { parts: [], toolCalls: [] }
  const uuid = randomUUID()
  let isWhole = false
  try {
    const onText = (text: string, isThought: boolean) =>
      sendUpdate({
        sessionUpdate: isThought ? 'dadud_thought_chunk' : 'dadud_message_chunk',
        content: { type: 'text', text },
        _meta: { messageId: getMessageId({ sessionId: session.id, uuid }, answer.parts.length - 1) },
      })
    const request = { chooseModel: () => requireModel(session), messages, tools, signal, onText }
    await streamAnswer(request, answer)
    nameCalls(answer.toolCalls, transcript.records)
    isWhole = true
    return answer
  } finally {
    // A call that didn't arrive whole is none.
    const calls = (isWhole ? answer.toolCalls : []).map(({ id, name, arguments: text, extraContent }) => {
      const trueName = findTrueName(session, name)
      const args = parseArguments(text) ?? {}
      return { functionCall: { id, name, ...(trueName !== name && { trueName }), args, extraContent } }
    })
    const parts = [...answer.parts, ...calls]
    const { usage } = answer
    if (parts.length > 0)
      transcript.append({ uuid, type: 'assistant', message: { parts }, ...(usage && { usage }) })
    if (usage)
      sendUpdate({
        sessionUpdate: 'dadud_message_chunk',
        content: { type: 'text', text: '' },
        _meta: { usage },
      })
  }
}
