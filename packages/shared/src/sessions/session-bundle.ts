import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { isRecord } from '@lumet/core/is-record'
import { debug } from '@lumet/core/scoped-logger'
import type { BundleFile } from '../utils/bundle-file'
import { collectDirectoryFiles, MAX_BUNDLE_SIZE_BYTES, measureDirectoryFiles } from '../utils/bundle-files'
import { isText } from '../utils/field-checks'
import { safeJsonParse } from '../utils/json-files'
import { isLink } from '../utils/path-containment'
import type { StoredMessage } from './message-types'
import {
  expandSessionPath,
  makeSessionPathPortable,
  readFirstLine,
  readSessionJsonl,
  requireSessionHeader,
} from './session-file'
import { getSessionFilePath, getSessionPath, SHOWN_FILES_FOLDER } from './session-folders'
import type { SessionBundle, SessionHeader, StoredSession } from './session-types'

const SIDE_FILES = {
  skipDirs: new Set(['tmp']),
  skipFiles: new Set(['session.jsonl', 'session.jsonl.tmp']),
}

/**
 * Null when the session can't be read or is too large. `loaded` is the session as its manager holds it: the file of
 * one whose transcript the agent engine keeps has neither messages nor name nor times. What was said may
 * name the session's files by any of its `folders`.
 */
export function serializeSession(
  workspaceRoot: string,
  sessionId: string,
  loaded?: Pick<
    StoredSession,
    'name' | 'createdAt' | 'lastUsedAt' | 'lastMessageAt' | 'messages' | 'tokenUsage'
  >,
  folders: readonly string[] = [getSessionPath(workspaceRoot, sessionId)],
): SessionBundle | null {
  const folder = getSessionPath(workspaceRoot, sessionId)
  const path = getSessionFilePath(workspaceRoot, sessionId)
  if (!existsSync(path)) {
    debug('[bundle] Session file not found:', path)
    return null
  }
  const known = requireSessionHeader(path) && (loaded ?? readSessionJsonl(path))
  if (!known) {
    debug('[bundle] Failed to parse session JSONL:', path)
    return null
  }
  const total = measureDirectoryFiles(folder, SIDE_FILES)
  if (total > MAX_BUNDLE_SIZE_BYTES) {
    debug(`[bundle] Session exceeds max bundle size: ${total} bytes > ${MAX_BUNDLE_SIZE_BYTES} bytes`)
    return null
  }
  const firstLine = readFirstLine(path)
  if (!firstLine) return null
  const header = { ...(safeJsonParse(firstLine) as SessionHeader), id: sessionId }
  if (loaded) {
    const { name, createdAt, lastUsedAt, lastMessageAt, tokenUsage } = loaded
    Object.assign(header, { name, createdAt, lastUsedAt, lastMessageAt, tokenUsage })
  }
  return {
    version: 1,
    session: {
      header,
      messages: rewriteJson(known.messages, (json) => makePathsPortable(json, folders)),
    },
    files: [
      ...collectDirectoryFiles(folder, SIDE_FILES),
      ...collectShownFiles(folder, total, known.messages),
    ],
  }
}

/**
 * Those that the conversation still shows: nobody would know that others go along. Rather without them than not at all: what
 * they are copies of goes along as it is now.
 */
function collectShownFiles(
  sessionFolder: string,
  otherBytes: number,
  messages: readonly StoredMessage[],
): BundleFile[] {
  const folder = join(sessionFolder, SHOWN_FILES_FOLDER)
  // Who prepared the chat may have put one there, to get other files with it.
  if (isLink(folder)) return []
  if (otherBytes + measureDirectoryFiles(folder) > MAX_BUNDLE_SIZE_BYTES) return []
  const shown = new Set(messages.flatMap(({ shownFiles = [] }) => shownFiles.map(({ copy }) => copy)))
  return collectDirectoryFiles(folder)
    .map((file) => ({ ...file, relativePath: `${SHOWN_FILES_FOLDER}/${file.relativePath}` }))
    .filter(({ relativePath }) => shown.has(relativePath))
}

export const makePathsPortable = (json: string, folders: readonly string[]): string =>
  folders.reduce((text, folder) => makeSessionPathPortable(text, folder), json)

/** For the importer, which gives the session a folder of its own. */
export function expandBundleMessages(
  messages: readonly StoredMessage[],
  sessionFolder: string,
): StoredMessage[] {
  return rewriteJson(messages, (json) => expandSessionPath(json, sessionFolder))
}

/** Few messages change. One text of them all would take several times as long, while nobody else has a turn. */
function rewriteJson(messages: readonly StoredMessage[], rewrite: (json: string) => string): StoredMessage[] {
  return messages.map((message) => {
    const json = JSON.stringify(message)
    const rewritten = rewrite(json)
    return rewritten === json ? message : (JSON.parse(rewritten) as StoredMessage)
  })
}

/** The shape alone: each file is checked when it is restored, and so are the fields of the header and the messages. */
export function validateBundle(value: unknown): value is SessionBundle {
  const bundle = value as SessionBundle | null | undefined
  const header = bundle?.session?.header as SessionHeader | null | undefined
  return (
    bundle?.version === 1 &&
    Array.isArray(bundle.session.messages) &&
    bundle.session.messages.every(
      (message: unknown) =>
        isRecord(message) && isText(message.id) && isText(message.type) && isText(message.content ?? ''),
    ) &&
    typeof header?.id === 'string' &&
    typeof header.createdAt === 'number' &&
    Array.isArray(bundle.files)
  )
}
