import type { KbCitationSummary } from '@lumet/shared/protocol/contracts/knowledge-base'
import { useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'

const MAX_HITS = 20

/** As the warehouse's search tool gives it. */
export interface PickerHit {
  chunk_id: string
  base_name: string
  document_id: string
  title: string
  heading_path?: string
  snippet?: string
}

interface PickerResult {
  mode?: string
  hits?: PickerHit[]
}

interface Found {
  /** In what the data source of that id may see; in all knowledge bases without one. */
  scopeId?: string
  mode: string
  hits: PickerHit[]
}

const NOTHING: Found = { mode: '', hits: [] }

/** The last search and what it found. It outlives the dialog that shows it. */
export function useKbSearch() {
  const { t } = useTranslation()
  const [query, setQuery] = useState('')
  const [found, setFound] = useState(NOTHING)
  const [isSearching, setSearching] = useState(false)
  const latest = useRef(0)

  const search = async (scopeId?: string) => {
    if (!query.trim()) return
    const number = ++latest.current
    setSearching(true)
    const args = { query: query.trim(), limit: MAX_HITS, ...(scopeId && { data_source_id: scopeId }) }
    const answer = await window.desktopApi
      .callTavrelKbTool('kb_search', args)
      .catch((error: unknown) => ({ success: false as const, error: String(error) }))
    if (number !== latest.current) return
    setSearching(false)
    if (!answer.success) {
      toast.error(answer.error || t('kbCitations.searchFailed'))
      return
    }
    const { mode = '', hits = [] } = answer.data as PickerResult
    setFound({ scopeId, mode, hits })
  }
  return { query, setQuery, found, isSearching, search }
}

export type KbSearch = ReturnType<typeof useKbSearch>

export const toCitation = (hit: PickerHit): KbCitationSummary => ({
  base: hit.base_name,
  doc: hit.title,
  chunk: hit.heading_path || hit.chunk_id,
  chars: hit.snippet?.length ?? 0,
  ref: {
    baseName: hit.base_name,
    documentId: hit.document_id,
    docTitle: hit.title,
    chunkId: hit.chunk_id,
    chunkHeading: hit.heading_path,
  },
})
