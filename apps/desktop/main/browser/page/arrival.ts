import { setTimeout as sleep } from 'node:timers/promises'
import type { Pane } from '../../../shell/shell-types'

/** Where no answer comes, the page before can still be read. */
const LIMIT_MS = 10_000
const LOOK_MS = 20
/** Between a page's wish to leave and the browser's first step. */
const BEGIN_MS = 500

/** Notices when a click leads to another page. Gives a wait until that one can be read. */
export function followArrival(pane: Pane): () => Promise<void> {
  let isComing = false
  let askedAt = 0
  let pageId: string | undefined
  pane.protocol<{ frameTree: { frame: { id: string } } }>('Page.getFrameTree').then(
    ({ frameTree }) => (pageId = frameTree.frame.id),
    () => {
      // The pane has closed.
    },
  )
  pane.onProtocolEvent((method, { frameId }, processId) => {
    if (processId) return
    const isPage = frameId === pageId
    if (method === 'Page.frameRequestedNavigation' && isPage) askedAt = Date.now()
    else if (method === 'Page.frameStartedLoading' && isPage) isComing = true
    // A link to a file only stops.
    else if (method === 'Page.domContentEventFired' || (method === 'Page.frameStoppedLoading' && isPage)) {
      isComing = false
      askedAt = 0
    }
  })
  return async () => {
    const end = Date.now() + LIMIT_MS
    while ((isComing || Date.now() - askedAt < BEGIN_MS) && Date.now() < end) await sleep(LOOK_MS)
    isComing = false
  }
}
