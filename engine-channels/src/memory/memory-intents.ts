import { PROMPT_UNSAFE_INVISIBLES } from '../text/sanitize-text'

/** What a message asks of the facts that are kept for its chat. */
export type MemoryIntent =
  | { kind: 'remember'; text: string }
  | { kind: 'list' }
  /** Has to be confirmed. */
  | { kind: 'clear_request' }
  | { kind: 'clear_confirm' }

const PHRASES: [kind: Exclude<MemoryIntent['kind'], 'remember'>, RegExp][] = [
  ['clear_confirm', /^(确认清空记忆|确认清除记忆|confirm clear memory)$/i],
  ['clear_request', /^(清空记忆|清除记忆|忘掉这个聊天的所有记忆|把.+?的?记忆清空|clear memory)$/i],
  ['list', /^((你现在记住了什么|这个聊天你记住了什么|what do you remember)[?？]?|查看记忆|当前记忆)$/i],
]

const REMEMBER = [
  /^记住[:：]\s*([\s\S]*)$/,
  /^(?:记一下|帮我记一下|帮我记住|以后记住)[:：,，]?\s*([\s\S]*)$/,
  /^remember:\s*([\s\S]*)$/i,
]

const withoutInvisibles = (text: string) => text.replace(PROMPT_UNSAFE_INVISIBLES, '').trim()

/** Knows a few phrases only, each of which must be the whole message. */
export function parseChannelMemoryIntent(message: string): MemoryIntent | undefined {
  const text = withoutInvisibles(message)
  if (text === '' || text.startsWith('/')) return undefined
  const phrase = PHRASES.find(([, pattern]) => pattern.test(text))
  if (phrase) return { kind: phrase[0] }
  for (const pattern of REMEMBER) {
    const fact = pattern.exec(text)?.[1]?.trim()
    if (fact) return { kind: 'remember', text: fact }
  }
  return undefined
}
