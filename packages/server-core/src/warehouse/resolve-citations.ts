import { isRecord } from '@lumet/core/is-record'
import type { KbCitationRef } from '@lumet/shared/protocol/contracts/knowledge-base'
import type { KbCitation } from './citations'
import type { KnowledgeView } from './knowledge-view'

export interface ResolvedCitations {
  /** By document, in the order in which the documents first appear. */
  citations: KbCitation[]
  /** Labels of references that lead nowhere any more. */
  missing: string[]
}

/**
 * Reads the pinned passages as they are now; `before` is what the session had of them. Fails with the text of the first
 * listing that fails.
 */
export async function resolveCitations(
  refs: KbCitationRef[],
  { listChunks, state }: KnowledgeView,
  before: KbCitation[] = [],
): Promise<ResolvedCitations> {
  const citations: KbCitation[] = []
  const missing = refs
    .filter((ref) => !ref?.documentId)
    .map((ref: KbCitationRef | null) => ref?.docTitle || '(未知文档)')
  const documentIds = new Set(refs.flatMap((ref) => ref?.documentId || []))
  for (const documentId of documentIds) {
    const listing = await listChunks(documentId)
    if (!listing.success) throw new Error(listing.error)
    const chunks = Array.isArray(listing.data) ? listing.data.filter(isChunk) : []
    for (const ref of refs.filter((one) => one?.documentId === documentId)) {
      const known = before.find((each) => ref.chunkId && each.ref.chunkId === ref.chunkId)
      const chunk = findChunk(chunks, ref, known?.content)
      if (chunk) citations.push({ ...toCitation(chunk, ref, documentId), readFrom: state })
      else missing.push(`${ref.docTitle || documentId} / ${ref.chunkHeading || ref.chunkId || '(分段)'}`)
    }
  }
  return { citations, missing }
}

interface Chunk {
  id: string
  seq: number
  status: string
  heading_path?: string | null
  content: string
}

function isChunk(value: unknown): value is Chunk {
  return isRecord(value) && typeof value.content === 'string'
}

const isActive = ({ status }: Chunk) => status === 'active'

/** An edited document has new ids for its passages. One heading may have several of them, and one text several headings. */
function findChunk(
  chunks: Chunk[],
  { chunkId, chunkHeading }: KbCitationRef,
  text: string | undefined,
): Chunk | undefined {
  const ofHeading = chunks.filter((chunk) => chunkHeading && chunk.heading_path === chunkHeading)
  const findText = (text: string | undefined, among = chunks) =>
    among.find(({ content, heading_path: heading }) => content === text && heading === chunkHeading) ??
    among.find(({ content }) => content === text)
  // Of one that was gone before, no text tells which of several it was.
  const candidates = text === '' && ofHeading.length > 1 ? [] : ofHeading
  const below = chunks.filter(({ heading_path: heading }) => heading?.startsWith(`${chunkHeading} > `))
  const found =
    chunks.find(({ id }) => chunkId && id === chunkId) ??
    findText(text, [...ofHeading, ...below]) ??
    // Before the same text elsewhere: a new definition takes the heading, and the former one stands on as "GMV until 2026".
    findMostAlike(candidates, text) ??
    findText(text)
  // For a disabled one only the same words speak, not what else stands below its heading.
  return !found || isActive(found) ? found : findText(found.content, chunks.filter(isActive))
}

/** The first one, unless another has more sentences of the text. */
function findMostAlike(chunks: Chunk[], text = ''): Chunk | undefined {
  const sentences = text.split(/[\n。！？；]|[.!?;]\s/)
  const countShared = ({ content }: Chunk) =>
    sentences.reduce((sum, sentence) => sum + (content.includes(sentence) ? sentence.length : 0), 0)
  const [best] = chunks
    .map((chunk) => ({ chunk, shared: countShared(chunk) }))
    .sort((a, b) => b.shared - a.shared || Number(isActive(b.chunk)) - Number(isActive(a.chunk)))
  return best?.chunk
}

function toCitation(chunk: Chunk, ref: KbCitationRef, documentId: string): KbCitation {
  return {
    base: ref.baseName || '知识库',
    doc: ref.docTitle || documentId,
    chunk: chunk.heading_path || `分段 ${chunk.seq + 1}`,
    content: chunk.content,
    ref,
  }
}
