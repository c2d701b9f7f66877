/*
 * Keeps chat histories as a log of JSON lines, one for each message or clearing. Nothing is held
 * in memory between calls: each one reads the file and replays its records into a map of chats.
 * Changes are appended first, and some calls then rewrite the file from the map. Replaying applies
 * the limits, so the file may hold more than the histories it stands for.
 */
import { readTextIfPresent } from '@lumet/shared/utils/stored-json'
import { isRecord } from '@lumet/core/is-record'
import { appendFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { makePrivateFolder, writePrivateFile } from '../files/private-files'

const DEFAULT_MAX_KEYS = 1000
const DEFAULT_COMPACT_AFTER_RECORDS = 1000

export interface HistoryEntry {
  senderId: string
  senderName: string
  text: string
  messageId?: string
  timestamp: number
}

/**
 * A message carries its limit, so that reading the file later trims the chat just as recording it
 * did.
 */
type GroupHistoryRecord =
  | { type: 'message'; key: string; limit: number; entry: HistoryEntry; recordedAt: number }
  | { type: 'clear'; key: string; recordedAt: number }

interface Chat {
  limit: number
  /** Oldest first. */
  entries: HistoryEntry[]
}

function isGroupHistoryRecord(value: unknown): value is GroupHistoryRecord {
  if (!isRecord(value) || typeof value.key !== 'string') return false
  if (value.type === 'clear') return true
  const { type, limit, entry } = value
  return (
    type === 'message' &&
    typeof limit === 'number' &&
    isRecord(entry) &&
    [entry.senderId, entry.senderName, entry.text].every((text) => typeof text === 'string') &&
    typeof entry.timestamp === 'number'
  )
}

/**
 * A line cut off by a crash costs only itself; the caller learns of it because fewer records than
 * lines come back.
 */
function parseLine(line: string): GroupHistoryRecord | undefined {
  try {
    const value: unknown = JSON.parse(line)
    return isGroupHistoryRecord(value) ? value : undefined
  } catch {
    return undefined
  }
}

/**
 * 2.7 becomes 2; 0.5, negative numbers, NaN, Infinity and anything that is no number become 0,
 * which turns the history off.
 */
export function toWholeLimit(limit: unknown): number {
  return typeof limit === 'number' && Number.isFinite(limit) && limit > 0 ? Math.floor(limit) : 0
}

/** The last messages of each group that were not meant for the bot, in a file that is only added to between clean-ups. */
export class GroupHistoryStore {
  private readonly maxKeys: number
  private readonly compactAfterRecords: number

  constructor(
    private readonly path: string,
    options: { maxKeys?: number; compactAfterRecords?: number } = {},
  ) {
    this.maxKeys = options.maxKeys ?? DEFAULT_MAX_KEYS
    this.compactAfterRecords = options.compactAfterRecords ?? DEFAULT_COMPACT_AFTER_RECORDS
  }

  record(key: string, entry: HistoryEntry, limit: number): void {
    const wholeLimit = toWholeLimit(limit)
    if (wholeLimit === 0) return
    // Read before the append, or the new message would be replayed twice.
    const { chats, recordCount, hasInvalidLines } = this.load()
    const record = { type: 'message', key, limit: wholeLimit, entry, recordedAt: Date.now() } as const
    const hasEvicted = this.replay(chats, record)
    this.append([record])
    // The new record is not in `recordCount`, hence the one added: with a threshold of 6, five
    // good lines read and one appended set off the clean-up.
    if (hasEvicted || hasInvalidLines || recordCount + 1 >= this.compactAfterRecords) this.compact(chats)
  }

  /** Gives the newest entries, oldest first, and forgets the chat. */
  drain(key: string, limit: number): HistoryEntry[] {
    const chat = this.load().chats.get(key)
    if (!chat) return []
    // Written before the entries are handed out: if it fails, the error reaches the caller and the
    // entries stay in the file. The chat is forgotten even when the limit is 0.
    this.append([{ type: 'clear', key, recordedAt: Date.now() }])
    const wholeLimit = toWholeLimit(limit)
    // `slice(-0)` would give all entries instead of none, so 0 is handled apart.
    return wholeLimit === 0 ? [] : chat.entries.slice(-wholeLimit)
  }

  clear(key: string): void {
    const { chats } = this.load()
    if (!chats.delete(key)) return
    // The rewrite alone would drop the chat too, but with this record it stays forgotten even if
    // the rewrite fails.
    this.append([{ type: 'clear', key, recordedAt: Date.now() }])
    this.compact(chats)
  }

  clearAll(): void {
    const { chats } = this.load()
    if (chats.size === 0) return
    const recordedAt = Date.now()
    this.append([...chats.keys()].map((key) => ({ type: 'clear', key, recordedAt })))
    this.compact(new Map())
  }

  /** Of one chat the entries, otherwise the chats. */
  size(key?: string): number {
    const { chats } = this.load()
    return key === undefined ? chats.size : (chats.get(key)?.entries.length ?? 0)
  }

  private load() {
    const lines = this.readLines()
    const records = lines.map(parseLine)
    const valid = records.filter((record) => record !== undefined)
    const chats = new Map<string, Chat>()
    for (const record of valid) this.replay(chats, record)
    // Clearings count as records as well, since they also make the file grow.
    return { chats, recordCount: valid.length, hasInvalidLines: valid.length < lines.length }
  }

  private readLines(): string[] {
    const text = readTextIfPresent(this.path) ?? ''
    return text.split('\n').filter((line) => line.trim() !== '')
  }

  /** Keeps the chats in the order in which they last spoke. True when one had to go. */
  private replay(chats: Map<string, Chat>, record: GroupHistoryRecord): boolean {
    const entries = chats.get(record.key)?.entries ?? []
    // A map keeps a key's first place when its value is replaced. Deleting it first moves the chat
    // to the end, so the one silent for longest stands at the front.
    chats.delete(record.key)
    if (record.type === 'clear') return false
    const { key, entry, limit } = record
    // With a limit of 2, "2" and "3" followed by "5" leave "3" and "5". The newest message's limit
    // holds for the whole chat.
    chats.set(key, { limit, entries: [...entries, entry].slice(-limit) })
    // Without the 0 as lower bound, two chats with room for three would give `slice(0, -1)` and
    // drop one needlessly.
    const surplus = [...chats.keys()].slice(0, Math.max(0, chats.size - this.maxKeys))
    for (const oldest of surplus) chats.delete(oldest)
    return surplus.length > 0
  }

  private append(records: GroupHistoryRecord[]) {
    makePrivateFolder(dirname(this.path))
    // The mode matters only when this call creates the file.
    appendFileSync(this.path, toLines(records), { mode: 0o600 })
  }

  private compact(chats: Map<string, Chat>) {
    const recordedAt = Date.now()
    // Chats are written in the map's order, so the next reading finds the same one silent for
    // longest.
    const records = [...chats].flatMap(([key, { limit, entries }]) =>
      entries.map((entry) => ({ type: 'message', key, limit, entry, recordedAt }) as const),
    )
    writePrivateFile(this.path, toLines(records))
  }
}

/**
 * Each record ends its own line, so the next append starts on a fresh one. Line breaks inside a
 * message are escaped by JSON, and no records give an empty file.
 */
function toLines(records: GroupHistoryRecord[]): string {
  return records.map((record) => `${JSON.stringify(record)}\n`).join('')
}
