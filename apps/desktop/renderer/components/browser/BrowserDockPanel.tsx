/*
 * Shows the docked browser page in a panel beside the chats, or over them when expanded. The panel
 * renders from the docked instance in the atoms, and its buttons send requests to `browserPane`
 * instead of changing local state. Two hooks watch for changes between renders: one hides the
 * panel when its key changes, the other moves the focus to the chat after a closing. The page area
 * holds either the empty state or a picture of the pane, with a cover on top while an agent is in
 * control. Navigation errors reach the user as toasts, and errors of the panel's own buttons go to
 * the console.
 */
import type { BrowserInstanceInfo } from '@lumet/shared/protocol/contracts/browser-pane'
import { BrowserControls } from '@lumet/ui/browser/BrowserControls'
import { ProgressStrip } from '@lumet/ui/browser/ProgressStrip'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { cn } from '@lumet/ui/lib/cn'
import { useAtomValue } from 'jotai'
import { Maximize2, Minimize2, X } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { toast } from 'sonner'
import { useFocusOperations } from '@/actions/focus-zones'
import { browserInstancesAtom, dockedBrowserAtom } from '@/atoms/browser-instances'
import { PanelHeaderCenterButton } from '@/components/ui/PanelHeaderCenterButton'
import { RADIUS_EDGE } from '@/components/ui/panel-layout'
import { afterArrival } from '@/lib/focus/lost-focus'
import { routes } from '@/navigation/navigate'
import { AgentAtWork } from './AgentAtWork'
import { EmptyPane } from './EmptyPane'
import { PanePicture } from './PanePicture'
import { useBrowserInstances } from './use-browser-instances'
import { DOCK_NATIVE_LEFT_INSET, useDockArea } from './use-dock-area'

/**
 * Whoever places the panel supplies the left edge, which matters only while it is expanded.
 * Otherwise the width is fixed by `WIDTH`.
 */
export interface BrowserDockPanelProps {
  /** Where the panel begins when it is expanded, from the window's left. */
  expandedLeft: number
  /** When it changes, the panel closes. */
  autoHideKey?: string | null
  /** The panel is then always expanded. */
  isCompact?: boolean
}

const DOCK_HEADER_HEIGHT = 48
/**
 * 48% of the window within limits: a 1600px window gives 768px, a 1200px one stops at 640px and a
 * 2400px one at 960px.
 */
const WIDTH = 'clamp(640px, 48vw, 960px)'

/** A web page beside the chats. */
export function BrowserDockPanel({
  expandedLeft,
  autoHideKey = null,
  isCompact = false,
}: BrowserDockPanelProps) {
  useBrowserInstances()
  const instance = useAtomValue(dockedBrowserAtom)
  useAutoHide(autoHideKey, instance?.id)
  // The docked page adds one to the number of open pages, so the sum falls when a page is closed
  // and also when the panel is hidden while its page stays open. Both hooks must stand above the
  // early return, because React needs them in each render and they act just when the instance is
  // gone.
  useFocusAfterClosing(useAtomValue(browserInstancesAtom).length + (instance ? 1 : 0))
  if (!instance) return null
  // A compact layout overrides the stored choice, and the header then gets no button to restore
  // the width.
  const isExpanded = isCompact || Boolean(instance.dockExpanded)
  return (
    <aside
      aria-label={instance.title || 'Browser'}
      data-covers-chats={isExpanded || undefined}
      className={cn(
        'flex h-full flex-col overflow-hidden border-l bg-background shadow-middle',
        isExpanded ? 'absolute inset-y-0 right-0 z-[calc(var(--z-panel)+20)]' : 'relative z-panel shrink-0',
      )}
      style={{
        borderBottomRightRadius: RADIUS_EDGE,
        ...(isExpanded ? { left: Math.max(0, expandedLeft) } : { width: WIDTH }),
      }}
    >
      <DockHeader instance={instance} isExpanded={isExpanded} canRestore={!isCompact} />
      <DockedPage key={instance.id} instance={instance} />
    </aside>
  )
}

/**
 * Hides the docked page when `key` differs from the one last seen. Mounting doesn't count as a
 * change, nor does docking another page under the same key.
 */
function useAutoHide(key: string | null, instanceId: string | undefined): void {
  const last = useRef(key)
  useEffect(() => {
    const hasChanged = last.current !== key
    // Remembered even with nothing docked, so a page that is docked later isn't hidden for an
    // earlier change.
    last.current = key
    if (hasChanged && instanceId) warnOf('auto-hide', window.desktopApi.browserPane.hide(instanceId))
  }, [key, instanceId])
}

