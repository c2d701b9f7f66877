/*
 * Fills a browser window with the address controls on top and the page's picture below. State
 * flows in through `onStateUpdate`, and user actions flow out through the same `toolbar` object;
 * nothing is assumed to have worked until a new state arrives. The size of the page area is
 * reported back whenever it changes.
 */
import { BrowserControls } from '@lumet/ui/browser/BrowserControls'
import { useEffect, useRef, useState } from 'react'
import { toast } from 'sonner'
import type { BrowserToolbarApi, ToolbarState } from '../../../transport/pane-view'
import { AgentAtWork } from './AgentAtWork'
import { BrowserWindowMenu } from './BrowserWindowMenu'
import { EmptyPane } from './EmptyPane'
import { PanePicture } from './PanePicture'

/** A web page in a window of its own, under its toolbar. */
export function BrowserWindow({ toolbar }: { toolbar: BrowserToolbarApi }) {
  const { instanceId } = toolbar
  // Undefined until the first update. Until then the area stays blank, so the empty state doesn't
  // flash up before a page that is about to be shown.
  const [state, setState] = useState<ToolbarState>()
  const area = useRef<HTMLDivElement>(null)
  const address = useRef<HTMLInputElement>(null)
  const [visits, setVisits] = useState(0)
  // What `onStateUpdate` returns becomes the effect's cleanup.
  useEffect(() => toolbar.onStateUpdate(setState), [toolbar])
  useEffect(() => {
    document.title = state?.title || 'Browser'
  }, [state?.title])
  useEffect(() => {
    // An observer also fires once when it starts to observe, so the first size is sent without a
    // separate call. Fractions are cut: 800.6 by 600.4 is sent as 800 by 600.
    const watch = new ResizeObserver(([entry]) => {
      const { width, height } = entry!.contentRect
      toolbar.resize(instanceId, Math.floor(width), Math.floor(height))
    })
    // The area is rendered in every state of the window, so the ref is set by the time effects
    // run.
    watch.observe(area.current!)
    return () => watch.disconnect()
  }, [toolbar, instanceId])

  const orSay = (work: Promise<void>) => void work.catch((error: Error) => toast.error(error.message))
  // `controlLabel` uses null for no control, so an empty label still puts the cover over the page.
  const { url = '', title = '', isLoading = false, controlLabel = null } = state ?? {}
  const isEmpty = !url || url === 'about:blank'
  return (
    <div className="flex h-dvh flex-col">
      <BrowserControls
        url={isEmpty ? '' : url}
        loading={isLoading}
        canGoBack={state?.canGoBack}
        canGoForward={state?.canGoForward}
        themeColor={state?.themeColor}
        showProgressBar
        addressRef={address}
        onNavigate={(text) => {
          // Counts submitted addresses for the picture, whether or not the navigation succeeds.
          setVisits(visits + 1)
          orSay(toolbar.navigate(text))
        }}
        onGoBack={() => orSay(toolbar.goBack())}
        onGoForward={() => orSay(toolbar.goForward())}
        onReload={() => orSay(toolbar.reload())}
        onStop={() => orSay(toolbar.stop())}
        trailingContent={<BrowserWindowMenu toolbar={toolbar} />}
      />
      <div ref={area} className="relative min-h-0 flex-1">
        {isEmpty && !isLoading ? (
          state && <EmptyPane />
        ) : (
          <PanePicture view={toolbar} paneId={instanceId} title={title} address={address} visits={visits} />
        )}
        {controlLabel !== null && <AgentAtWork label={controlLabel} />}
      </div>
    </div>
  )
}
