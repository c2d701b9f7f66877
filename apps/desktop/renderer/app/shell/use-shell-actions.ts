/*
 * Registers the handlers behind the window's shortcuts: new chats, search, moves between areas and
 * panels, layout toggles, permission modes and stopping the agent. Handlers mostly read atoms from
 * the store when they run, so the hook needn't redraw for each change. Where a handler changes the
 * layout and then moves the focus, the change is wrapped in `flushSync`, because the target must
 * be in the page before it can be focused. `enabled` checks decide at the key press whether an
 * action applies here or the key is left to others.
 */
import { DEEP_LINK_SCHEME } from '@lumet/shared/utils/external-url'
import { useStore } from 'jotai'
import { useCallback, useEffect } from 'react'
import { flushSync } from 'react-dom'
import { sessionSelection } from '@/atoms/entity-selection'
import { workspaceSettingsAtom } from '@/atoms/page-cells'
import { collapseSessionNavigatorForProjectDraftAtom } from '@/atoms/project-tree'
import { globalPermissionModeAtom, sessionOptionsAtom } from '@/atoms/window-state'
import { useEscapeInterrupt } from '@/actions/escape-interrupt'
import { useFocusOperations } from '@/actions/focus-zones'
import { useAction, useActionRegistry } from '@/actions/use-action'
import { clearSessionSelectionAtom, sessionFilterAtom, sessionSearchAtom } from '@/navigation/session-list'
import { sessionMetaMapAtom } from '@/atoms/sessions'
import type { AppShellContextType } from '@/contexts/app-shell-context'
import { readSessionOptions } from '@/atoms/session-options'
import { isCompactListShownAtom } from '@/components/ui/compact-list'
import { useTheme } from '@/contexts/theme/theme-context'
import { focusConversation } from '@/lib/focus/focus-conversation'
import { isFocusLost } from '@/lib/focus/lost-focus'
import { dispatchFocusInputEvent } from '@/lib/focus/focus-input-events'
import { hasOpenOverlay } from '@/lib/focus/open-overlays'
import { isMultiSelectActive } from '@/lib/multi-select'
import { getNextPermissionMode } from '@/lib/composer/permission-mode-cycle'
import { navigate, routes } from '@/navigation/navigate'
import { useNavigationOperations } from '@/navigation/navigation-context'
import { focusedSessionIdAtom, focusNextPanelAtom, focusPrevPanelAtom } from '@/navigation/panel-stack'
import { stopSession } from '@/operations/stop-session'

/**
 * The toggles only flip. A caller that needs a certain state has to look at the flag first, as the
 * search and sidebar actions do.
 */
export interface ShellOperations {
  isFocusMode: boolean
  isSidebarShown: boolean
  toggleSidebar: () => void
  toggleFocusMode: () => void
}

