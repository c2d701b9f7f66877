/*
 * Works out how wide the sidebar and the list may be from the measured shell and the layout
 * settings, and draws them with the content panels, the dialogs and the docked browser. The
 * context from the window's root is extended first, then goes both to the shell's own actions and,
 * through the provider, to everything below. Menu commands, the chat zone, pasted files and the
 * workspace's lists are attached by hooks that draw nothing.
 */
import { FEATURE_FLAGS } from '@lumet/shared/config/feature-flags'
import { useStableCallbacks } from '@lumet/ui/lib/use-stable-callbacks'
import { useAtom, useAtomValue, useSetAtom, useStore } from 'jotai'
import { lazy, Suspense, useEffect, useMemo, useRef, useState } from 'react'
import { dockedBrowserAtom } from '@/atoms/browser-instances'
import { messagingDialogAtom } from '@/atoms/messaging'
import { ensureSessionMessagesLoadedAtom } from '@/atoms/session-messages'
import { collapseSessionNavigatorForProjectDraftAtom } from '@/atoms/project-tree'
import { DeleteAutomationsDialog } from '@/components/automations/DeleteAutomationsDialog'
import { BrowserDockPanel } from '@/components/browser/BrowserDockPanel'
import { PetWindow } from '@/components/pet/PetWindow'
import { AppShellProvider, type AppShellContextType } from '@/contexts/app-shell-context'
import type { ChatDisplayHandle } from '@/atoms/shell-types'
import {
  isBetweenServersAtom,
  resourcesToSendAtom,
  sendToWorkspaceAtom,
  serverVisitAtom,
  windowWorkspaceIdAtom,
} from '@/atoms/window-state'
import { useContainerWidth } from '@/hooks/use-container-width'
import { focusedSessionIdAtom } from '@/navigation/panel-stack'
import { shownListAtom } from '@/navigation/current-view'
import { followWorkspaceLists } from '@/operations/workspace-lists'
import { AddLabelPopover } from './AddLabelPopover'
import { useListTitle } from './list-title'
import { NavigatorPanel } from '@/app/panels/NavigatorPanel'
import { PANEL_GAP, PANEL_MIN_WIDTH } from '@/components/ui/panel-layout'
import { PanelStackContainer } from '@/app/panels/PanelStackContainer'
import { ShellSidebar } from './ShellSidebar'
import { SidebarOverlay } from '@/app/panels/SidebarOverlay'
import { StoplightProvider } from '@/components/ui/stoplight'
import { TopBar } from './TopBar'
import { useChatZone } from './use-chat-zone'
import { usePasteFiles } from './use-paste-files'
import { useEngineOffers } from './use-engine-offers'
import { useShellActions } from './use-shell-actions'
import { useShellLayout } from './use-shell-layout'
import { useSkills } from './use-skills'
import { VIEWS } from './views'

/** Below it the window shows one thing at a time. */
const COMPACT_WIDTH = 768

export interface AppShellProps {
  /** What the window's root offers to all panels; the shell adds what only it can do. */
  contextValue: AppShellContextType
  /** Only the content, in a window of its own. */
  isFocusedMode?: boolean
  /** Something stands right of the shell. */
  isRightSidebarVisible?: boolean
}

