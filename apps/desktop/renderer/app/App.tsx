/*
 * Draws the whole window. App chooses by appStateAtom between one of the SCREENS and the ready
 * window, and passes the same root to either. ReadyWindow builds what the panels share, namely
 * link handling, platform actions and window operations, and wraps the shell in the providers.
 * Opened files come back as previewState, which puts a preview panel beside the shell. A failure
 * to load the sessions replaces the shell alone, so the banner, the dialogs and the preview stay
 * usable.
 */
import { TooltipProvider } from '@lumet/ui/controls/Tooltip'
import { PlatformProvider } from '@lumet/ui/lib/platform-actions'
import { useAtomValue, useStore } from 'jotai'
import { useEffect, useMemo, useState } from 'react'
import { ActionRegistryProvider } from '@/actions/ActionRegistryProvider'
import { appStateAtom, serverVisitAtom, sessionLoadErrorAtom } from '@/atoms/window-state'
import { BroughtContentDialog } from '@/app/BroughtContentDialog'
import { FilePreviewPanel } from '@/app/panels/FilePreviewPanel'
import { FilePreviewRenderer } from '@/components/file-preview/FilePreviewRenderer'
import { AppShell } from '@/app/shell/AppShell'
import { followFile } from '@/lib/follow-file'
import { useLinkInterceptor, type LinkInterceptorOptions } from '@/hooks/useLinkInterceptor'
import { useTheme } from '@/contexts/theme/theme-context'
import { navigate, routes } from '@/navigation/navigate'
import { NavigationProvider } from '@/navigation/NavigationProvider'
import type { DesktopApi } from '../../transport/desktop-api'
import { handleOpenUrlInBuiltInBrowser } from '@/operations/open-url'
import { createPlatformActions } from '@/operations/platform-actions'
import { ConnectionBanner } from './ConnectionBanner'
import { isResetDialogOpenAtom, ResetDialog } from './ResetDialog'
import { revealPath } from '@/operations/reveal-path'
import type { Root } from '@/operations/root'
import { SCREENS } from './screens'
import { loadSessionsFromServer } from '@/operations/session-list'
import { SessionLoadErrorScreen } from './SessionLoadErrorScreen'
import { SplashScreen } from './SplashScreen'
import { useRoot } from './use-root'
import { useShellContext, type WindowOperations } from './use-shell-context'
import { TextMenu } from './menu/TextMenu'
import { orSayWhyNot } from '@/operations/say-why-not'
import { WindowKeys } from './WindowKeys'
import { createWindowView } from './window-view'

/** One window: what it shows first, and all that its panels share. */
export function App() {
  const store = useStore()
  // The initializer form keeps the view of the first render; a direct call would create another
  // one on each render.
  const [view] = useState(() => createWindowView(store))
  const root = useRoot(view)
  const appState = useAtomValue(appStateAtom)
  // ReadyWindow is mounted in this state alone. Leaving it and coming back starts its local state
  // afresh, including the splash that uncovers it.
  if (appState === 'ready') return <ReadyWindow root={root} />
  const Screen = SCREENS[appState]
  return (
    <>
      <WindowKeys />
      <div className="relative z-splash-notice">
        <ConnectionBanner />
      </div>
      <Screen root={root} />
    </>
  )
}

