import { llmConnectionsAtom } from '@/atoms/window-state'
import { callOverCuts } from '../../transport/call-over-cuts'
import type { Root } from './root'

/** Connections whose models the page asked the server to look up. */
const refreshed = new Set<string>()
let isRefreshing = false

/** Reads the connections anew. Whether a model list is missing shows only after a while: it is fetched in the background. */
export async function refreshLlmConnections(root: Root): Promise<void> {
  await listConnections(root)
  void fetchMissingModels(root)
}

/** Another window may connect a model too, and the engine may learn of one. Gives back the undo. */
export function followLlmConnections(root: Root): () => void {
  const warn = (error: unknown) => console.warn('[App] Failed to follow the connections:', error)
  const read = () => void callOverCuts(root.api, () => listConnections(root)).catch(warn)
  const undos = [
    root.api.onLlmConnectionsChanged(read),
    root.api.onReconnected((isStale) => {
      if (!isStale) return
      // A server that was started again has looked up none.
      refreshed.clear()
      refreshLlmConnections(root).catch(warn)
    }),
  ]
  return () => undos.forEach((undo) => undo())
}

async function listConnections({ api, store }: Root): Promise<void> {
  store.set(llmConnectionsAtom, await api.listLlmConnectionsWithStatus())
}

async function fetchMissingModels(root: Root): Promise<void> {
  const connection = root.store
    .get(llmConnectionsAtom)
    .find(({ slug, models }) => !models?.length && !refreshed.has(slug))
  if (!connection || isRefreshing) return
  isRefreshing = true
  refreshed.add(connection.slug)
  try {
    const { success, error } = await root.api.refreshLlmConnectionModels(connection.slug)
    if (success) {
      await listConnections(root)
    } else {
      console.warn('[App] Orvan model refresh failed:', error)
      refreshed.delete(connection.slug)
    }
  } catch (error) {
    console.warn('[App] Orvan model refresh failed:', error)
  } finally {
    isRefreshing = false
  }
}

/** Shows a new default at once, before the server's list has it. If it is refused, the list is shown again. */
export function showDefaultModel(
  root: Root,
  model: string,
  connectionSlug: string | undefined,
  change: Promise<unknown>,
): void {
  change.catch(() =>
    callOverCuts(root.api, () => listConnections(root)).catch((error: unknown) =>
      console.warn('[App] Failed to read the connections:', error),
    ),
  )
  root.store.set(llmConnectionsAtom, (connections) =>
    connections.map((connection) =>
      connection.slug === connectionSlug || (!connectionSlug && connection.isDefault)
        ? { ...connection, defaultModel: model }
        : connection,
    ),
  )
}