/** The frame of a workspace's window: sidebar, list and content panels. */
export function AppShell({ contextValue, isFocusedMode = false, isRightSidebarVisible }: AppShellProps) {
  const ref = useRef<HTMLDivElement>(null)
  // Not measured yet, it is as wide as the window.
  const width = useContainerWidth(ref) || window.innerWidth
  // A width of 767 is compact, 768 is not.
  const isCompact = width < COMPACT_WIDTH
  const layout = useShellLayout()
  const [isOverlaid, setOverlaid] = useState(false)
  const { navigator } = useAtomValue(shownListAtom)
  const workspaceId = useAtomValue(windowWorkspaceIdAtom)
  // Serves as the list's key: a new visit mounts the list afresh, just as MainContentPanel does
  // with its page.
  const visit = useAtomValue(serverVisitAtom)
  const isBetweenServers = useAtomValue(isBetweenServersAtom)
  const store = useStore()
  // Whatever followWorkspaceLists returns becomes the effect's cleanup, which React runs before it
  // follows another workspace.
  useEffect(() => followWorkspaceLists(store, workspaceId), [store, workspaceId])
  const context = useExtendedContext(contextValue, workspaceId, isCompact)
  const listTitle = useListTitle()
  const docked = useAtomValue(dockedBrowserAtom)

  const { List, ListActions } = VIEWS[navigator]
  // Two separate reasons lead to the same result: the layout's focus mode, which can be toggled,
  // and a window that was opened for the content alone.
  const isHidden = layout.isFocusMode || isFocusedMode
  const isListCollapsed =
    useAtomValue(collapseSessionNavigatorForProjectDraftAtom) && navigator === 'sessions' && !isCompact
  // Zero is what hides the column in PanelStackContainer. The width in the layout stays as it is,
  // so the list comes back as wide as before.
  const navigatorWidth = isHidden || isListCollapsed || !List ? 0 : layout.sessionListWidth
  // Where it would push the content out of the window, the sidebar lies over it.
  const besideSidebar = (navigatorWidth && navigatorWidth + PANEL_GAP) + PANEL_MIN_WIDTH + 2 * PANEL_GAP
  // If the gap were 10, a panel's minimum 400, the list 300 and the sidebar 200, the row would
  // need 200 + 310 + 400 + 20 = 930 pixels: at 929 the sidebar lies over the content, at 930 it
  // has its own column. A hidden list takes its gap out of the sum as well.
  const isOverlay = isCompact || width < layout.sidebarWidth + besideSidebar
  const sidebarWidth = isHidden || isOverlay || !layout.isSidebarVisible ? 0 : layout.sidebarWidth

  // Over the content the sidebar has an open state of its own, so toggling it there leaves the
  // layout's setting for the column untouched.
  const toggleSidebar = isOverlay ? () => setOverlaid((isOpen) => !isOpen) : layout.toggleSidebar
  const { isFocusMode, toggleFocusMode } = layout
  const isSidebarShown = sidebarWidth > 0 || (isOverlay && isOverlaid)
  // The context is passed by hand because the shell draws the provider itself: a hook that runs
  // here would read the value from further up, without the shell's additions.
  const { handleNewChat } = useShellActions(context, {
    toggleSidebar,
    isFocusMode,
    toggleFocusMode,
    isSidebarShown,
  })
  // The arrow function takes no arguments, so whatever a caller passes to onNewChat, such as a
  // click event, does not reach handleNewChat.
  const { onNewChat } = useStableCallbacks({ onNewChat: () => handleNewChat() })
  useMenuCommands(toggleSidebar, toggleFocusMode)
  useChatZone()
  usePasteFiles()

  return (
    <AppShellProvider value={context}>
      <div ref={ref} className="@container/shell relative flex h-full min-w-0 flex-1 bg-foreground/4">
        <TopBar isCompact={isCompact} onToggleSidebar={toggleSidebar} />
        <PanelStackContainer
          sidebarSlot={!isOverlay && <ShellSidebar onNewChat={onNewChat} />}
          sidebarWidth={sidebarWidth}
          onResizeSidebar={layout.resizeSidebar}
          navigatorSlot={
            <StoplightProvider value={sidebarWidth === 0}>
              <NavigatorPanel
                title={listTitle}
                isInert={isBetweenServers && navigator !== 'sessions'}
                headerActions={ListActions && <ListActions />}
              >
                {List && <List key={visit} />}
              </NavigatorPanel>
            </StoplightProvider>
          }
          navigatorWidth={navigatorWidth}
          onResizeNavigator={layout.resizeSessionList}
          isSidebarAndNavigatorHidden={isHidden}
          view={navigator}
          isRightSidebarVisible={isRightSidebarVisible || docked !== undefined}
          isCompact={isCompact}
        />
        {isOverlay && isOverlaid && (
          <SidebarOverlay onNewChat={onNewChat} onClose={() => setOverlaid(false)} />
        )}
        {FEATURE_FLAGS.sessionLabelsUi && <AddLabelPopover />}
        <SendDialog />
        <DeleteAutomationsDialog />
        <MessagingDialogs />
        <PetWindow />
        <ShownSession workspaceId={workspaceId} />
      </div>
      <BrowserDockPanel expandedLeft={sidebarWidth} isCompact={window.innerWidth < COMPACT_WIDTH} />
    </AppShellProvider>
  )
}

