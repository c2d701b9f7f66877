import { readTextPattern } from '@lumet/core/read-text-pattern'
import { spawn, type ChildProcess } from 'node:child_process'
import { existsSync } from 'node:fs'
import { basename, dirname } from 'node:path'
import { getTranscriptPath } from '@lumet/shared/dadud/engine-transcript'
import type { SessionSearchResult } from '@lumet/shared/protocol/session-requests'
import { endWithApp } from '@lumet/shared/utils/end-with-app'
import type { PlatformLogger } from '../runtime/platform-services'
import { buildSearchPattern, extractSnippet, parseRipgrepLine, readMessage } from './search-matches'

export interface SessionSearchOptions {
  /** Where the sessions' own files lie. */
  sessionsDir: string
  /** The sessions whose text the agent engine keeps: engine session id to session id. */
  engineSessions: ReadonlyMap<string, string>
  ripgrepPath: string | undefined
  log: PlatformLogger
  timeout?: number
  maxMatchesPerSession?: number
  maxSessions?: number
  ignoreCase?: boolean
  /** Marks the log lines. */
  searchId?: string
  /** Who searches. */
  clientId?: string
}

export class SearchUnavailableError extends Error {
  override name = 'SearchUnavailableError'
}

const MAX_COUNTED = 10

/** A slow drive takes a while with the chats of a year, and what was not read would look as if nobody had said it. */
const MAX_DURATION_MS = 2 * 60_000

const runningSearches = new Map<string, ChildProcess>()

/**
 * Finds the sessions in whose messages the text stands, those with most matches first. A client has one search at a
 * time: a new one stops its last, which then gives what it has found so far.
 */
export async function searchSessions(
  query: string,
  options: SessionSearchOptions,
): Promise<SessionSearchResult[]> {
  if (!query.trim()) return []
  const {
    sessionsDir,
    ripgrepPath,
    log,
    timeout = MAX_DURATION_MS,
    maxSessions = 50,
    ignoreCase = true,
  } = options
  const { searchId = Date.now().toString(36), clientId = '' } = options
  if (!ripgrepPath || !existsSync(ripgrepPath)) {
    throw new SearchUnavailableError(`ripgrep binary not found: ${ripgrepPath ?? 'unknown'}`)
  }
  const startTime = Date.now()
  log.info('ripgrep:start', { searchId, query })
  const folders = [sessionsDir, dirname(getTranscriptPath('any'))].filter(existsSync)
  if (folders.length === 0) return []

  runningSearches.get(clientId)?.kill()
  const child = spawn(
    ripgrepPath,
    [
      '--json',
      ...['-g', '**/session.jsonl', '-g', '**/sessions/*.jsonl'],
      // The user's own settings and ignore files are meant for other searches.
      ...['--no-config', '--no-ignore'],
      ...(ignoreCase ? ['-i'] : []),
      ...['-f', '-', '--', ...folders],
    ],
    { stdio: 'pipe' },
  )
  endWithApp(child)
  // Other users of the machine can read the arguments of each program.
  child.stdin.on('error', () => {})
  child.stdin.end(buildSearchPattern(query))
  runningSearches.set(clientId, child)
  const timer = setTimeout(() => {
    log.warn('Search timed out after', timeout, 'ms')
    child.kill()
  }, timeout)

  const hits = collectHits(query, options)
  readLines(child.stdout, (line) => {
    try {
      hits.add(line)
    } catch (error) {
      log.debug('Failed to parse ripgrep output:', error)
    }
  })
  child.stderr.on('data', (text: Buffer) => log.warn('ripgrep stderr:', text.toString()))
  await new Promise<void>((resolve) => {
    child.on('close', () => resolve())
    child.on('error', (error) => {
      log.error('ripgrep error:', error)
      resolve()
    })
  })
  clearTimeout(timer)
  if (runningSearches.get(clientId) === child) runningSearches.delete(clientId)
  const results = hits.ranked()
  log.info('ripgrep:complete', {
    searchId,
    durationMs: Date.now() - startTime,
    totalSessions: results.length,
    returnedSessions: Math.min(results.length, maxSessions),
  })
  return results
}

function collectHits(query: string, options: SessionSearchOptions) {
  const { engineSessions, maxMatchesPerSession = 3, maxSessions = 50, ignoreCase = true } = options
  const wanted = new RegExp(readTextPattern(query), ignoreCase ? 'iu' : 'u')
  const results = new Map<string, SessionSearchResult>()
  const counted = new Set<string>()

  const sessionOf = (path: string, lineNumber: number): string | undefined => {
    const [name, folder] = [basename(path), basename(dirname(path))]
    if (name !== 'session.jsonl') return engineSessions.get(decodeURIComponent(basename(name, '.jsonl')))
    // The first line describes the session.
    return lineNumber === 1 ? undefined : folder
  }

  return {
    add(output: string): void {
      const match = parseRipgrepLine(output)
      // Attached files are no text that somebody wrote, and slow to look through.
      if (!match || match.line.includes(';base64,')) return
      const { path, lineNumber, line } = match
      const sessionId = sessionOf(path, lineNumber)
      // Ripgrep can't count them: most lines may be tool calls that name the text, too.
      if (sessionId === undefined || results.get(sessionId)?.matchCount === MAX_COUNTED) return
      const { id, text } = readMessage(line)
      const found = wanted.exec(text)
      if (!found || (id !== undefined && counted.has(`${sessionId}/${id}`))) return
      counted.add(`${sessionId}/${id}`)

      const result = results.get(sessionId) ?? { sessionId, matchCount: 0, matches: [] }
      results.set(sessionId, result)
      result.matchCount++
      if (results.size > maxSessions || result.matches.length >= maxMatchesPerSession) return
      result.matches.push({
        sessionId,
        lineNumber,
        snippet: extractSnippet(text, found.index),
        matchText: found[0],
      })
    },
    ranked: () => [...results.values()].sort((a, b) => b.matchCount - a.matchCount),
  }
}

/** Splits at line feeds alone: other line separators may stand within JSON. */
function readLines(stream: NodeJS.ReadableStream, onLine: (line: string) => void): void {
  let rest = ''
  stream.setEncoding('utf8')
  stream.on('data', (text: string) => {
    const lines = (rest + text).split('\n')
    rest = lines.pop()!
    lines.forEach(onLine)
  })
}
