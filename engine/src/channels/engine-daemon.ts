/*
 * Lets chat channels use the engine without a second process. Two JSON-RPC peers are joined by
 * in-memory streams: requests go from the client peer to the engine's handlers, and the engine's
 * updates and permission questions come back and are put into the event queue of their session. A
 * session has to be opened before it can be used, since opening registers the queue that its
 * client then reads. The map of sessions and the pending permissions are shared by all clients of
 * one daemon.
 */
import type { PermissionResponse } from '@lumet/engine-channels/bridge/channel-bridge'
import type {
  DaemonEvent,
  DaemonSessionClient,
  DaemonSessionFactory,
} from '@lumet/engine-channels/bridge/daemon-session'
import { PermissionRequests } from '@lumet/engine-channels/bridge/permission-requests'
import { openJsonRpcPeer, type JsonRpcHandler, type JsonRpcPeer } from '@lumet/shared/utils/json-rpc-peer'
import { PassThrough } from 'node:stream'
import { createAcpServer } from '../acp-server'
import { createClientRequests } from '../client-requests'
import { endEngine } from '../end-engine'
import { createEventQueue, type EventQueue } from './event-queue'
import { runShellLine } from './shell-lines'

interface ServedSession {
  events: EventQueue<DaemonEvent>
  /** While the session is loaded, the engine tells what was said in it before. */
  isLoading: boolean
}

/** Two ends of a connection within this process. */
function connect(
  serverHandlers: Record<string, JsonRpcHandler>,
  clientHandlers: Record<string, JsonRpcHandler>,
) {
  // Each stream carries one direction: what one peer has as output is the other's input.
  const toServer = new PassThrough()
  const toClient = new PassThrough()
  const onProblem = (text: string) => console.error(text)
  return {
    server: openJsonRpcPeer({ input: toServer, output: toClient, handlers: serverHandlers, onProblem }),
    client: openJsonRpcPeer({ input: toClient, output: toServer, handlers: clientHandlers, onProblem }),
  }
}

/** Serves the engine's sessions in this process. Gives the way to open them, and to end the engine. */
export function startEngineDaemon(): { openSession: DaemonSessionFactory; end: () => Promise<void> } {
  const sessions = new Map<string, ServedSession>()
  const tell = (sessionId: string, event: DaemonEvent) => {
    const session = sessions.get(sessionId)
    // Events for a session that is not registered, or is still loading, are dropped and not kept
    // for later.
    if (session && !session.isLoading) session.events.push(event)
  }
  // The outcome of a request comes with its id alone; this map leads back to the session whose
  // reader must hear of it.
  const askedBy = new Map<string, string>()
  const permissions = new PermissionRequests((requestId, outcome) => {
    tell(askedBy.get(requestId) ?? '', { type: 'permission_resolved', data: { requestId, outcome } })
    askedBy.delete(requestId)
  })

  // The engine needs the server peer, and the peer needs the engine's handlers. So the peer gets
  // this empty object, which is filled in place below; a new object in its stead would never reach
  // the peer.
  const serverHandlers: Record<string, JsonRpcHandler> = {}
  const { server, client } = connect(serverHandlers, {
    'session/update': (data) => tell(String(data.sessionId), { type: 'session_update', data }),
    'session/request_permission': (data) => {
      const sessionId = String(data.sessionId)
      const { requestId, response } = permissions.add(sessionId)
      askedBy.set(requestId, sessionId)
      // The new requestId stands last, so that it wins over a field of that name in the engine's
      // data. It is what respondToPermission must be given.
      tell(sessionId, { type: 'permission_request', data: { ...data, requestId } })
      return response
    },
    'lumet/drainMidTurnQueue': () => ({ messages: [] }),
  })
  const engine = createAcpServer(createClientRequests(server, false))
  Object.assign(serverHandlers, engine.handlers)

  async function open(cwd: string, savedId?: string): Promise<string> {
    if (savedId === undefined) {
      const { sessionId } = await client.request<{ sessionId: string }>('session/new', {
        cwd,
        mcpServers: [],
      })
      sessions.set(sessionId, { events: createEventQueue(), isLoading: false })
      return sessionId
    }
    const session = { events: createEventQueue<DaemonEvent>(), isLoading: true }
    sessions.set(savedId, session)
    await client.request('session/load', { sessionId: savedId, cwd, mcpServers: [] })
    // From here on updates are queued. Earlier ones repeat the old conversation and would reach
    // the chat as new answers.
    session.isLoading = false
    return savedId
  }

  return {
    async openSession({ workspaceCwd, sessionId: savedId, approvalMode = 'default', modelServiceId }) {
      const sessionId = await open(workspaceCwd, savedId)
      // Mode and model are set before the client is handed out, so no prompt of its can run ahead
      // of them.
      await client.request('session/set_mode', { sessionId, modeId: approvalMode })
      if (modelServiceId) await setModel(client, sessionId, modelServiceId)
      return createSessionClient(
        client,
        permissions,
        sessionId,
        workspaceCwd,
        sessions.get(sessionId)!.events,
      )
    },
    end: () => endEngine(engine),
  }
}

/** Only for the session; `session/set_model` would change the user's default too. */
function setModel(client: JsonRpcPeer, sessionId: string, modelId: string) {
  return client.request('session/set_config_option', { sessionId, configId: 'model', value: modelId })
}

function createSessionClient(
  client: JsonRpcPeer,
  permissions: PermissionRequests,
  sessionId: string,
  cwd: string,
  events: EventQueue<DaemonEvent>,
): DaemonSessionClient {
  // Serves the abort of a prompt, an explicit cancel and detach alike. Questions still open are
  // withdrawn once the engine has answered the cancel request.
  const cancel = async () => {
    await client.request('session/cancel', { sessionId })
    permissions.withdraw(sessionId)
  }
  return {
    sessionId,
    workspaceCwd: cwd,
    // The queue keeps what was not read.
    lastEventId: undefined,
    async prompt({ prompt }, signal) {
      // The abort only asks the engine to stop; the request below is still awaited.
      const stop = () => void cancel()
      signal.addEventListener('abort', stop)
      try {
        const result = await client.request<{ stopReason?: string }>('session/prompt', { sessionId, prompt })
        // Not before the turn has ended: its last words would pass for the next one's.
        signal.throwIfAborted()
        return result
      } finally {
        signal.removeEventListener('abort', stop)
        // Pushed after success, failure and abort alike, so a reader learns of the end in each
        // case. The queue keeps its order, which puts this behind the updates already pushed.
        events.push({ type: 'turn_complete' })
      }
    },
    events: ({ signal }) => events.read(signal),
    respondToPermission: async (requestId: string, response: PermissionResponse) =>
      permissions.respond(requestId, response),
    cancel,
    // The engine keeps no client's place: letting go is to stop what runs.
    detach: cancel,
    // Goes past the engine and its permission questions; runShellLine itself checks the user's
    // deny rules.
    shellCommand: (command, signal) => runShellLine(command, cwd, signal),
    setModel: (modelId) => setModel(client, sessionId, modelId),
  }
}
