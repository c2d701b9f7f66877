import { i18n } from '@lumet/shared/i18n/setup'
import type { BrowserInstanceInfo } from '@lumet/shared/protocol/contracts/browser-pane'
import type { Pane } from '../../shell/shell-types'
import { evaluate } from './page/evaluate'
import { readHistory, type HistoryEntry } from './page/navigation'

export interface PageListener {
  onChange: (fields: Partial<BrowserInstanceInfo>) => void
  /** What was known of the elements is void. */
  onNewPage: () => void
  /** The page went to another address without loading anew, as one does that draws all its views itself. */
  onNewView: () => void
  /** So is what was known of this frame's, which has a process of its own. */
  onNewFrame: (frameId: string) => void
  onCrash: () => void
}

const READ_LOOK = `({
  favicon: document.querySelector('link[rel~="icon"]')?.href ?? null,
  themeColor: [...document.querySelectorAll('meta[name="theme-color"]')]
    .find(({ media }) => !media || matchMedia(media).matches)?.content || null,
})`

/** Filters and places within a view stand behind it. */
const toView = (url: string) => url.replace(/[?#].*/s, '')

/** Keeps what is known of a pane's page up to date. */
export function followPage(
  pane: Pane,
  { onChange, onNewPage, onNewView, onNewFrame, onCrash }: PageListener,
): void {
  let mainFrameId: string | undefined
  let last: HistoryEntry | undefined
  const readPlace = async () => {
    const { currentIndex, entries } = await readHistory(pane)
    const entry = entries[currentIndex]
    // A page that only writes another address over its own stays: many do so at each key, or by themselves.
    if (last && entry && entry.id !== last.id && toView(entry.url) !== toView(last.url)) onNewView()
    last = entry
    onChange({
      url: entry?.url ?? '',
      title: entry?.title ?? '',
      canGoBack: currentIndex > 0,
      canGoForward: currentIndex < entries.length - 1,
    })
  }
  const readLook = async () => {
    const { favicon, themeColor } = await evaluate<{ favicon: string | null; themeColor: string | null }>(
      pane,
      READ_LOOK,
      { isAct: false },
    )
    // The windows' own policy lets no other picture in.
    onChange({ favicon: favicon && /^(https|data):/.test(favicon) ? favicon : null, themeColor })
  }
  const ignore = () => {
    // Another page comes already.
  }

  pane.onProtocolEvent((method, params, frameId) => {
    if (frameId) {
      const isNew = method === 'Page.frameNavigated' && (params.frame as { id: string }).id === frameId
      if (isNew || method === 'Target.attachedToTarget') onNewFrame(frameId)
      return
    }
    if (method === 'titleChanged' || method === 'Page.navigatedWithinDocument') readPlace().catch(ignore)
    else if (method === 'Page.frameNavigated') {
      const { id, parentId } = params.frame as { id: string; parentId?: string }
      if (parentId) return
      mainFrameId = id
      last = undefined
      onNewPage()
      readPlace().catch(ignore)
    } else if (method === 'Page.frameStartedLoading') {
      if (!mainFrameId || params.frameId === mainFrameId) onChange({ isLoading: true })
    } else if (method === 'Page.frameStoppedLoading') {
      if (!mainFrameId || params.frameId === mainFrameId) onChange({ isLoading: false })
      readPlace().catch(ignore)
    } else if (method === 'Page.domContentEventFired') readLook().catch(ignore)
    else if (method === 'Inspector.targetCrashed') {
      onCrash()
      onChange({ isLoading: false, title: i18n.t('browser.crashed') })
    }
  })
  readPlace().catch(ignore)
}
