import { isRecord } from '@lumet/core/is-record'
import { readTextIfPresent } from '@lumet/shared/utils/stored-json'
import { writePrivateFile } from '../files/private-files'
import { errorLine } from '../text/channel-log'
import type { ChatType } from './qq-config'

/** How long a message can be answered as such. */
export const REPLY_MSG_ID_TTL_MS = 5 * 60_000
const SAVE_DELAY_MS = 500
const SWEEP_MS = 60_000

interface ReplyTo {
  msgId: string
  timestamp: number
}

/** What the bot must know of its chats to answer them. It is kept in a file, for the next start. */
export class RoutingState {
  readonly chatTypeMap = new Map<string, ChatType>()
  /** The newest message of each chat. */
  readonly replyMsgId = new Map<string, ReplyTo>()
  /** The number of the last reply to each message. */
  readonly msgSeqMap = new Map<string, number>()
  /** Whether a group takes messages that answer none. */
  readonly groupActiveMsgEnabled = new Map<string, boolean>()
  readonly botOpenIdByGroup = new Map<string, string>()
  private isOpen = false
  private saveTimer: NodeJS.Timeout | undefined
  private sweepTimer: NodeJS.Timeout | undefined
  private readonly flush = () => this.write()

  constructor(
    private readonly path: string,
    private readonly log: (text: string) => void,
  ) {}

  /** Takes over what was saved, and saves from now on. */
  open(): void {
    if (this.isOpen) return
    this.restore()
    this.isOpen = true
    process.on('beforeExit', this.flush)
    this.sweepTimer = setInterval(() => this.sweep(), SWEEP_MS)
    this.sweepTimer.unref()
  }

  close(): void {
    if (!this.isOpen) return
    this.write()
    this.isOpen = false
    process.off('beforeExit', this.flush)
    clearInterval(this.sweepTimer)
    for (const map of Object.values(this.maps())) map.clear()
  }

  /** Saves soon, together with what changes until then. */
  save(): void {
    if (!this.isOpen) return
    clearTimeout(this.saveTimer)
    this.saveTimer = setTimeout(this.flush, SAVE_DELAY_MS)
    this.saveTimer.unref()
  }

  setReplyMsgId(chatId: string, msgId: string): void {
    if (this.replyMsgId.get(chatId)?.msgId !== msgId) this.forgetReply(chatId)
    this.replyMsgId.set(chatId, { msgId, timestamp: Date.now() })
    this.save()
  }

  forgetReply(chatId: string): void {
    const reply = this.replyMsgId.get(chatId)
    if (reply) this.msgSeqMap.delete(reply.msgId)
    this.replyMsgId.delete(chatId)
  }

  forgetGroup(groupId: string): void {
    this.forgetReply(groupId)
    for (const map of [this.chatTypeMap, this.groupActiveMsgEnabled, this.botOpenIdByGroup])
      map.delete(groupId)
    this.save()
  }

  private maps() {
    const { chatTypeMap, replyMsgId, msgSeqMap, groupActiveMsgEnabled, botOpenIdByGroup } = this
    return { chatTypeMap, replyMsgId, msgSeqMap, groupActiveMsgEnabled, botOpenIdByGroup }
  }

  private sweep() {
    const oldest = Date.now() - REPLY_MSG_ID_TTL_MS
    const expired = [...this.replyMsgId].filter(([, { timestamp }]) => timestamp < oldest)
    for (const [chatId] of expired) this.forgetReply(chatId)
    if (expired.length > 0) this.save()
  }

  private write() {
    clearTimeout(this.saveTimer)
    const lists = Object.entries(this.maps()).map(([name, map]) => [name, [...map]])
    try {
      writePrivateFile(this.path, JSON.stringify(Object.fromEntries(lists)))
    } catch (error) {
      this.log(`saveQQState write failed: ${errorLine(error, 200)}`)
    }
  }

  private restore() {
    // Fails when it can't be read now: the next save would write over it.
    const text = readTextIfPresent(this.path)
    if (text === undefined) return
    let saved: unknown
    try {
      saved = JSON.parse(text)
    } catch (error) {
      return this.log(`Failed to restore QQ state: ${errorLine(error, 200)}`)
    }
    if (!isRecord(saved)) return this.log('Invalid QQ state file (not an object), ignoring')
    for (const [name, map] of Object.entries(this.maps())) {
      const entries: unknown = saved[name]
      if (!Array.isArray(entries)) continue
      for (const entry of entries as unknown[]) {
        const [key, value] = Array.isArray(entry) ? (entry as unknown[]) : []
        const read = typeof key === 'string' && key.length <= 256 ? readers[name]!(value) : undefined
        if (read !== undefined) (map as Map<string, unknown>).set(key as string, read)
      }
      const rejected = entries.length - map.size
      if (rejected > 0)
        this.log(`restoreQQState: accepted ${map.size} ${name} entries (rejected ${rejected})`)
    }
  }
}

const isMessageId = (value: unknown): value is string => typeof value === 'string' && value.length <= 128

/** Give a saved value, or nothing when it can't be one. */
const readers: Record<string, (value: unknown) => unknown> = {
  chatTypeMap: (value) => (value === 'c2c' || value === 'group' ? value : undefined),
  replyMsgId: readReplyTo,
  msgSeqMap: (value) => (Number.isSafeInteger(value) && (value as number) >= 0 ? value : undefined),
  groupActiveMsgEnabled: (value) => (typeof value === 'boolean' ? value : undefined),
  botOpenIdByGroup: (value) => (isBotOpenId(value) ? value : undefined),
}

function readReplyTo(value: unknown): ReplyTo | undefined {
  // Files once held the id alone.
  if (isMessageId(value)) return { msgId: value, timestamp: Date.now() }
  if (!isRecord(value)) return undefined
  const { msgId, timestamp } = value
  const isTime = Number.isFinite(timestamp) && (timestamp as number) <= Date.now() + REPLY_MSG_ID_TTL_MS
  return isMessageId(msgId) && isTime ? { msgId, timestamp: timestamp as number } : undefined
}

export function isBotOpenId(value: unknown): value is string {
  return typeof value === 'string' && /^[0-9a-f]{32}$/i.test(value)
}
