import { useEffect, useState } from 'react'
import { searchLog } from '@/lib/logging/renderer-log'
import type { ContentSearchResults } from '@/navigation/session-search'

const SEARCH_DELAY_MS = 100

interface ContentSearch {
  results: ContentSearchResults
  isSearching: boolean
  /** The server can't search messages. */
  isUnavailable: boolean
}

const IDLE: ContentSearch = { results: new Map(), isSearching: false, isUnavailable: false }

/**
 * Searches the messages of a workspace on its server, shortly after the last change of the text or of `sessions`, which
 * names those that are there and at work.
 */
export function useContentSearch(
  workspaceId: string | null,
  query: string | null,
  sessions: string,
): ContentSearch {
  const [search, setSearch] = useState(IDLE)
  useEffect(() => {
    if (!workspaceId || query === null) return setSearch(IDLE)
    let isCurrent = true
    // The results of the last text stay until the new ones come: the list does not flicker.
    setSearch((last) => ({ ...last, isSearching: true }))
    const timer = setTimeout(() => {
      void searchMessages(workspaceId, query).then((found) => isCurrent && setSearch(found))
    }, SEARCH_DELAY_MS)
    return () => {
      isCurrent = false
      clearTimeout(timer)
    }
  }, [workspaceId, query, sessions])
  return search
}

async function searchMessages(workspaceId: string, query: string): Promise<ContentSearch> {
  // Page and server log under the same id.
  const searchId = Date.now().toString(36)
  const start = performance.now()
  searchLog.info('ipc:call', { searchId, query })
  try {
    const found = await window.desktopApi.searchSessionContent(workspaceId, query, searchId)
    const durationMs = Math.round(performance.now() - start)
    searchLog.info('ipc:received', { searchId, durationMs, sessions: found.length })
    const results = found.map(
      ({ sessionId, matchCount, matches }) =>
        [sessionId, { matchCount, snippet: matches[0]?.snippet ?? '' }] as const,
    )
    return { ...IDLE, results: new Map(results) }
  } catch (error) {
    const isUnavailable = /SearchUnavailableError|ripgrep/.test(String(error))
    searchLog[isUnavailable ? 'warn' : 'error']('The content search failed:', searchId, error)
    return { ...IDLE, isUnavailable }
  }
}
