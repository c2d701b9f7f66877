/*
 * Has a model judge whether a chat message asks to remember, list or clear facts. The reply is
 * gathered in full, then its JSON is picked out and brought into the expected types.
 */
import type { MemoryIntentClassifier } from '@lumet/engine-channels/memory/channel-memory'
import type { ModelAnswer } from '../model/chat-types'
import { streamAnswer } from '../model/model-client'
import { chooseModel } from '../model/model-entries'
import { asRecord } from '../settings/settings-file'

const PATIENCE_MS = 15_000

const TASK = `A chat bot keeps facts that the people of a chat ask it to remember. Say what this one message asks of that memory.
Answer with one JSON object and nothing else: {"intent": "remember" | "list" | "clear_all" | "none", "confidence": 0 to 1, "memory": the fact, for "remember" only}.
"remember" is only for a lasting fact or wish about the chat. A task for the bot, such as a reminder or work on files, is "none".`

/** Asks the model that the settings choose where the bots were started. */
export const memoryIntentClassifier: MemoryIntentClassifier = {
  async classifyChannelMemoryIntent(text) {
    const model = chooseModel(process.cwd())
    // Without a model no message is taken for a memory request.
    if (!model) return { intent: 'none', confidence: 0 }
    const answer: ModelAnswer = { parts: [], toolCalls: [] }
    const messages = [{ role: 'system', content: TASK } as const, { role: 'user', content: text } as const]
    // Stops the request after 15 seconds.
    const signal = AbortSignal.timeout(PATIENCE_MS)
    await streamAnswer({ chooseModel: () => model, messages, tools: [], signal, onText: () => {} }, answer)
    // Thoughts are left out, since braces in them would spoil the search for the JSON.
    const said = answer.parts.flatMap((part) => (part.thought ? [] : [part.text ?? ''])).join('')
    // Takes all from the first brace to the last, so words around the object do no harm. Without
    // braces the intent becomes "undefined" with confidence 0; broken JSON between them throws.
    const { intent, confidence, memory } = asRecord(JSON.parse(/\{[\s\S]*\}/.exec(said)?.[0] ?? '{}'))
    return {
      intent: String(intent),
      confidence: Number(confidence) || 0,
      ...(typeof memory === 'string' && { memory }),
    }
  },
}
