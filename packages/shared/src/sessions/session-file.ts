import { closeSync, existsSync, readSync } from 'node:fs'
import { dirname } from 'node:path'
import { isRecord } from '@lumet/core/is-record'
import { debug } from '@lumet/core/scoped-logger'
import { atomicWriteFileSync, safeJsonParse } from '../utils/json-files'
import { isText } from '../utils/field-checks'
import { folderInJson, insideJson } from '../utils/folder-in-json'
import { assertRegularSync, openWithoutWaitingSync } from '../utils/regular-files'
import { expandPath, normalizePath } from '../utils/paths'
import { isMissingFileError, readTextIfPresent, setDamagedAside } from '../utils/stored-json'
import type { StoredMessage } from './message-types'
import {
  createSessionHeader,
  EMPTY_TOKEN_USAGE,
  normalizeSessionHeader,
  pickSessionFields,
} from './session-header'
import type { SessionHeader, StoredSession } from './session-types'

/** Stands for the session's own folder in its file, so that the folder can move or be renamed. */
const SESSION_PATH_TOKEN = '{{SESSION_PATH}}'

/** Takes JSON text of one line or of many. */
export function makeSessionPathPortable(json: string, sessionFolder: string): string {
  if (!sessionFolder) return json
  const portable = json.replace(folderInJson(normalizePath(sessionFolder)), SESSION_PATH_TOKEN)
  return sessionFolder.includes('\\')
    ? portable.replace(folderInJson(sessionFolder), SESSION_PATH_TOKEN)
    : portable
}

export function expandSessionPath(json: string, sessionFolder: string): string {
  if (!json.includes(SESSION_PATH_TOKEN)) return json
  const folder = insideJson(normalizePath(sessionFolder))
  return json.replaceAll(SESSION_PATH_TOKEN, () => folder)
}

/** Lists show only what this finds, so it never reads the transcript behind the header. */
export function readSessionHeader(path: string): SessionHeader | null {
  try {
    return requireSessionHeader(path)
  } catch (error) {
    debug('[jsonl] Failed to read session header:', path, error)
    return null
  }
}

/** For whoever writes: null for a file that is missing or damaged. Raises when it can't be read now. */
export function requireSessionHeader(path: string): SessionHeader | null {
  let line: string
  try {
    line = readFirstLine(path)
  } catch (error) {
    if (isMissingFileError(error)) return null
    throw error
  }
  try {
    return parseHeader(line, dirname(path))
  } catch (error) {
    debug('[jsonl] Not a session header:', path, error)
    return null
  }
}

const LINE_BREAK = 0x0a
/** One page of the file, which holds nearly every header: to copy more takes a tenth of a listing's time. */
const firstBytes = Buffer.allocUnsafe(4096)

export function readFirstLine(path: string): string {
  const file = openWithoutWaitingSync(path)
  try {
    let bytes = firstBytes
    let length = 0
    for (;;) {
      const read = readSync(file, bytes, length, bytes.length - length, length)
      const end = bytes.subarray(length, length + read).indexOf(LINE_BREAK)
      if (end >= 0) return bytes.toString('utf8', 0, length + end)
      // Hardly any header is so long, but a device never ends.
      assertRegularSync(file, path)
      length += read
      if (read === 0) return bytes.toString('utf8', 0, length)
      if (length === bytes.length) bytes = Buffer.concat([bytes], bytes.length * 4)
    }
  } catch (error) {
    // Says which file it is, when that is why.
    assertRegularSync(file, path)
    throw error
  } finally {
    closeSync(file)
  }
}

function parseHeader(line: string, sessionFolder: string): SessionHeader {
  const header = safeJsonParse(expandSessionPath(line, sessionFolder)) as SessionHeader | null
  if (typeof header?.id !== 'string') throw new Error('The first line is not a session header')
  return normalizeSessionHeader(header)
}

/**
 * Null for a file that is missing, or holds no session. Raises for one that can't be read at the moment: taken for empty,
 * it would be written over.
 */
export function readSessionJsonl(path: string): StoredSession | null {
  const text = readTextIfPresent(path)
  if (text === undefined) return null
  try {
    const folder = dirname(path)
    const [first, ...rest] = text.split('\n').filter(Boolean)
    if (first === undefined) return null
    const header = parseHeader(first, folder)
    const session: StoredSession = {
      ...pickSessionFields(header),
      workspaceRootPath: expandPath(header.workspaceRootPath ?? dirname(dirname(folder))),
      messages: parseMessagesResilient(rest.map((line) => expandSessionPath(line, folder))),
      tokenUsage: header.tokenUsage ?? { ...EMPTY_TOKEN_USAGE },
    }
    if (header.workingDirectory) session.workingDirectory = expandPath(header.workingDirectory)
    const sdkCwd = header.sdkCwd ? expandPath(header.sdkCwd) : session.workingDirectory
    if (sdkCwd) session.sdkCwd = sdkCwd
    for (const former of session.formerFolders ?? []) former.path = expandPath(former.path)
    return session
  } catch (error) {
    debug('[jsonl] Failed to read session:', path, error)
    return null
  }
}

/** A damaged line costs its own message only. */
function parseMessagesResilient(lines: readonly string[]): StoredMessage[] {
  return lines.flatMap((line) => {
    try {
      const message: unknown = JSON.parse(line)
      if (!isRecord(message) || !isText(message.id) || !isText(message.type)) return []
      const { content = '' } = message
      if (typeof content !== 'string') message.content = JSON.stringify(content)
      return [message as unknown as StoredMessage]
    } catch {
      debug('[jsonl] Skipping corrupted message line (truncated?):', line.slice(0, 100))
      return []
    }
  })
}

/**
 * A long session is stringified by the batch: one text of many megabytes takes nearly twice the time, and who writes
 * it lets others have their turn between two pieces.
 */
const BATCH_SIZE = 64

/** The file's content, in pieces. */
export function* formatSessionFile(
  header: SessionHeader,
  messages: readonly StoredMessage[],
  sessionFolder: string,
): Generator<Buffer> {
  const records = [header, ...messages]
  for (let start = 0; start < records.length; start += BATCH_SIZE) {
    const lines = records.slice(start, start + BATCH_SIZE).map((record) => `${JSON.stringify(record)}\n`)
    yield Buffer.from(makeSessionPathPortable(lines.join(''), sessionFolder))
  }
}

/** Only for a session that the persistence queue is not writing: see `SessionPersistenceQueue` for live ones. */
export function writeSessionJsonl(path: string, session: StoredSession): void {
  const header = createSessionHeader(session)
  const content = Buffer.concat([...formatSessionFile(header, session.messages, dirname(path))])
  if (!requireSessionHeader(path)) setDamagedFileAside(path)
  atomicWriteFileSync(path, content)
}

/** Called before another file takes the place of one that no reader could make sense of. */
export function setDamagedFileAside(path: string): void {
  if (existsSync(path)) setDamagedAside(path)
}
