import { PlatformProvider } from '@lumet/ui/lib/platform-actions'
import { useAtomValue, useStore } from 'jotai'
import { useMemo, useState } from 'react'
import { appStateAtom, sessionLoadErrorAtom } from '@/atoms/window-state'
import { AppShellProvider } from '@/contexts/app-shell-context'
import { openUrlInBuiltInBrowser } from './open-url'
import { PlainShell } from './PlainShell'
import { createPlatformActions } from './platform-actions'
import type { Root } from './root'
import { loadSessionsFromServer } from './session-list'
import { SessionLoadErrorScreen } from './SessionLoadErrorScreen'
import { useRoot } from './use-root'
import { useShellContext, type WindowOperations } from './use-shell-context'
import { createOutsideOpeners } from './window-operations'
import { createWindowView } from './window-view'

/** One window: what it shows first, and all that its panels share. */
export function App() {
  const store = useStore()
  const [view] = useState(() => createWindowView(store))
  const root = useRoot(view)
  const appState = useAtomValue(appStateAtom)
  return appState === 'ready' ? <ReadyWindow root={root} /> : null
}

function ReadyWindow({ root }: { root: Root }) {
  const { platformActions, windowOperations } = useMemo(() => createOperations(root), [root])
  const context = useShellContext(root, windowOperations)
  const loadError = useAtomValue(sessionLoadErrorAtom)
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
      </AppShellProvider>
    </PlatformProvider>
  )
}

function createOperations({ api }: Root) {
  const outside = createOutsideOpeners(api)
  const onOpenFile = (path: string) => void outside.openFile(path)
  const onOpenUrlExternal = (url: string) => void outside.openUrl(url)
  const onOpenUrl = (url: string) => void openUrlInBuiltInBrowser(api, url, onOpenUrlExternal)
  const windowOperations: WindowOperations = {
    onOpenFile,
    onOpenUrl,
    onOpenSettings: () => {},
    onOpenKeyboardShortcuts: () => {},
    onOpenStoredUserPreferences: () => {},
    onReset: () => {},
  }
  const openers = { onOpenFile, onOpenFileExternal: onOpenFile, onOpenUrl, onOpenUrlExternal }
  return { windowOperations, platformActions: createPlatformActions(api, openers) }
}