/** Who closes the panel or a page goes on in the chat. */
function useFocusAfterClosing(openCount: number): void {
  const { focusZone } = useFocusOperations()
  const last = useRef(openCount)
  // Compares with the previous count: going from 2 to 1 moves the focus, while opening a page or
  // an equal count leaves it alone.
  useEffect(() => {
    const hasClosed = openCount < last.current
    last.current = openCount
    if (hasClosed) afterArrival(() => focusZone('chat'))
  }, [openCount, focusZone])
}

interface DockHeaderProps {
  instance: BrowserInstanceInfo
  isExpanded: boolean
  /**
   * False in a compact layout, where the panel can't be anything but expanded.
   */
  canRestore: boolean
}

function DockHeader({ instance: { id, title, isLoading }, isExpanded, canRestore }: DockHeaderProps) {
  const { browserPane } = window.desktopApi
  return (
    <header
      className="relative flex shrink-0 items-center gap-2 border-b px-3"
      style={{ height: DOCK_HEADER_HEIGHT }}
    >
      <Spinner className={cn('text-muted-foreground', !isLoading && 'invisible')} />
      <h2 className="min-w-0 flex-1 truncate text-sm font-medium">{title || 'Browser'}</h2>
      {canRestore && (
        <PanelHeaderCenterButton
          icon={isExpanded ? <Minimize2 /> : <Maximize2 />}
          tooltip={isExpanded ? 'Restore panel width' : 'Expand panel'}
          onClick={() => warnOf('toggle', browserPane.toggleDockExpanded(id))}
        />
      )}
      <PanelHeaderCenterButton
        icon={<X />}
        tooltip="Close side panel"
        onClick={() => warnOf('close', browserPane.hide(id))}
      />
      {isLoading && <ProgressStrip />}
    </header>
  )
}

/**
 * The panel keys this by instance id, so another page starts with fresh refs and a visit count of
 * zero.
 */
function DockedPage({ instance }: { instance: BrowserInstanceInfo }) {
  const { id, url, title, isLoading, canGoBack, canGoForward, themeColor, dadudControlActive } = instance
  const area = useRef<HTMLDivElement>(null)
  const address = useRef<HTMLInputElement>(null)
  // Goes up with each address the user submits, even the same one twice, and is handed to the
  // picture. Going back, forward or reloading doesn't change it.
  const [visits, setVisits] = useState(0)
  useDockArea(area, id)
  const { browserPane, paneView } = window.desktopApi
  // The user asked for these actions by hand, so a failure is shown as a toast.
  const orSay = (work: Promise<void>) => work.catch((error: Error) => toast.error(error.message))
  // A blank page counts as empty, and the address field shows nothing instead of `about:blank`.
  // While a first page is loading the picture is already shown, since the empty state also
  // requires that nothing loads.
  const isEmpty = !url || url === 'about:blank'
  return (
    <>
      <BrowserControls
        url={isEmpty ? '' : url}
        loading={isLoading}
        canGoBack={canGoBack}
        canGoForward={canGoForward}
        themeColor={themeColor}
        addressRef={address}
        onNavigate={(text) => {
          setVisits(visits + 1)
          void orSay(browserPane.navigate(id, text))
        }}
        onGoBack={() => void orSay(browserPane.goBack(id))}
        onGoForward={() => void orSay(browserPane.goForward(id))}
        onReload={() => void orSay(browserPane.reload(id))}
        onStop={() => void orSay(browserPane.stop(id))}
      />
      <div ref={area} className="relative min-h-0 flex-1">
        <div className="absolute inset-y-0 right-0" style={{ left: DOCK_NATIVE_LEFT_INSET }}>
          {isEmpty && !isLoading ? (
            <EmptyPane
              onPrompt={(input) =>
                void orSay(browserPane.emptyStateLaunch(routes.action.newSession({ input, send: true })))
              }
            />
          ) : (
            <PanePicture
              view={paneView}
              paneId={id}
              title={title}
              address={address}
              visits={visits}
              ownsCloseKey
            />
          )}
          {dadudControlActive && <AgentAtWork label={instance.dadudControlLabel ?? ''} />}
        </div>
      </div>
    </>
  )
}

/**
 * Catches the rejection, which would otherwise go unhandled. `what` completes the message, as in
 * `Failed to toggle browser dock`.
 */
function warnOf(what: string, work: Promise<void>): void {
  work.catch((error: unknown) => console.warn(`[BrowserDockPanel] Failed to ${what} browser dock:`, error))
}
