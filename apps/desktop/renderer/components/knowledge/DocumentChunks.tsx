/*
 * Loads the passages of one document when it is mounted and draws them in pieces, each with its
 * number, heading, state and text. Where the base may be changed, a button switches a passage
 * between active and disabled. That goes through the change function of the caller; nothing here
 * alters the loaded list itself.
 */
import { Button } from '@lumet/ui/controls/Button'
import { cn } from '@lumet/ui/lib/cn'
import { useEffect, useState } from 'react'
import { toast } from 'sonner'
import { EntityListBadge } from '@/components/entity-list/EntityListBadge'
import { ListChunk, toChunks } from '@/components/entity-list/ListChunk'
import { kb, type KbChunk } from '@/lib/warehouse/kb-tools'
import { LoadingLine } from '@/components/warehouse/LoadingLine'
import { Passage } from './Passage'
import type { KbChanges } from './use-kb-change'

/** A book has thousands of passages; only the pieces near the view are drawn. */
const PIECE_SIZE = 20
/**
 * A guess for pieces that aren't drawn yet: a full one of 20 passages counts as 3000 high.
 */
const PASSAGE_HEIGHT = 150

export interface DocumentChunksProps {
  documentId: string
  /**
   * Leaves out the button of each passage; its state is still shown.
   */
  isReadOnly: boolean
  changes: KbChanges
}

/** The passages into which a document was split, each of which can be taken out of the search. */
export function DocumentChunks({ documentId, isReadOnly, changes }: DocumentChunksProps) {
  const { isBusy, change } = changes
  // Undefined until the answer comes, which shows the loading line. An empty list means that it
  // has come.
  const [chunks, setChunks] = useState<KbChunk[]>()
  useEffect(() => {
    // Turned off by the cleanup below, so that a late answer for a former document, or after the
    // row was closed, neither replaces the list nor shows an error.
    let isWanted = true
    void kb<KbChunk[] | undefined>('kb_list_chunks', { document_id: documentId }).then((answer) => {
      if (!isWanted) return
      if (answer.error !== undefined) toast.error(answer.error)
      // A failure, or an answer without data, becomes an empty list; otherwise the loading line
      // would stay for good.
      setChunks((answer.error === undefined && answer.data) || [])
    })
    return () => {
      isWanted = false
    }
  }, [documentId])

  const toggle = ({ id, status }: KbChunk) => {
    // Whatever isn't active becomes active, in line with the button, which offers to enable it in
    // that case.
    const next = status === 'active' ? 'disabled' : 'active'
    const told = next === 'active' ? '分段已启用' : '分段已停用（检索时不再命中）'
    void change('kb_set_chunk_status', { chunk_id: id, status: next }, () => told)
  }
  const renderPassage = (chunk: KbChunk) => {
    const isActive = chunk.status === 'active'
    return (
      <section
        key={chunk.id}
        className={cn('rounded-md bg-foreground/3 px-3 py-2 text-xs', !isActive && 'opacity-60')}
      >
        <div className="flex items-center gap-2">
          <span className="text-muted-foreground tabular-nums">#{chunk.seq}</span>
          <h2 className="min-w-0 flex-1 truncate font-medium">{chunk.heading_path || '(无标题)'}</h2>
          <EntityListBadge colorClass={isActive ? 'bg-success/10 text-success-text' : undefined}>
            {isActive ? '生效' : '已停用'}
          </EntityListBadge>
          {!isReadOnly && (
            <Button
              variant="ghost"
              size="sm"
              aria-label={`${isActive ? '停用' : '启用'} #${chunk.seq}`}
              disabled={isBusy}
              onClick={() => toggle(chunk)}
            >
              {isActive ? '停用' : '启用'}
            </Button>
          )}
        </div>
        <Passage text={chunk.content} />
      </section>
    )
  }
  return (
    <div className="flex flex-col gap-2 border-t border-border p-3">
      {!chunks && <LoadingLine />}
      {toChunks(chunks ?? [], PIECE_SIZE).map((piece, place) => (
        <ListChunk key={place} estimatedHeight={piece.length * PASSAGE_HEIGHT} isKept={place === 0}>
          {() => <div className="flex flex-col gap-2">{piece.map(renderPassage)}</div>}
        </ListChunk>
      ))}
    </div>
  )
}