/**
 * React's lazy expects a default export and the module has a named one, so it is wrapped. The
 * import starts when the dialog is first drawn.
 */
const SendToWorkspaceDialog = lazy(async () => ({
  default: (await import('@/components/workspace/SendToWorkspaceDialog')).SendToWorkspaceDialog,
}))

const SendResourceToWorkspaceDialog = lazy(async () => ({
  default: (await import('@/components/workspace/SendResourceToWorkspaceDialog'))
    .SendResourceToWorkspaceDialog,
}))

/** Wherever something was chosen that shall go to another workspace. */
function SendDialog() {
  // The atoms are the open state, too: an empty array or null means closed, and closing a dialog
  // empties its atom again.
  const [sessionIds, setSessionIds] = useAtom(sendToWorkspaceAtom)
  const [resources, setResources] = useAtom(resourcesToSendAtom)
  return (
    <Suspense>
      {sessionIds.length > 0 && (
        <SendToWorkspaceDialog sessionIds={sessionIds} onClose={() => setSessionIds([])} />
      )}
      {resources && (
        <SendResourceToWorkspaceDialog resources={resources} onClose={() => setResources(null)} />
      )}
    </Suspense>
  )
}

const MessagingDialogHost = lazy(async () => ({
  default: (await import('@/components/messaging/MessagingDialogHost')).MessagingDialogHost,
}))

function MessagingDialogs() {
  // While the kind is "closed" the host is not drawn, so its code is not requested from here
  // before a dialog is first opened.
  const { kind } = useAtomValue(messagingDialogAtom)
  return <Suspense>{kind !== 'closed' && <MessagingDialogHost />}</Suspense>
}

function useMenuCommands(toggleSidebar: () => void, toggleFocusMode: () => void): void {
  // toggleSidebar is a new function in each render while the sidebar lies over the content. The
  // effect depends on the wrapped commands instead, so that it need not subscribe anew each time.
  const commands = useStableCallbacks({ toggleSidebar, toggleFocusMode })
  useEffect(() => {
    const undos = [
      window.desktopApi.onMenuToggleSidebar(commands.toggleSidebar),
      window.desktopApi.onMenuToggleFocusMode(commands.toggleFocusMode),
    ]
    // Each registration returns its own undo. If an old one stayed behind, a single menu command
    // would toggle twice and seem to do nothing.
    return () => undos.forEach((undo) => undo())
  }, [commands])
}

/** Follows the session that has the focus. It draws nothing, so that another session alone draws no shell anew. */
function ShownSession({ workspaceId }: { workspaceId: string | null }) {
  useMessagesAhead()
  useEngineOffers(workspaceId)
  return null
}

/** The chat then finds them there. */
function useMessagesAhead(): void {
  const sessionId = useAtomValue(focusedSessionIdAtom)
  const load = useSetAtom(ensureSessionMessagesLoadedAtom)
  useEffect(() => {
    if (!sessionId) return
    // Loading ahead is only a head start, so a failure is logged and goes no further; without the
    // catch it would be an unhandled rejection.
    load(sessionId).catch((error: unknown) => {
      console.error(`[AppShell] Failed to pre-load messages for session ${sessionId}:`, error)
    })
  }, [sessionId, load])
}

function useExtendedContext(
  context: AppShellContextType,
  workspaceId: string | null,
  isCompactMode: boolean,
): AppShellContextType {
  const reloadSkills = useSkills(workspaceId)
  const chatDisplayRef = useRef<ChatDisplayHandle>(null)
  // The shell's values are spread last and win over those of the same name from the root. The memo
  // matters because PanelSlot's pages build their own context from this object, so a new one in
  // every render would draw all of them again. The ref can be left out of the dependencies, as its
  // object stays the same.
  return useMemo(
    () => ({ ...context, reloadSkills, isCompactMode, chatDisplayRef }),
    [context, reloadSkills, isCompactMode],
  )
}
