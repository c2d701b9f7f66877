import { errorText } from '@lumet/core/error-text'
import {
  KNOWLEDGE_BASE,
  type KbCitationRef,
  type KbCitationSummary,
  type SetKbCitationsResult,
} from '@lumet/shared/protocol/contracts/knowledge-base'
import type { RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import {
  composeCitationBlock,
  getSessionCitations,
  setSessionCitations,
  type KbCitation,
} from '../../warehouse/citations'
import { resolveCitations, type ResolvedCitations } from '../../warehouse/resolve-citations'
import { callKbTool } from '../../warehouse/warehouse-calls'
import type { HandlerDeps } from '../handler-deps'
import { registerHandlers } from '../register-handlers'

/** What pages may ask of the warehouse server. */
const KB_TOOLS = new Set([
  'kb_list_bases',
  'kb_create_base',
  'kb_delete_base',
  'kb_set_base_datasource_keys',
  'kb_list_documents',
  'kb_list_chunks',
  'kb_set_chunk_status',
  'kb_delete_document',
  'kb_add_document',
  'kb_add_document_from_file',
  'kb_add_document_from_url',
  'kb_refetch_document',
  'kb_search',
])

const listChunks = (documentId: string) => callKbTool('kb_list_chunks', { document_id: documentId })

const summarise = ({ base, doc, chunk, content, ref }: KbCitation): KbCitationSummary => ({
  base,
  doc,
  chunk,
  chars: content.length,
  ref,
})

export function registerTavrelKnowledgeBaseHandlers(
  server: RpcServer,
  { sessionManager }: Pick<HandlerDeps, 'sessionManager'>,
): void {
  /** By session, the latest list that a page sent: an earlier one that takes longer to read must not replace it. */
  const latest = new Map<string, KbCitationRef[]>()

  async function pin(sessionId: string, refs: KbCitationRef[]): Promise<SetKbCitationsResult> {
    latest.set(sessionId, refs)
    let resolved: ResolvedCitations
    try {
      resolved = await resolveCitations(refs, listChunks)
    } catch (error) {
      if (latest.get(sessionId) === refs) latest.delete(sessionId)
      return { success: false, error: errorText(error) }
    }
    const { citations, missing } = resolved
    const { dropped } = composeCitationBlock(citations)
    const answer = { success: true, citations: citations.map(summarise), missing, dropped } as const
    if (latest.get(sessionId) !== refs) return { ...answer, applied: false }
    latest.delete(sessionId)
    setSessionCitations(sessionId, citations)
    return { ...answer, applied: sessionManager.applyTavrelSessionContext(sessionId) }
  }

  registerHandlers(server, KNOWLEDGE_BASE, {
    callTavrelKbTool: (_ctx, tool, args) =>
      KB_TOOLS.has(tool)
        ? callKbTool(tool, args ?? {})
        : { success: false, error: `Unknown knowledge-base tool: ${tool}` },
    setTavrelKbSessionCitations: (_ctx, sessionId, refs) =>
      sessionId
        ? pin(sessionId, Array.isArray(refs) ? refs : [])
        : { success: false, error: 'sessionId is required' },
    getTavrelKbSessionCitations: (_ctx, sessionId) => ({
      success: true,
      citations: getSessionCitations(sessionId).map(summarise),
    }),
  })
}
