import { useAtomValue } from 'jotai'
import { useEffect, useState } from 'react'
import { windowWorkspaceAtom } from '@/atoms/window-state'
import { AddWorkspaceScreen } from '@/components/workspace/AddWorkspaceScreen'
import type { RemoteWorkspace } from '@/components/workspace/AddWorkspaceStep_ConnectRemote'
import { AppShellProvider, type AppShellContextType } from '@/contexts/app-shell-context'
import { useIsLasting } from '@/hooks/use-is-lasting'
import { useTransportConnectionState } from '@/hooks/use-transport-connection-state'
import { dispatchFocusInputEvent } from '@/lib/focus/focus-input-events'
import { isTouchDevice } from '@/lib/platform'
import { orSayWhyNot } from '@/operations/say-why-not'
import { shouldShowTransportConnectionBanner } from './shell/transport-banner'
import { TransportConnectionBanner } from './shell/TransportConnectionBanner'

/** Who enters a workspace of another server is there within that, as a rule. The banner would push away what is clicked next. */
const MOMENT_MS = 1000

/** While the window's server is out of reach. With a shell, one can give a workspace the server's new token here. */
export function ConnectionBanner({ shell }: { shell?: AppShellContextType }) {
  const state = useTransportConnectionState()
  const workspace = useAtomValue(windowWorkspaceAtom)
  const [isReconnecting, setReconnecting] = useState(false)
  const isConnecting = state?.status === 'connecting'
  const isSlow = useIsLasting(isConnecting, MOMENT_MS)
  const lost =
    state && shouldShowTransportConnectionBanner(state) && (isSlow || !isConnecting) ? state : undefined
  const isLost = lost !== undefined
  useEffect(() => {
    if (!isLost) return
    return () => {
      // The button that brought the server back is gone, and the focus with it.
      if (document.activeElement === document.body && !isTouchDevice()) dispatchFocusInputEvent()
    }
  }, [isLost])
  const handleReconnectTransport = () =>
    orSayWhyNot(window.desktopApi.reconnectTransport(), 'toast.reconnectFailed')
  const isTokenKept = shell && workspace?.remoteServer && lost?.lastError?.kind === 'auth'
  return (
    <>
      {lost && (
        <TransportConnectionBanner
          state={lost}
          onRetry={() => void handleReconnectTransport()}
          onNewToken={isTokenKept ? () => setReconnecting(true) : undefined}
        />
      )}
      {isReconnecting && shell && workspace?.remoteServer && (
        <AppShellProvider value={shell}>
          <AddWorkspaceScreen
            reconnecting={workspace as RemoteWorkspace}
            onClose={() => setReconnecting(false)}
          />
        </AppShellProvider>
      )}
    </>
  )
}
