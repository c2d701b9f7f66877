/*
 * Runs the searches of the citation dialog and turns a hit into a citation. Query, results and the
 * busy flag are state, while a counter in a ref tells which answer is still wanted. The scope is
 * stored with its hits, so that the dialog can tell whether they still apply.
 */
import type { KbCitationSummary } from '@lumet/shared/protocol/contracts/knowledge-base'
import { useRef, useState } from 'react'
import { toast } from 'sonner'
import { kb, type KbHit, type KbSearchResult } from '@/lib/warehouse/kb-tools'

const MAX_HITS = 20

interface Found extends KbSearchResult {
  /** In what the data source of that id may see; in all knowledge bases without one. */
  scopeId?: string
}

const NOTHING: Found = { mode: '', hits: [] }

/** The last search and what it found. It outlives the dialog that shows it. */
export function useKbSearch() {
  const [query, setQuery] = useState('')
  const [found, setFound] = useState(NOTHING)
  const [isSearching, setSearching] = useState(false)
  const latest = useRef(0)

  const search = async (scopeId?: string) => {
    // A blank query leaves the last results as they are.
    if (!query.trim()) return
    const number = ++latest.current
    setSearching(true)
    const args = { query: query.trim(), limit: MAX_HITS, ...(scopeId && { data_source_id: scopeId }) }
    const answer = await kb<KbSearchResult>('kb_search', args)
    // If search 1 answers after search 2 began, 1 !== 2 drops it, and the busy flag stays for
    // search 2.
    if (number !== latest.current) return
    setSearching(false)
    if (answer.error !== undefined) toast.error(answer.error)
    else setFound({ ...answer.data, scopeId })
  }
  return { query, setQuery, found, isSearching, search }
}

export type KbSearch = ReturnType<typeof useKbSearch>

/**
 * An empty heading path makes the chunk id the label; ref keeps both.
 */
export const toCitation = (hit: KbHit): KbCitationSummary => ({
  base: hit.base_name,
  doc: hit.title,
  chunk: hit.heading_path || hit.chunk_id,
  chars: hit.snippet.length,
  ref: {
    baseName: hit.base_name,
    documentId: hit.document_id,
    docTitle: hit.title,
    chunkId: hit.chunk_id,
    chunkHeading: hit.heading_path,
  },
})