function ReadyWindow({ root }: { root: Root }) {
  const { api } = root
  // Memoized so that the hook is given the same options object for as long as api stays the same.
  const links = useLinkInterceptor(useMemo(() => createLinkOptions(api), [api]))
  const { handleOpenFile, handleOpenUrl, openFileExternal, previewState } = links
  // Both results are made in one memo because they share the same openers. They keep their
  // identity until a dependency changes, so a mere redraw gives PlatformProvider no new value.
  const { platformActions, windowOperations } = useMemo(() => {
    // The default way to open a link goes through the built-in browser function, which is also
    // handed handleOpenUrl. The external variant below calls handleOpenUrl directly.
    const onOpenUrl = (url: string) => void handleOpenUrlInBuiltInBrowser(api, url, handleOpenUrl)
    const openers = {
      onOpenFile: handleOpenFile,
      onOpenFileExternal: openFileExternal,
      onOpenUrl,
      onOpenUrlExternal: handleOpenUrl,
    }
    const windowOperations: WindowOperations = {
      onOpenFile: handleOpenFile,
      onOpenUrl,
      // Settings, shortcuts and preferences share one route function and differ in its argument.
      onOpenSettings: () => navigate(routes.view.settings()),
      onOpenKeyboardShortcuts: () => navigate(routes.view.settings('shortcuts')),
      onOpenStoredUserPreferences: () => navigate(routes.view.settings('preferences')),
      // Removes nothing yet: it opens the ResetDialog mounted below, which asks first.
      onReset: () => root.store.set(isResetDialogOpenAtom, true),
    }
    return { windowOperations, platformActions: createPlatformActions(api, openers) }
  }, [api, root, handleOpenFile, handleOpenUrl, openFileExternal])
  const context = useShellContext(root, windowOperations)
  // Compared with null further down, so even an empty message would show the error screen.
  const loadError = useAtomValue(sessionLoadErrorAtom)
  const { isDark } = useTheme()
  // Taken out of links so that the effect below depends on this function and not on the whole
  // object.
  const { closePreview } = links
  const visit = useAtomValue(serverVisitAtom)
  // closePreview is returned as the cleanup, not called. It therefore does nothing on mount and
  // runs when the server visit changes or the window's content is unmounted, so a preview does not
  // outlast the visit in which it was opened.
  useEffect(() => closePreview, [closePreview, visit])

  return (
    <PlatformProvider actions={platformActions}>
      <ActionRegistryProvider>
        <TooltipProvider>
          <NavigationProvider root={root}>
            <WindowKeys />
            <LeavingSplash />
            <div className="flex h-dvh flex-col">
              <ConnectionBanner shell={context} />
              <div className="relative flex min-h-0 flex-1">
                {loadError === null ? (
                  <AppShell
                    contextValue={context}
                    isFocusedMode={isFocusedWindow}
                    isRightSidebarVisible={previewState !== null}
                  />
                ) : (
                  <div className="flex-1">
                    <SessionLoadErrorScreen
                      message={loadError}
                      onRetry={() => void loadSessionsFromServer(root)}
                    />
                  </div>
                )}
                {previewState && (
                  <FilePreviewPanel filePath={previewState.filePath} onClose={links.closePreview}>
                    <FilePreviewRenderer
                      embedded
                      state={previewState}
                      onClose={links.closePreview}
                      loadDataUrl={links.readFileDataUrl}
                      loadPdfData={links.readFileBinary}
                      isDark={isDark}
                    />
                  </FilePreviewPanel>
                )}
              </div>
            </div>
            <ResetDialog root={root} />
            <BroughtContentDialog />
            <TextMenu />
          </NavigationProvider>
        </TooltipProvider>
      </ActionRegistryProvider>
    </PlatformProvider>
  )
}

/** Uncovers the window, which stands below it from the first moment. */
function LeavingSplash() {
  // Moves one way, from 'resting' through 'exiting' to 'gone'. The last step waits for
  // SplashScreen to call onExitComplete; until then the splash stays mounted.
  const [state, setState] = useState<'resting' | 'exiting' | 'gone'>('resting')
  useEffect(() => {
    // The splash is first rendered at rest and told to exit in a later frame, which gives an exit
    // animation a state to start from. The cleanup cancels the frame if the component goes away
    // before it.
    const frame = requestAnimationFrame(() => setState('exiting'))
    return () => cancelAnimationFrame(frame)
  }, [])
  return (
    state !== 'gone' && (
      <SplashScreen isExiting={state === 'exiting'} onExitComplete={() => setState('gone')} />
    )
  )
}

/** Asked for when the window was opened. */
const isFocusedWindow = new URLSearchParams(window.location.search).has('focused')

/**
 * Opening a file or a link goes through orSayWhyNot with the text key for its failure. The reading
 * functions hand back the bare promise, so whoever asked for the data has to deal with a
 * rejection.
 */
function createLinkOptions(api: DesktopApi): LinkInterceptorOptions {
  return {
    openFileExternal: (path) => orSayWhyNot(api.openFile(path), 'toast.failedToOpenFile'),
    openUrl: (url) =>
      orSayWhyNot(api.openUrl(url), 'toast.failedToOpenLink', {
        hint: '. If this is a local path, use Open File instead.',
      }),
    showInFolder: (path) => revealPath(path, api),
    followFile: (path, onChange) => followFile(api, path, onChange),
    readFileStart: (path, maxBytes) => api.readFileStart(path, maxBytes),
    readFileDataUrl: (path) => api.readFileDataUrl(path),
    readFileBinary: (path) => api.readFileBinary(path),
  }
}
