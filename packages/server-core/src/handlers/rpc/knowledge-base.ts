/*
 * Passes knowledge-base tool calls on to the warehouse and keeps the list of citations that is
 * pinned to a session. Tools are sorted by name: reading ones go straight through, changing ones
 * are announced to the other clients, and adding ones also run only once for a repeated request.
 * Pinning resolves its references asynchronously, so the resolutions under way are kept in a
 * shared set, where a later list marks the earlier ones as replaced and a reader waits for them to
 * end.
 */
import { errorText } from '@lumet/core/error-text'
import {
  KNOWLEDGE_BASE,
  type KbCitationRef,
  type KbCitationSummary,
  type SetKbCitationsResult,
} from '@lumet/shared/protocol/contracts/knowledge-base'
import type { RequestContext, RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { basename } from 'node:path'
import {
  composeCitationBlock,
  getSessionCitations,
  setSessionCitations,
  type KbCitation,
} from '../../warehouse/citations'
import { viewKnowledge } from '../../warehouse/knowledge-view'
import { resolveCitations } from '../../warehouse/resolve-citations'
import { callKbTool } from '../../warehouse/warehouse-calls'
import type { HandlerDeps } from '../handler-deps'
import { makeOnce } from '../../transport/make-once'
import { registerHandlers } from '../register-handlers'

const READING_TOOLS = new Set(['kb_list_bases', 'kb_list_documents', 'kb_list_chunks', 'kb_search'])
/**
 * A tool that is neither here nor among the reading ones is refused as unknown, so a new one has
 * to be entered in one of the two sets.
 */
const CHANGING_TOOLS = new Set([
  'kb_create_base',
  'kb_delete_base',
  'kb_set_base_datasource_keys',
  'kb_set_chunk_status',
  'kb_delete_document',
  'kb_add_document',
  'kb_add_document_from_file',
  'kb_add_document_from_url',
  'kb_refetch_document',
])

/** Asked for again after a cut line, they would add the same once more. The others are to happen whenever they are asked for. */
const ADDING_TOOLS = new Set([
  'kb_create_base',
  'kb_add_document',
  'kb_add_document_from_file',
  'kb_add_document_from_url',
])

/**
 * Clients get the length of the cited text instead of the text itself.
 */
const summarise = ({ base, doc, chunk, content, ref }: KbCitation): KbCitationSummary => ({
  base,
  doc,
  chunk,
  chars: content.length,
  ref,
})

/**
 * One resolution under way. A later pin of the same session sets isReplaced from outside; end
 * settles with the resolution but never rejects, so waiting for it cannot fail.
 */
interface Reading {
  sessionId: string
  isReplaced: boolean
  end: Promise<unknown>
}

export function registerTavrelKnowledgeBaseHandlers(
  server: RpcServer,
  { sessionManager }: Pick<HandlerDeps, 'sessionManager'>,
): void {
  /** An earlier list of a session, that takes longer to read, must not replace a later one. */
  const readings = new Set<Reading>()
  // The session may take a new id meanwhile, and be known by both.
  const folderOf = (sessionId: string) => sessionManager.getSessionPath(sessionId)
  // Folders are compared instead of ids, and looked up anew each time, so a reading begun under
  // the old id is also found under the new one.
  const readingsOf = (sessionId: string) =>
    [...readings].filter((each) => folderOf(each.sessionId) === folderOf(sessionId))

  async function pin(
    { clientId }: RequestContext,
    sessionId: string,
    refs: KbCitationRef[],
  ): Promise<SetKbCitationsResult> {
    const home = folderOf(sessionId)
    if (!home) return { success: false, error: `Session not found: ${sessionId}` }
    // This must happen before the new reading joins the set, or it would mark itself. There is no
    // await from here to the add, so no other pin can slip in between.
    for (const earlier of readingsOf(sessionId)) earlier.isReplaced = true
    const knowledge = viewKnowledge(sessionManager.getSessionDataSource(sessionId))
    const resolving = resolveCitations(refs, knowledge, getSessionCitations(home))
    const reading: Reading = { sessionId, isReplaced: false, end: resolving.catch(() => {}) }
    readings.add(reading)
    try {
      const { citations, missing } = await resolving
      // The block is composed only to learn which citations it drops; its text is not used here.
      const { dropped } = composeCitationBlock(citations)
      const answer = { success: true, citations: citations.map(summarise), missing, dropped } as const
      // Looked up again, since the session may have moved or gone during the await. A replaced
      // list is still answered in full, but with applied false and without being stored.
      const folder = folderOf(sessionId)
      if (reading.isReplaced || !folder) return { ...answer, applied: false }
      setSessionCitations(folder, citations)
      const others = { to: 'all', exclude: clientId } as const
      // The others get the name of the present folder, as the id that the caller sent may be out
      // of date.
      server.push(KNOWLEDGE_BASE.onTavrelKbSessionCitationsChanged, others, basename(folder))
      return { ...answer, applied: sessionManager.applyTavrelSessionContext(sessionId) }
    } catch (error) {
      return { success: false, error: errorText(error) }
    } finally {
      readings.delete(reading)
    }
  }

  const change = async ({ clientId }: RequestContext, tool: string, args: Record<string, unknown>) => {
    const answer = await callKbTool(tool, args)
    // The caller knows of its own changes.
    server.push(KNOWLEDGE_BASE.onTavrelKbChanged, { to: 'all', exclude: clientId })
    return answer
  }
  // Made once at registration and shared by the adding tools, so that it still knows an earlier
  // request when the same one comes again.
  const add = makeOnce(change)

  registerHandlers(server, KNOWLEDGE_BASE, {
    callTavrelKbTool: async (ctx, tool, args) => {
      if (READING_TOOLS.has(tool)) return callKbTool(tool, args ?? {})
      if (!CHANGING_TOOLS.has(tool)) {
        return { success: false, error: `Unknown knowledge-base tool: ${tool}` }
      }
      return (ADDING_TOOLS.has(tool) ? add : change)(ctx, tool, args ?? {})
    },
    setTavrelKbSessionCitations: (ctx, sessionId, refs) =>
      sessionId
        ? pin(ctx, sessionId, Array.isArray(refs) ? refs : [])
        : { success: false, error: 'sessionId is required' },
    getTavrelKbSessionCitations: async (_ctx, sessionId) => {
      // Else a chat that opens now would show the list before.
      await Promise.all(readingsOf(sessionId).map(({ end }) => end))
      // Looked up only after the wait, during which the session may have taken a new id.
      const folder = folderOf(sessionId)
      return { success: true, citations: folder ? getSessionCitations(folder).map(summarise) : [] }
    },
  })
}
