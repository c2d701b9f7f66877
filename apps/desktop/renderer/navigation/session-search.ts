import { asSearched } from '@lumet/core/plain-signs'
import type { SessionMeta } from '@/atoms/session-meta'
import { getSessionTitle } from '@/lib/sessions/session-title'

/** More would be scrolled through, not read. */
export const MAX_SEARCH_RESULTS = 100

export interface ContentSearchResult {
  matchCount: number
  /** Around the first match. */
  snippet: string
}
export type ContentSearchResults = ReadonlyMap<string, ContentSearchResult>

export interface RankedSessions {
  /** Those that the list would show without a search, and the others. */
  matching: SessionMeta[]
  others: SessionMeta[]
  hasMore: boolean
}

/** The sessions with the text in their title or their messages: first those with the best title, then by matches. */
export function rankSearchResults(
  sessions: readonly SessionMeta[],
  query: string,
  contentResults: ContentSearchResults,
  isListed: (session: SessionMeta) => boolean,
): RankedSessions {
  const text = asSearched(query.trim())
  const found = sessions.flatMap((session) => {
    const score = scoreTitle(asSearched(getSessionTitle(session)), text)
    const matchCount = contentResults.get(session.id)?.matchCount ?? 0
    return score > 0 || matchCount > 0 ? [{ session, score, matchCount }] : []
  })
  const shown = found
    .sort((a, b) => b.score - a.score || b.matchCount - a.matchCount)
    .slice(0, MAX_SEARCH_RESULTS)
    .map(({ session }) => session)
  return {
    matching: shown.filter(isListed),
    others: shown.filter((session) => !isListed(session)),
    hasMore: found.length > MAX_SEARCH_RESULTS,
  }
}

/** Best when the title begins with the text, then when a word does. */
function scoreTitle(title: string, text: string): number {
  const place = text ? title.indexOf(text) : -1
  if (place <= 0) return place + 1 && (title === text ? 4 : 3)
  return /[\p{L}\p{N}]/u.test(title[place - 1]!) ? 1 : 2
}
