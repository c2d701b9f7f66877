import { i18n } from '@lumet/shared/i18n/setup'
import type { KbCitationSummary } from '@lumet/shared/protocol/contracts/knowledge-base'
import { toast } from 'sonner'
import { kbCitationsAtomFamily } from '@/atoms/kb-citations'
import { isUnsentChat } from '@/atoms/page-cells'
import { requireShownServer, watchServer } from './leave-server'
import type { Store } from './root'

/** Replaces what is pinned to a chat. The list is shown at once, and then as the server could take it. Never fails. */
export async function setKbCitations(
  store: Store,
  sessionId: string,
  citations: KbCitationSummary[],
): Promise<void> {
  const cell = kbCitationsAtomFamily(sessionId)
  store.set(cell, citations)
  if (isUnsentChat(sessionId)) return
  const isLatest = () => store.get(cell) === citations
  try {
    const refs = citations.map(({ ref }) => ref)
    const answer = await window.desktopApi.setTavrelKbSessionCitations(sessionId, refs)
    if (!answer.success) throw new Error(answer.error)
    if (!isLatest()) return
    store.set(cell, answer.citations)
    warnOf('kbCitations.missing', answer.missing)
    warnOf('kbCitations.dropped', answer.dropped)
  } catch (error) {
    const description = error instanceof Error ? error.message : undefined
    toast.error(i18n.t('kbCitations.failed'), { description })
    if (isLatest()) await loadKbCitations(store, sessionId)
  }
}

function warnOf(key: string, labels: string[]): void {
  if (labels.length > 0) toast.warning(i18n.t(key, { labels: labels.join(', ') }))
}

/** Shows what the server holds for a session, unless the user changes it meanwhile. */
export async function loadKbCitations(store: Store, sessionId: string): Promise<void> {
  if (isUnsentChat(sessionId)) return
  const cell = kbCitationsAtomFamily(sessionId)
  const before = store.get(cell)
  const answer = await window.desktopApi.getTavrelKbSessionCitations(sessionId).catch(() => undefined)
  if (answer && store.get(cell) === before) store.set(cell, answer.citations)
}

/** The server has moved them already. */
export function moveKbCitations(store: Store, previousId: string, sessionId: string): void {
  const previous = kbCitationsAtomFamily(previousId)
  const citations = store.get(previous)
  if (citations.length === 0) return
  store.set(kbCitationsAtomFamily(sessionId), citations)
  store.set(previous, [])
}

/**
 * Gives what was pinned in an unsent chat to the session that was made of it. Fails when the window leaves their server
 * meanwhile: the first message would go to the next one, and there into any chat of that id.
 */
export async function handOverKbCitations(store: Store, draftId: string, sessionId: string): Promise<void> {
  const draft = kbCitationsAtomFamily(draftId)
  const citations = store.get(draft)
  if (citations.length === 0) return
  store.set(draft, [])
  const isHere = watchServer({ store })
  await setKbCitations(store, sessionId, citations)
  requireShownServer({ store }, isHere)
}
