/*
 * Searches the knowledge base and lets the user pin or unpin for this chat what was found. Query
 * and results live in the search object that the caller passes in, and the pins in the session's
 * atom, so the dialog keeps neither. Submitting the form searches in the scope of the chat's data
 * source. A hit then compares itself with the pinned list, and a click on its button sends a whole
 * new list to setKbCitations.
 */
import { Button } from '@lumet/ui/controls/Button'
import { DialogContent, DialogDescription, DialogTitle } from '@lumet/ui/controls/Dialog'
import { Input } from '@lumet/ui/controls/Input'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { cn } from '@lumet/ui/lib/cn'
import { useAtomValue, useStore } from 'jotai'
import { useTranslation } from 'react-i18next'
import { kbCitationKey, kbCitationsAtomFamily } from '@/atoms/kb-citations'
import { useSessionDataSource } from '@/components/warehouse/use-session-data-source'
import { useChat } from '@/contexts/chat-context'
import { useDataSources } from '@/hooks/use-data-sources'
import type { KbHit } from '@/lib/warehouse/kb-tools'
import { setKbCitations } from '@/operations/kb-citations'
import { toCitation, type KbSearch } from './use-kb-search'

interface KbCitationDialogProps {
  workspaceId: string
  search: KbSearch
}

export function KbCitationDialog({ workspaceId, search }: KbCitationDialogProps) {
  const { t } = useTranslation()
  const { query, setQuery, isSearching } = search
  const { sessionId, fixedDataSourceId } = useChat()
  const { effectiveId } = useSessionDataSource(workspaceId, sessionId)
  // A data source fixed for the chat goes before the session's own. With neither, scopeId is
  // undefined and the search runs without a data_source_id.
  const scopeId = fixedDataSourceId ?? effectiveId
  // Until the sources are there, or if none has this id, the id itself is shown as the name.
  // Without a scope this is undefined, and the footer takes its other text.
  const scopeName = useDataSources()?.find(({ id }) => id === scopeId)?.name ?? scopeId
  // Another data source may not see what was found for the last one.
  const hits = search.found.scopeId === scopeId ? search.found.hits : []
  return (
    <DialogContent className="max-w-xl">
      <DialogTitle>{t('kbCitations.title')}</DialogTitle>
      <DialogDescription>{t('kbCitations.description')}</DialogDescription>
      <form
        className="flex gap-2"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page anew.
          event.preventDefault()
          // A blank query is turned away inside search(), so the form needs no check of its own.
          void search.search(scopeId)
        }}
      >
        <Input
          autoFocus
          value={query}
          onChange={(event) => setQuery(event.target.value)}
          placeholder={t('kbCitations.placeholder')}
          aria-label={t('kbCitations.placeholder')}
        />
        <Button type="submit" disabled={isSearching} className="min-w-20">
          {isSearching ? <Spinner /> : t('kbCitations.search')}
        </Button>
      </form>
      <ul className="flex max-h-[46vh] flex-col gap-2 overflow-y-auto">
        {hits.map((hit) => (
          <Hit key={hit.chunk_id} hit={hit} />
        ))}
        {hits.length === 0 && !isSearching && (
          <li className="py-6 text-center text-muted-foreground">{t('kbCitations.empty')}</li>
        )}
      </ul>
      <footer className="flex flex-wrap justify-between gap-x-4 text-xs text-muted-foreground">
        <span>{scopeName ? t('kbCitations.scope', { name: scopeName }) : t('kbCitations.scopeOfAll')}</span>
        {hits.length > 0 && search.found.mode && (
          <span>{t('kbCitations.mode', { mode: search.found.mode })}</span>
        )}
      </footer>
    </DialogContent>
  )
}

/**
 * Whether the passage is pinned is worked out from the session's list at each render, so a pin
 * that is removed by its chip also changes the button here.
 */
function Hit({ hit }: { hit: KbHit }) {
  const { t } = useTranslation()
  const store = useStore()
  const { sessionId } = useChat()
  const citations = useAtomValue(kbCitationsAtomFamily(sessionId))
  const citation = toCitation(hit)
  // Compared by key, because toCitation builds a new object at each render and a comparison by
  // reference would never match.
  const others = citations.filter((each) => kbCitationKey(each) !== kbCitationKey(citation))
  // With pins A and B, hit B leaves [A], and 1 < 2 means pinned; hit C leaves both, and 2 < 2 is
  // false. Unpinning then sends the others, pinning the full list with this one at its end.
  const isPinned = others.length < citations.length
  return (
    <li className={cn('rounded-lg border p-3', isPinned && 'border-accent')}>
      <div className="flex items-start gap-3">
        <div className="min-w-0 flex-1">
          <p className="truncate font-medium">{citation.chunk}</p>
          <p className="truncate text-xs text-muted-foreground">
            {hit.base_name} / {hit.title}
          </p>
        </div>
        <Button
          size="sm"
          variant={isPinned ? 'secondary' : 'outline'}
          aria-pressed={isPinned}
          onClick={() => void setKbCitations(store, sessionId, isPinned ? others : [...citations, citation])}
        >
          {t(isPinned ? 'kbCitations.unpin' : 'kbCitations.pin')}
        </Button>
      </div>
      <p className="mt-1.5 line-clamp-2 text-xs text-muted-foreground">{hit.snippet}</p>
    </li>
  )
}
