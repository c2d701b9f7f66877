import { useState } from 'react'
import { toast } from 'sonner'
import { kb, type KbSearchResult } from '@/lib/warehouse/kb-tools'

const MOST_HITS = 8

/** A search as the agent does it. What it found belongs to one load of the base, and is forgotten with the next. */
export function useRecallSearch(baseId: string, load: string) {
  const [query, setQuery] = useState('')
  const [isLimited, setLimited] = useState(false)
  const [isSearching, setIsSearching] = useState(false)
  const [found, setFound] = useState<{ load: string; result: KbSearchResult | undefined }>()

  const run = async () => {
    if (!query.trim() || isSearching) return
    setIsSearching(true)
    const args = { query: query.trim(), limit: MOST_HITS, ...(isLimited && { base_id: baseId }) }
    const answer = await kb<KbSearchResult | undefined>('kb_search', args)
    setIsSearching(false)
    if (answer.error !== undefined) toast.error(answer.error)
    else setFound({ load, result: answer.data })
  }
  return {
    query,
    setQuery,
    isLimited,
    setLimited,
    isSearching,
    result: found?.load === load ? found.result : undefined,
    run,
  }
}

export type RecallSearch = ReturnType<typeof useRecallSearch>