/** What the window's shortcuts do. Gives back the operations that buttons need too. */
export function useShellActions(context: AppShellContextType, shell: ShellOperations) {
  const store = useStore()
  const { focusZone, focusNextZone, hasNextZone } = useFocusOperations()
  const { goBack, goForward } = useNavigationOperations()
  const { execute } = useActionRegistry()
  const { isDark, setMode } = useTheme()
  const { onOpenSettings, onOpenKeyboardShortcuts } = context

  const handleNewChat = useCallback(
    (newPanel = false) => {
      // Drawn at once, so that the composer gets the very next key.
      flushSync(() => {
        // The new chat shall be seen in the list.
        store.set(sessionSearchAtom, null)
        // False means that the session list is not collapsed, the same value that the search
        // action sets to bring the list back.
        store.set(collapseSessionNavigatorForProjectDraftAtom, false)
        navigate(routes.action.newSession(), { newPanel })
        store.set(clearSessionSelectionAtom)
      })
      // Stays outside `flushSync`: only after it returns are the new chat's elements in the page.
      focusZone('chat')
    },
    [store, focusZone],
  )

  useAction('app.newChat', () => handleNewChat())
  useAction('app.newChatInPanel', () => handleNewChat(true))
  const showSessionList = () => {
    // The list has to be mounted before `app.search` is executed again below, since its own
    // handler is the one meant to answer the second call.
    flushSync(() => {
      if (shell.isFocusMode) shell.toggleFocusMode()
      store.set(collapseSessionNavigatorForProjectDraftAtom, false)
      if (store.get(sessionFilterAtom) === null) navigate(routes.view.allSessions())
    })
    // The list does it, now that it is there.
    execute('app.search')
  }
  // The three cases are the ones that `showSessionList` undoes: focus mode, a collapsed list, and
  // a view without a session filter. Once none is left, this handler steps aside for the list's. A
  // case added here without being undone there would let the action call itself again.
  useAction('app.search', showSessionList, {
    enabled: () =>
      shell.isFocusMode ||
      store.get(collapseSessionNavigatorForProjectDraftAtom) ||
      store.get(sessionFilterAtom) === null,
  })
  useAction('app.settings', onOpenSettings)
  useAction('app.toggleTheme', () => setMode(isDark ? 'light' : 'dark'))
  useAction('app.keyboardShortcuts', onOpenKeyboardShortcuts)
  useAction('app.newWindow', openWindow)
  useAction('app.quit', () => void window.desktopApi.menuQuit())

  useAction('nav.focusSidebar', () => {
    // In focus mode the toggle is skipped, since `toggleSidebar` may end that mode as well.
    // Otherwise a hidden sidebar is drawn first, so that there is something to focus.
    if (!shell.isSidebarShown && !shell.isFocusMode) flushSync(shell.toggleSidebar)
    focusZone('sidebar', { intent: 'keyboard' })
  })
  useAction('nav.focusNavigator', () => {
    // A narrow window has either the list or a panel.
    if (context.isCompactMode) flushSync(() => store.set(isCompactListShownAtom))
    focusZone('navigator', { intent: 'keyboard' })
  })
  useAction('nav.focusChat', () => focusZone('chat', { intent: 'keyboard' }))
  useAction('nav.nextZone', focusNextZone, { enabled: () => isAtListStop() && hasNextZone() })
  useAction('nav.goBack', goBack)
  useAction('nav.goForward', goForward)
  useAction('nav.goBackAlt', goBack)
  useAction('nav.goForwardAlt', goForward)
  const focusPanelBeside = (move: typeof focusNextPanelAtom) => {
    // The move changes which panel is focused; it is drawn first so that the chat zone is looked
    // up in the new panel's state.
    flushSync(() => store.set(move))
    focusZone('chat', { intent: 'keyboard' })
  }
  useAction('panel.focusNext', () => focusPanelBeside(focusNextPanelAtom))
  useAction('panel.focusPrev', () => focusPanelBeside(focusPrevPanelAtom))
  const toggle = (toggleAreas: () => void) => {
    // The test below needs the new layout in the page. Focus that sat in a hidden area shows up
    // either as an element inside something `inert` or, if its element was removed, as `body`.
    flushSync(toggleAreas)
    // It was in what is hidden now.
    if (document.activeElement?.matches('body, [inert] *')) focusZone('chat', { intent: 'keyboard' })
  }
  useAction('view.toggleSidebar', () => toggle(shell.toggleSidebar))
  useAction('view.toggleFocusMode', () => toggle(shell.toggleFocusMode))

  useStopProcessing()
  const cycleMode = () => {
    const sessionId = store.get(focusedSessionIdAtom)
    if (!sessionId) return
    const { permissionMode } = readSessionOptions(
      store.get(sessionOptionsAtom).get(sessionId),
      store.get(globalPermissionModeAtom),
    )
    // Before the settings have loaded this is undefined, and `getNextPermissionMode` is left to
    // deal with that.
    const enabledModes = store.get(workspaceSettingsAtom)?.cyclablePermissionModes
    context.onChatSettingsChange(sessionId, {
      permissionMode: getNextPermissionMode(permissionMode, enabledModes),
    })
  }
  // From a control, and on other pages, the key moves the focus back, as anywhere.
  useAction('chat.cyclePermissionMode', cycleMode, {
    // Nobody would see it change while several chats are selected.
    enabled: () =>
      store.get(focusedSessionIdAtom) !== null &&
      !hasFocusedControl() &&
      !isMultiSelectActive(store.get(sessionSelection.stateAtom)),
  })
  const { chatDisplayRef } = context
  useAction('chat.nextSearchMatch', () => chatDisplayRef?.current?.goToNextMatch())
  useAction('chat.prevSearchMatch', () => chatDisplayRef?.current?.goToPrevMatch())

  return { handleNewChat }
}

