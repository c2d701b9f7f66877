/*
 * Lists the documents of a base in pieces, with their tags, source and number of passages.
 * Pressing a row opens its passages below it and closes the row that was open before. Fetching a
 * web page again and deleting a document go through the change function handed in, which is passed
 * on to the open passages too, so they share one busy state. Deleting is asked about first, in one
 * dialog for the whole list.
 */
import { IconButton } from '@lumet/ui/controls/IconButton'
import { ChevronRight, RefreshCw, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { EntityListBadge } from '@/components/entity-list/EntityListBadge'
import { ListChunk, toChunks } from '@/components/entity-list/ListChunk'
import { ConfirmDialog } from '@/components/ui/ConfirmDialog'
import { describeChunks, type KbAdded, type KbDocument } from '@/lib/warehouse/kb-tools'
import { DocumentChunks } from './DocumentChunks'
import { parseTags } from './document-tags'
import type { KbChanges } from './use-kb-change'

/**
 * Further tags are left out without a sign that there are more.
 */
const SHOWN_TAGS = 3
/** A base may hold thousands of documents; only the pieces near the view are drawn. */
const CHUNK_SIZE = 25
/**
 * The guessed height of a closed row: a piece of 25 rows counts as 1750, a last one of 10 as 700.
 */
const ROW_HEIGHT = 70

export interface DocumentListProps {
  documents: KbDocument[]
  /** Those of the product can only be read. */
  isReadOnly: boolean
  /**
   * Must be the same object for the list and the passages, or one could start a change while the
   * other is busy.
   */
  changes: KbChanges
}

/** The documents of a knowledge base, one of which shows its passages. */
export function DocumentList({ documents, isReadOnly, changes }: DocumentListProps) {
  const { t } = useTranslation()
  // The id of the one open document, or empty when none is open.
  const [expandedId, setExpandedId] = useState('')
  // The whole document and not its id, as the question names its title and its number of passages.
  // While it is set, the dialog is shown.
  const [deleted, setDeleted] = useState<KbDocument>()
  const { isBusy, change } = changes

  // The server is told just the id; it answers with the new passages, which are counted in the
  // message.
  const refetch = ({ id, title }: KbDocument) =>
    change<KbAdded>(
      'kb_refetch_document',
      { document_id: id },
      (data) => `已重抓「${title}」，${describeChunks(data)}`,
    )
  const remove = ({ id }: KbDocument) => {
    // The question goes at once, without waiting for the answer, so it can't be confirmed a second
    // time.
    setDeleted(undefined)
    void change('kb_delete_document', { document_id: id }, () => '文档已删除')
  }
  // The title button covers the row by means of its pseudo-element. The icon buttons are therefore
  // positioned as relative: they come later in the row and so lie above that layer. Without it,
  // pressing them would open the row instead.
  const renderDocument = (document: KbDocument) => {
    const { id, title, source, chunks, verified_at: verifiedAt } = document
    const isExpanded = id === expandedId
    return (
      <li key={id} className="rounded-lg border border-border">
        <div className="relative flex flex-wrap items-center gap-1.5 rounded-lg py-1.5 pr-2 pl-1.5 hover:bg-foreground/3">
          <button
            type="button"
            aria-expanded={isExpanded}
            onClick={() => setExpandedId(isExpanded ? '' : id)}
            // The whole row can be pressed.
            className="group flex min-w-40 flex-1 items-center gap-1.5 rounded-md p-1 text-left text-sm font-medium after:absolute after:inset-0"
          >
            <ChevronRight className="size-3.5 shrink-0 text-muted-foreground transition-transform group-aria-expanded:rotate-90" />
            <span className="truncate">{title}</span>
          </button>
          <span className="shrink-0 text-xs text-muted-foreground tabular-nums">{chunks} 分段</span>
          {verifiedAt && <EntityListBadge>核对 {verifiedAt}</EntityListBadge>}
          {parseTags(document.tags)
            .slice(0, SHOWN_TAGS)
            .map((tag, place) => (
              <EntityListBadge key={place}>{tag}</EntityListBadge>
            ))}
          {document.doc_kind === 'url' && (
            <>
              <EntityListBadge>URL</EntityListBadge>
              {!isReadOnly && (
                <IconButton
                  icon={RefreshCw}
                  label="重新抓取来源 URL 并替换分段"
                  of={document.title}
                  className="relative"
                  disabled={isBusy}
                  onClick={() => void refetch(document)}
                />
              )}
            </>
          )}
          {!isReadOnly && (
            <IconButton
              icon={Trash2}
              label={t('common.delete')}
              of={document.title}
              className="relative"
              onClick={() => setDeleted(document)}
            />
          )}
        </div>
        {source && <p className="px-8 pb-2 text-xs wrap-anywhere text-muted-foreground">来源：{source}</p>}
        {isExpanded && <DocumentChunks documentId={id} isReadOnly={isReadOnly} changes={changes} />}
      </li>
    )
  }
  // The first piece is drawn from the start. The one with the open document is kept too, since
  // drawing it anew would load the passages again, and its height is far from the guess.
  return (
    <ul className="flex flex-col gap-2">
      {toChunks(documents, CHUNK_SIZE).map((chunk, place) => (
        <ListChunk
          key={place}
          estimatedHeight={chunk.length * ROW_HEIGHT}
          isKept={place === 0 || chunk.some(({ id }) => id === expandedId)}
        >
          {() => (
            <div role="presentation" className="flex flex-col gap-2">
              {chunk.map(renderDocument)}
            </div>
          )}
        </ListChunk>
      ))}
      {deleted && (
        <ConfirmDialog
          open
          questionLang="zh-CN"
          question={`删除文档「${deleted.title}」及其 ${deleted.chunks} 个分段？此操作不可撤销。`}
          action={t('common.delete')}
          onConfirm={() => remove(deleted)}
          onCancel={() => setDeleted(undefined)}
        />
      )}
    </ul>
  )
}
