import { isDeepStrictEqual } from 'node:util'
import { composeCitationBlock, getSessionCitations, setSessionCitations } from './citations'
import type { KnowledgeView } from './knowledge-view'
import { resolveCitations } from './resolve-citations'

/**
 * A chat answers by its pinned passages for months, while others correct the documents, or it goes on with another data
 * source: they are read anew then. False when the agent knows them as they are.
 */
export async function renewCitations(sessionFolder: string, knowledge: KnowledgeView): Promise<boolean> {
  const before = getSessionCitations(sessionFolder)
  const { state } = knowledge
  if (before.every(({ readFrom }) => readFrom === state)) return false
  const refs = before.map(({ ref }) => ref)
  const { citations } = await resolveCitations(refs, knowledge, before)
  // The user may have pinned others meanwhile.
  if (!isDeepStrictEqual(getSessionCitations(sessionFolder), before)) return false
  const now = before.map(
    (old) => citations.find(({ ref }) => ref === old.ref) ?? { ...old, content: '', readFrom: state },
  )
  setSessionCitations(sessionFolder, now)
  return composeCitationBlock(now).block !== composeCitationBlock(before).block
}
