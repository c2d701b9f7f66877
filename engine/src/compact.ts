import { getMessageId } from '@lumet/shared/dadud/engine-transcript'
import { askModel } from './ask-model'
import { runHooks } from './hooks/run-hooks'
import type { ChatMessage } from './model/chat-types'
import { ChatTooLong } from './model/request-errors'
import { chooseModel } from './model/model-entries'
import { buildChatMessages, type Compaction } from './sessions/chat-messages'
import { openTranscript } from './sessions/session'
import { openMemoryTranscript } from './sessions/transcript'
import { countTokens, writeConversation } from './sessions/written-conversation'
import { forgetContents } from './tools/seen-files'
import { toStopReason, untilStopped, type StopReason, type Turn } from './turn'

const COMPACT_REQUEST = `Sum up the conversation above, so that the work can go on from the summary alone. Name what the user asked for, decided and forbade, what was done, which files, tables and other things matter and what is known of them, with figures also their data source, their date and how they were counted (what was left out or converted, and the query), and what is still to do.`

export const COMPACT_COMMAND = {
  name: 'compact',
  description: 'Sum up the conversation to make room in the context',
  input: null,
}

/** Puts a summary in place of the conversation that the model gets to see; the user's history stays. */
export async function compactSession(
  turn: Turn,
  rawCommand: string,
  messageId?: string,
): Promise<StopReason> {
  const { transcript, sendUpdate } = turn
  const messages = buildChatMessages(transcript.records, { skills: [], isBrief: true })
  const invocation = transcript.append({
    type: 'system',
    subtype: 'slash_command',
    messageId,
    systemPayload: { rawCommand, phase: 'invocation' },
  })
  return untilStopped(turn, async () => {
    let text = 'There is nothing to sum up yet.'
    const isSummedUp = messages.length > 0
    if (isSummedUp) {
      await putSummaryInPlace(turn, messages, {}, rawCommand.replace(/^\s*\/compact\s*/, ''))
      text = 'The conversation was summed up. The agent goes on from the summary.'
    }
    const { uuid } = transcript.append({
      type: 'system',
      subtype: 'slash_command',
      parentUuid: invocation.uuid,
      systemPayload: { rawCommand, phase: 'result', outputHistoryItems: [{ type: 'info', text }] },
    })
    sendUpdate({
      sessionUpdate: 'dadud_message_chunk',
      content: { type: 'text', text },
      _meta: {
        source: 'slash_command',
        messageId: getMessageId({ sessionId: turn.session.id, uuid }),
        // How full the context is now, only the next answer tells.
        ...(isSummedUp && { usage: { totalTokens: 0 } }),
      },
    })
    return 'end_turn'
  })
}

async function putSummaryInPlace(
  turn: Turn,
  messages: ChatMessage[],
  kept: Omit<Compaction, 'summary'>,
  wish = '',
): Promise<void> {
  const { length } = openTranscript(turn.session).records
  turn.sendUpdate({ sessionUpdate: 'compaction_update', status: 'in_progress' })
  await runHooks(turn.session, 'PreCompact', {}, turn.signal)
  const summary = await summarize(turn, messages, wish)
  // What another engine has recorded meanwhile is not in it.
  const keptFrom = openTranscript(turn.session).records[length]?.uuid
  turn.transcript.append({
    type: 'system',
    subtype: 'compaction',
    systemPayload: { summary, ...(keptFrom && { keptFrom }), ...kept },
  })
  forgetContents(turn.session)
}

/** Of the model's context. The rest is for its answer, and for what tools add. */
const FULL_SHARE = 0.85

/** By the endpoint's own counts. What was too much from the start on, a summary would not make less. */
export function isContextFull({ session, transcript: { records } }: Turn): boolean {
  const { contextWindow } = chooseModel(session.cwd, session.modelId) ?? {}
  if (!contextWindow) return false
  const start = records.findLastIndex(({ subtype }) => subtype === 'compaction')
  const counts = records.slice(start + 1).flatMap(({ usage }) => usage?.totalTokens ?? [])
  const limit = contextWindow * FULL_SHARE
  return counts.length > 1 && counts[0]! <= limit && counts.at(-1)! > limit
}

/** Makes room in the middle of a turn, which then goes on. False when there is nothing to sum up. */
export async function makeRoom(turn: Turn, messageUuid: string): Promise<boolean> {
  const own = turn.transcript.records
  const lastAnswer = own.findLastIndex(({ type }) => type === 'assistant')
  // What stands before the turn may be just what was too long for an answer.
  const start = Math.max(
    lastAnswer,
    own.findIndex(({ uuid }) => uuid === messageUuid),
  )
  // The model has not seen these yet, though results of its last calls may stand behind them.
  const unread = own.flatMap(({ type, uuid }, i) => (type === 'user' && i >= start ? uuid : []))
  // With what another engine has recorded meanwhile.
  const old = openTranscript(turn.session).records.filter(({ uuid }) => !unread.includes(uuid))
  const messages = buildChatMessages(old, { skills: [], isBrief: true })
  if (messages.length === 0) return false
  await putSummaryInPlace(turn, messages, {
    ...(old.some(({ uuid }) => uuid === messageUuid) && { workedOn: messageUuid }),
    ...(unread[0] && { keptFrom: unread[0] }),
  })
  turn.sendUpdate({ sessionUpdate: 'compaction_update', status: 'completed' })
  return true
}

/** In tokens. A conversation that no longer fits is just what shall be summed up. */
function roomForConversation({ cwd, modelId }: Turn['session']): number {
  return Math.floor((chooseModel(cwd, modelId)?.contextWindow ?? 128_000) * 0.7)
}

/** With less, a summary would tell nothing. */
const LEAST_ROOM = 500

/** In letters; far more than any summary needs. */
const MAX_SUMMARY_LENGTH = 100_000

/** The summary is no message of the conversation: it is neither shown nor recorded as one. */
async function summarize(turn: Turn, messages: ChatMessage[], wish: string): Promise<string> {
  const silent: Turn = {
    ...turn,
    transcript: openMemoryTranscript(turn.session.id),
    sendUpdate: () => {},
  }
  const request = wish ? `${COMPACT_REQUEST}\n\nThe user adds: ${wish}` : COMPACT_REQUEST
  const ask = async (conversation: string): Promise<string> => {
    const content = `<conversation>\n${conversation}\n</conversation>\n\n${request}`
    const asked: ChatMessage[] = [{ role: 'user', content }]
    for (let summary = ''; summary.length < MAX_SUMMARY_LENGTH;) {
      const answer = await askModel(silent, asked, [])
      const text = answer.parts.map((part) => (part.thought ? '' : part.text)).join('')
      if (!text.trim()) break
      summary += `${text}\n`
      if (toStopReason(answer.finishReason) !== 'max_tokens') return summary.trimEnd()
      // Its end tells what is still to do.
      asked.push(
        { role: 'assistant', content: text },
        { role: 'user', content: 'Your answer broke off. Go on, and begin with that sentence anew.' },
      )
    }
    throw new Error('The model gave no whole summary; the conversation stays as it is.')
  }
  // Tokens are only guessed, and the settings may say far more of the model's context than there is.
  for (let room = roomForConversation(turn.session); ;) {
    const conversation = writeConversation(messages, room)
    try {
      return await ask(conversation)
    } catch (error) {
      room = Math.floor(Math.min(room, countTokens(conversation)) / 2)
      if (!(error instanceof ChatTooLong) || room < LEAST_ROOM) throw error
    }
  }
}
