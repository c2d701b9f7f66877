/*
 * Checks that pinned passages are handed over only while the window stays at the same server. The
 * fake pin always succeeds, so the rejection must come from the changed visit.
 */
import { createStore } from 'jotai'
import { expect, test, vi } from 'vitest'
import { kbCitationsAtomFamily } from '@/atoms/kb-citations'
import { NEW_SESSION_DRAFT_ID } from '@/atoms/page-cells'
import { serverVisitAtom } from '@/atoms/window-state'
import { handOverKbCitations } from './kb-citations'

test('a first message does not go on when its window has left the server while passages were pinned', async () => {
  const store = createStore()
  const citations = [{ ref: { documentId: 'd', blockId: 'b' }, label: 'Terms' }] as never
  const pin = vi.fn(async () => ({ success: true, citations, missing: [], dropped: [] }))
  vi.stubGlobal('window', { desktopApi: { setTavrelKbSessionCitations: pin } })
  const handOver = () => {
    store.set(kbCitationsAtomFamily(NEW_SESSION_DRAFT_ID), citations)
    return handOverKbCitations(store, NEW_SESSION_DRAFT_ID, 's')
  }
  // Without a change of server the same call must resolve.
  await handOver()
  const leaving = handOver()
  // Changed after the call has begun but before its answer is handled.
  store.set(serverVisitAtom, 1)
  await expect(leaving).rejects.toThrow('another server')
})