/**
 * A full window is requested through a deep link into the app itself, opened at the list of all
 * sessions.
 */
function openWindow(): void {
  void window.desktopApi.openUrl(`${DEEP_LINK_SCHEME}://allSessions?window=full`)
}

/**
 * Focus on `body` or on an area's own container counts as no control. A focused button matches
 * neither, so the result is true. Without an active element the optional call gives undefined,
 * which is not `false`, so the result is false.
 */
function hasFocusedControl(): boolean {
  return document.activeElement?.matches('body, [data-focus-zone]') === false
}

/**
 * Sidebar buttons and the options of the navigator's list. The selector relies on the
 * `data-focus-zone` names and on the list marking its rows with `role="option"`.
 */
const LIST_STOPS = '[data-focus-zone="sidebar"] nav button, [data-focus-zone="navigator"] [role="option"]'

/** A list is a single stop, from which Tab goes on to the next area. Elsewhere it leads from control to control. */
function isAtListStop(): boolean {
  const { activeElement, body } = document
  if (activeElement === body) return !isFocusLost()
  return activeElement?.matches(LIST_STOPS) === true || isAtListEnd()
}

/** What follows in the page is the first panel, which may not be the one that the list belongs to. */
function isAtListEnd(): boolean {
  const list = document.querySelector('[data-focus-zone="navigator"]')
  const controls =
    list?.querySelectorAll<HTMLElement>(':is(a, button, input, [tabindex]):not(:disabled)') ?? []
  // Drops controls that Tab would pass over: a negative `tabIndex`, as on the inactive rows of a
  // roving list, or not visible. Of three visible controls with 0, 0 and -1, the second is
  // therefore the end. Page order is taken as Tab order, which holds while no control has a
  // positive `tabIndex`.
  const stops = [...controls].filter((each) => each.tabIndex >= 0 && each.checkVisibility())
  return stops.length > 0 && stops.at(-1) === document.activeElement
}

/** Escape, pressed twice, stops the agent of the focused panel. */
function useStopProcessing(): void {
  const store = useStore()
  const { handleEscapePress, dismissOverlay } = useEscapeInterrupt()
  // With no focused session the lookup uses an empty id and the comparison turns a missing entry
  // into false.
  const isProcessing = () =>
    store.get(sessionMetaMapAtom).get(store.get(focusedSessionIdAtom) ?? '')?.isProcessing === true
  const stop = () => {
    const sessionId = store.get(focusedSessionIdAtom)
    if (!sessionId) return
    // A falsy answer means that this press doesn't stop anything yet; it only moves the focus out
    // of an editable field. A truthy one goes on to stop the agent.
    if (!handleEscapePress()) {
      // As it does while no agent is at work.
      const field = document.activeElement
      if (field instanceof HTMLElement && field.isContentEditable) focusConversation(field)
      return
    }
    // The input is focused without waiting for the stop, so the user can write on while the agent
    // winds down.
    dispatchFocusInputEvent({ sessionId })
    void stopSession(store, sessionId)
  }
  useAction('chat.stopProcessing', stop, { enabled: () => isProcessing() && !hasOpenOverlay() })
  // `sub` returns its own unsubscribe, which serves as the effect's cleanup. When another session
  // gets the focus, the overlay raised for the previous one is dismissed.
  useEffect(() => store.sub(focusedSessionIdAtom, dismissOverlay), [store, dismissOverlay])
}
