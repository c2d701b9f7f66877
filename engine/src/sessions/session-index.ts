import { cutText } from '@lumet/core/cut-text'
import { errorText } from '@lumet/core/error-text'
import { createHash } from 'node:crypto'
import { closeSync, existsSync, openSync, readdirSync, readFileSync, readSync, statSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { setImmediate } from 'node:timers/promises'
import { readRecordedPrompt } from '@lumet/shared/dadud/core/prompt-blocks'
import { getTranscriptPath } from '@lumet/shared/dadud/engine-transcript'
import { atomicWriteFileSync, readJsonFileSync } from '@lumet/shared/utils/json-files'
import { listPlacesOf } from '../settings/known-homes'
import { asRecord } from '../settings/settings-file'
import { isUserTurn, parseTranscript, textOfRecord, type EngineRecord, type NewRecord } from './transcript'

export interface SessionSummary {
  sessionId: string
  cwd: string
  workspacePath?: string
  title: string
  titleSource: 'manual' | 'auto'
  createdAt: string
  updatedAt: string
  preview: string
  messageCount: number
}

const MAX_TITLE_LENGTH = 80
const DEFAULT_PAGE_SIZE = 50

/** Tells where a session works; the last such record counts. */
export function placeRecord(cwd: string, timestamp?: string): NewRecord {
  const workspacePath = process.env.LUMET_WORKSPACE_PATH
  return {
    type: 'system',
    subtype: 'session_place',
    systemPayload: { cwd, ...(workspacePath && { workspacePath }) },
    ...(timestamp && { timestamp }),
  }
}

export function titleRecord(title: string, timestamp?: string): NewRecord {
  return {
    type: 'system',
    subtype: 'session_title',
    systemPayload: { title },
    ...(timestamp && { timestamp }),
  }
}

/** Null before the first prompt: a session that holds nothing is not listed. */
function summarizeSession(sessionId: string, records: EngineRecord[]): SessionSummary | null {
  const turns = records.filter(isUserTurn)
  const first = turns[0]
  if (!first) return null
  const payloadOf = (subtype: string) =>
    records.findLast((record) => record.subtype === subtype)?.systemPayload ?? {}
  const texts = turns.map((turn) => {
    const { text, isHidden } = readRecordedPrompt(textOfRecord(turn))
    return isHidden ? '' : text.trim() || ((turn.systemPayload?.rawCommand as string | undefined) ?? '')
  })
  const preview = cutText(texts.find((text) => text !== '') ?? '', 200)
  const given = payloadOf('session_title').title as string | undefined
  const place = payloadOf('session_place') as { cwd?: string; workspacePath?: string }
  return {
    sessionId,
    cwd: place.cwd ?? '',
    workspacePath: place.workspacePath,
    title: given ?? (cutText(preview.replace(/\s+/g, ' '), MAX_TITLE_LENGTH).trim() || 'Conversation'),
    titleSource: given ? 'manual' : 'auto',
    createdAt: records[0]!.timestamp,
    updatedAt: records.at(-1)!.timestamp,
    preview,
    messageCount: records.filter(({ type }) => type === 'user' || type === 'assistant').length,
  }
}

interface CachedSummary {
  /** Size and time of change of the transcript that was summed up. */
  version: string
  /** A digest of its last bytes: all transcripts have other times once a backup was restored. */
  end?: string
  summary: SessionSummary | null
}

/** Summaries of transcripts that haven't changed since; it can be lost or stale without harm. */
function readCache(path: string): Record<string, CachedSummary> {
  try {
    return asRecord(readJsonFileSync(path)) as Record<string, CachedSummary>
  } catch {
    return {}
  }
}

function writeCache(path: string, summaries: Record<string, CachedSummary>) {
  try {
    atomicWriteFileSync(path, JSON.stringify(summaries), { mode: 0o600 })
  } catch (error) {
    console.error(`${path} can't be written: ${errorText(error)}`)
  }
}

function digestEnd(path: string, size: number): string {
  const end = Buffer.alloc(Math.min(size, 4096))
  const file = openSync(path, 'r')
  try {
    readSync(file, end, 0, end.length, size - end.length)
  } finally {
    closeSync(file)
  }
  return createHash('sha256').update(end).digest('base64')
}

/** One after the other: the second finds in the cache what the first has read. */
let lastSummary: Promise<unknown> = Promise.resolve()

function summarizeAll(): Promise<SessionSummary[]> {
  const summaries = lastSummary.then(() => readSummaries())
  lastSummary = summaries.catch(() => {})
  return summaries
}

/** Of all sessions, or just of these, which then need not wait for the others. */
async function readSummaries(sessionIds?: string[]): Promise<SessionSummary[]> {
  const folder = dirname(getTranscriptPath(''))
  if (!existsSync(folder)) return []
  const cachePath = join(folder, 'summaries.json')
  const old = readCache(cachePath)
  const current: Record<string, CachedSummary> = {}
  let isChanged = false
  const files = sessionIds?.map((id) => basename(getTranscriptPath(id))) ?? readdirSync(folder)
  for (const file of files) {
    if (!file.endsWith('.jsonl')) continue
    const path = join(folder, file)
    const stats = statSync(path, { throwIfNoEntry: false })
    if (!stats) continue
    const version = `${stats.size}:${stats.mtimeMs}`
    const known = Object.hasOwn(old, file) ? old[file] : undefined
    if (known?.version === version && known.end) {
      current[file] = known
      continue
    }
    try {
      const end = digestEnd(path, stats.size)
      isChanged = true
      // To read thousands of chats anew would leave the lists empty meanwhile.
      const isSameText = known?.end === end && known.version.startsWith(`${stats.size}:`)
      if (known && (isSameText || known.version === version)) {
        current[file] = { ...known, version, end }
        continue
      }
      // Without the cache there may be thousands, and sessions that are open must get their answers meanwhile.
      await setImmediate()
      const sessionId = decodeURIComponent(file.slice(0, -'.jsonl'.length))
      const summary = summarizeSession(sessionId, parseTranscript(readFileSync(path, 'utf8')))
      current[file] = { version, end, summary }
    } catch (error) {
      // The others are listed all the same, and this one as it was last.
      console.error(`${path} can't be read: ${errorText(error)}`)
      if (known) current[file] = known
    }
  }
  if (!sessionIds && (isChanged || Object.keys(old).length !== Object.keys(current).length)) {
    writeCache(cachePath, current)
  }
  // Some may have been deleted while the others were read.
  const present = new Set(readdirSync(folder))
  return Object.entries(current).flatMap(([file, { summary }]) => (present.has(file) && summary) || [])
}

export interface SessionQuery {
  cwd: string
  /** The client may ask for another workspace than the one for which this process was started. */
  workspacePath?: string
  /** Just these, wherever they are: a workspace that was moved still knows its own. */
  sessionIds?: string[]
}

function selectSessions(
  sessions: SessionSummary[],
  { cwd, workspacePath = process.env.LUMET_WORKSPACE_PATH }: SessionQuery,
): SessionSummary[] {
  // A restored home folder may lie elsewhere, and hold chats that only the engine knows: a backup takes its time.
  const places = workspacePath ? listPlacesOf(workspacePath) : []
  return sessions.filter((session) =>
    workspacePath && session.workspacePath ? places.includes(session.workspacePath) : session.cwd === cwd,
  )
}

/** Newest first by creation, an order in which no session changes its place between two pages. */
export async function listSessions(query: SessionQuery, cursor?: string, size = DEFAULT_PAGE_SIZE) {
  const keyOf = (session: SessionSummary) => `${session.createdAt}/${session.sessionId}`
  const { sessionIds } = query
  const selected = sessionIds ? await readSummaries(sessionIds) : selectSessions(await summarizeAll(), query)
  const sessions = selected
    .sort((a, b) => (keyOf(a) < keyOf(b) ? 1 : -1))
    .filter((session) => !cursor || keyOf(session) < cursor)
  const page = sessions.slice(0, Math.max(1, Math.floor(size)))
  return {
    sessions: page.map(({ sessionId, cwd, title, updatedAt, ...rest }) => ({
      sessionId,
      cwd,
      title,
      updatedAt,
      _meta: {
        createdAt: rest.createdAt,
        preview: rest.preview,
        messageCount: rest.messageCount,
        titleSource: rest.titleSource,
        workspacePath: rest.workspacePath,
      },
    })),
    nextCursor: page.length < sessions.length ? keyOf(page.at(-1)!) : null,
  }
}
