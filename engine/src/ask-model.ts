import { getMessageId } from '@lumet/shared/dadud/engine-transcript'
import { randomUUID } from 'node:crypto'
import { chooseModel, type ModelEntry } from './model/model-entries'
import { streamAnswer, type ChatMessage, type ChatTool, type ModelAnswer } from './model/model-client'
import type { EngineSession } from './sessions/session'
import { readMergedSettings, requireReadableSettings } from './settings/settings-file'
import { findTrueName, parseArguments } from './tool-calls'
import type { Turn } from './turn'

function requireModel(session: EngineSession): ModelEntry {
  const model = chooseModel(readMergedSettings(session.cwd), session.modelId)
  if (model) return model
  requireReadableSettings(session.cwd)
  throw new Error('No model is set up yet. Connect a model provider in the settings.')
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
    await streamAnswer({ model: requireModel(session), messages, tools, signal, onText }, answer)
    isWhole = true
    return answer
  } finally {
    // A call that didn't arrive whole is none.
    const calls = (isWhole ? answer.toolCalls : []).map(({ id, name, arguments: text }) => {
      const trueName = findTrueName(session, name)
      const args = parseArguments(text) ?? {}
      return { functionCall: { id, name, ...(trueName !== name && { trueName }), args } }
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
