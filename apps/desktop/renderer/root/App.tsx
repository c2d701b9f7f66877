/*
 * Builds a window around one view: App creates it from the jotai store, gets the root from it and
 * draws nothing until the app state is 'ready'. ReadyWindow then derives link handling, platform
 * actions and the shell context from that root and shares them through two providers. A session
 * load error takes the shell's place with a screen whose retry loads the sessions again.
 */
import { PlatformProvider } from '@lumet/ui/lib/platform-actions'
import { useAtomValue, useStore } from 'jotai'
import { useMemo, useState } from 'react'
import { appStateAtom, sessionLoadErrorAtom } from '@/atoms/window-state'
import { FilePreviewRenderer } from '@/components/file-preview/FilePreviewRenderer'
import { AppShellProvider } from '@/contexts/app-shell-context'
import { useLinkInterceptor, type LinkInterceptorOptions } from '@/hooks/useLinkInterceptor'
import { useTheme } from '@/hooks/use-theme'
import { getFileManagerName } from '@/lib/platform'
import type { DesktopApi } from '../../transport/desktop-api'
import { openUrlInBuiltInBrowser } from './open-url'
import { PlainShell } from './PlainShell'
import { createPlatformActions } from './platform-actions'
import type { Root } from './root'
import { loadSessionsFromServer } from './session-list'
import { SessionLoadErrorScreen } from './SessionLoadErrorScreen'
import { useRoot } from './use-root'
import { useShellContext, type WindowOperations } from './use-shell-context'
import { orSayWhyNot } from './say-why-not'
import { createWindowView } from './window-view'

/** One window: what it shows first, and all that its panels share. */
export function App() {
  const store = useStore()
  // State with an initializer keeps one view for the component's life; a plain call in the body
  // would make another on each render and hand it to useRoot.
  const [view] = useState(() => createWindowView(store))
  const root = useRoot(view)
  const appState = useAtomValue(appStateAtom)
  // ReadyWindow is a component of its own so that its hooks start only once the state is 'ready';
  // hooks can't be called conditionally in here.
  return appState === 'ready' ? <ReadyWindow root={root} /> : null
}

function ReadyWindow({ root }: { root: Root }) {
  const { api } = root
  const links = useLinkInterceptor(useMemo(() => createLinkOptions(api), [api]))
  const { handleOpenFile, handleOpenUrl, openFileExternal, previewState } = links
  // Both results come from one memo because they share the same openers, and they keep their
  // identity until a dependency changes. A plain URL goes to the built-in browser function, which
  // also receives `handleOpenUrl`; the external variant calls `handleOpenUrl` directly.
  const { platformActions, windowOperations } = useMemo(() => {
    const onOpenUrl = (url: string) => void openUrlInBuiltInBrowser(api, url, handleOpenUrl)
    const openers = {
      onOpenFile: handleOpenFile,
      onOpenFileExternal: openFileExternal,
      onOpenUrl,
      onOpenUrlExternal: handleOpenUrl,
    }
    const windowOperations: WindowOperations = {
      onOpenFile: handleOpenFile,
      onOpenUrl,
      onOpenSettings: () => {},
      onOpenKeyboardShortcuts: () => {},
      onOpenStoredUserPreferences: () => {},
      onReset: () => {},
    }
    return { windowOperations, platformActions: createPlatformActions(api, openers) }
  }, [api, handleOpenFile, handleOpenUrl, openFileExternal])
  const context = useShellContext(root, windowOperations)
  const loadError = useAtomValue(sessionLoadErrorAtom)
  const { isDark } = useTheme()

  // The error is compared with null, so a message of no length still counts as one. The file
  // preview is drawn next to the shell or error screen, not inside it, and can therefore appear
  // with either.
  return (
    <PlatformProvider actions={platformActions}>
      <AppShellProvider value={context}>
        <div className="h-dvh">
          {loadError === null ? (
            <PlainShell />
          ) : (
            <SessionLoadErrorScreen message={loadError} onRetry={() => void loadSessionsFromServer(root)} />
          )}
        </div>
        {previewState && (
          <FilePreviewRenderer
            state={previewState}
            onClose={links.closePreview}
            loadDataUrl={links.readFileDataUrl}
            loadPdfData={links.readFileBinary}
            isDark={isDark}
          />
        )}
      </AppShellProvider>
    </PlatformProvider>
  )
}

/**
 * Adapts the API to what the interceptor needs. The three actions pass their promise and a message
 * key to `orSayWhyNot`, whereas the three reads return the API's own result, which leaves a failed
 * read to the caller.
 */
function createLinkOptions(api: DesktopApi): LinkInterceptorOptions {
  return {
    openFileExternal: (path) => orSayWhyNot(api.openFile(path), 'toast.failedToOpenFile'),
    openUrl: (url) =>
      orSayWhyNot(api.openUrl(url), 'toast.failedToOpenLink', {
        hint: '. If this is a local path, use Open File instead.',
      }),
    showInFolder: (path) =>
      orSayWhyNot(api.showInFolder(path), 'toast.failedToReveal', { fileManager: getFileManagerName() }),
    readFile: (path) => api.readFile(path),
    readFileDataUrl: (path) => api.readFileDataUrl(path),
    readFileBinary: (path) => api.readFileBinary(path),
  }
}
