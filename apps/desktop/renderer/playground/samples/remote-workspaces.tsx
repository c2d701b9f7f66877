/*
 * Shows the form for connecting to a remote workspace twice, once for adding one and once for
 * finding the server of an existing one, and opens a dialog that sends two chats elsewhere.
 * Instead of a network there is a table of servers by URL, and the calls of the desktop API answer
 * from it or with fixed results. What the first form creates is printed below it, and calls to a
 * server go to the log.
 */
import type { RemoteServerConfig, Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { Toaster } from '@lumet/ui/controls/Toaster'
import { useState } from 'react'
import { workspacesAtom } from '@/atoms/window-state'
import { AddWorkspaceStep_ConnectRemote } from '@/components/workspace/AddWorkspaceStep_ConnectRemote'
import { SendToWorkspaceDialog } from '@/components/workspace/SendToWorkspaceDialog'
import { log } from '../mock-log'
import { PlaygroundAppShellProvider } from '../PlaygroundAppShellProvider'

/**
 * The id also serves as name, slug and last part of the path. The remote id `sales` is the
 * workspace that the server of `far` offers.
 */
const remote = (id: string, url: string): Workspace & { remoteServer: RemoteServerConfig } => ({
  ...{ id, name: id, slug: id, rootPath: `/mock/${id}`, createdAt: 0 },
  remoteServer: { url, token: 'secret', remoteWorkspaceId: 'sales' },
})
const far = remote('Far shop', 'wss://far.example')
/**
 * Its address has no entry in the table of servers, so a connection test against it fails.
 */
const lost = remote('Lost shop', 'wss://lost.example')

/** Each server has as many workspaces as its name says. */
const SERVERS: Record<string, { id: string; name: string }[]> = {
  'wss://empty.example': [],
  'wss://far.example': [{ id: 'sales', name: 'Sales' }],
  'wss://two.example': [
    { id: 'sales', name: 'Sales' },
    { id: 'stock', name: 'Stock' },
  ],
}
Object.assign(window.desktopApi, {
  testRemoteConnection: async (url: string) => {
    const remoteWorkspaces = SERVERS[url]
    if (!remoteWorkspaces) return { ok: false, error: 'No server answers there' }
    return { ok: true, serverVersion: '2.1.0', remoteWorkspaces }
  },
  // Only the slug `sales` is taken, so adding the Sales workspace runs into an existing folder
  // while Stock does not.
  checkWorkspaceSlug: async (slug: string) => ({ exists: slug === 'sales', path: `/home/ana/${slug}` }),
  invokeOnServer: async (...call: unknown[]) => {
    log('invokeOnServer', ...call)
    return { id: 'made-there' }
  },
  // The dialog is given the ids `one` and `busy`, so a single run shows both outcomes: the first
  // yields `one-copy` with a warning, the second is rejected.
  transferSessionToWorkspace: async (id: string) => {
    if (id === 'busy') throw new Error('The session is at work')
    return { sessionId: `${id}-copy`, warnings: ['Sources not available in target workspace: wiki'] }
  },
  // Returns a function for unsubscribing but reports no progress.
  onTransferProgress: () => () => {},
})

/** Workspaces on other machines: adding one, finding its server again, and sending chats there. */
export default function RemoteWorkspaces() {
  const [made, setMade] = useState<unknown[]>([])
  const [isSending, setSending] = useState(false)
  // Both forms share these handlers. `onCreate` keeps its arguments as an array to print them, and
  // `onReconnect` rejects each time, so the second form can show how a failure looks.
  const form = {
    isBusy: false,
    onBack: () => {},
    onCreate: (...workspace: unknown[]) => setMade(workspace),
    onReconnect: async () => Promise.reject(new Error('Timed out')),
  }
  return (
    <PlaygroundAppShellProvider prepare={(store) => store.set(workspacesAtom, (all) => [...all, far, lost])}>
      <main className="grid grid-cols-2 items-start gap-8 p-8">
        <section aria-label="Add" className="rounded-xl p-6 shadow-strong">
          <AddWorkspaceStep_ConnectRemote {...form} />
          <output className="text-xs">{JSON.stringify(made)}</output>
        </section>
        <section aria-label="Reconnect" className="rounded-xl p-6 shadow-strong">
          <AddWorkspaceStep_ConnectRemote {...form} reconnecting={far} />
        </section>
        <button type="button" onClick={() => setSending(true)}>
          Send two chats
        </button>
      </main>
      {isSending && <SendToWorkspaceDialog sessionIds={['one', 'busy']} onClose={() => setSending(false)} />}
      <Toaster />
    </PlaygroundAppShellProvider>
  )
}
