import { askModel } from './ask-model'
import { runHooks } from './hooks/run-hooks'
import type { ChatMessage } from './model/model-client'
import { chooseModel } from './model/model-entries'
import { buildChatMessages } from './sessions/chat-messages'
import { openMemoryTranscript } from './sessions/transcript'
import { writeConversation } from './sessions/written-conversation'
import { readMergedSettings } from './settings/settings-file'
import { untilStopped, type StopReason, type Turn } from './turn'

const COMPACT_REQUEST = `Sum up the conversation above, so that the work can go on from the summary alone. Name what the user asked for and decided, what was done, which files, tables and other things matter and what is known of them, and what is still to do.`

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
  const messages = buildChatMessages(transcript.records, { skills: [] })
  const invocation = transcript.append({
    type: 'system',
    subtype: 'slash_command',
    messageId,
    systemPayload: { rawCommand, phase: 'invocation' },
  })
  return untilStopped(turn, async () => {
    let text = 'There is nothing to sum up yet.'
    if (messages.length > 0) {
      await runHooks(turn.session, 'PreCompact', {}, turn.signal)
      const summary = await summarize(turn, messages)
      transcript.append({ type: 'system', subtype: 'compaction', systemPayload: { summary } })
      text = 'The conversation was summed up. The agent goes on from the summary.'
    }
    transcript.append({
      type: 'system',
      subtype: 'slash_command',
      parentUuid: invocation.uuid,
      systemPayload: { rawCommand, phase: 'result', outputHistoryItems: [{ type: 'info', text }] },
    })
    sendUpdate({
      sessionUpdate: 'dadud_message_chunk',
      content: { type: 'text', text },
      _meta: { source: 'slash_command' },
    })
    return 'end_turn'
  })
}

/** A conversation that no longer fits is just what shall be summed up. A sign of Chinese can be a token. */
function roomForConversation({ cwd, modelId }: Turn['session']): number {
  return Math.floor((chooseModel(readMergedSettings(cwd), modelId)?.contextWindow ?? 128_000) * 0.7)
}

/** The summary is no message of the conversation: it is neither shown nor recorded as one. */
async function summarize(turn: Turn, messages: ChatMessage[]): Promise<string> {
  const conversation = writeConversation(messages, roomForConversation(turn.session))
  const content = `<conversation>\n${conversation}\n</conversation>\n\n${COMPACT_REQUEST}`
  const silent: Turn = {
    ...turn,
    transcript: openMemoryTranscript(turn.session.id),
    sendUpdate: () => {},
  }
  const answer = await askModel(silent, [{ role: 'user', content }], [])
  const summary = answer.parts.map((part) => (part.thought ? '' : part.text)).join('')
  if (!summary.trim()) throw new Error('The model gave no summary; the conversation stays as it is.')
  return summary
}
