/*
 * Gathers the channels' tool handlers behind one ChannelLoopMcpServer, registers it with the
 * engine and passes the engine's messages on to it. The first add creates the server, and each add
 * also tries to register, which does nothing until there is a peer. Calls travel from
 * handleMessage to the server, whose callbacks use handlerFor to find the handler for the session.
 */
import { errorText } from '@lumet/core/error-text'
import { isRecord } from '@lumet/core/is-record'
import type { JsonRpcParams, JsonRpcPeer } from '@lumet/shared/utils/json-rpc-peer'
import { CHANNEL_LOOP_MCP_SERVER_NAME, ChannelLoopMcpServer } from '../loops/loop-mcp-server'
import { sanitizeLogText } from '../text/sanitize-text'
import type { ChannelLoopToolHandler } from './channel-bridge'

const WORKSPACE_MCP_RUNTIME_ADD_METHOD = 'orvan/control/workspace/mcp/runtime-add'

/** Serves the scheduling tools of all channels to one engine, which reaches them through its connection to us. */
export class LoopTools {
  private readonly handlers: ChannelLoopToolHandler[] = []
  private server: ChannelLoopMcpServer | undefined
  private isRegistered = false
  private registration: Promise<void> | undefined

  /** `getPeer` gives the connection to the engine while there is one. */
  constructor(private readonly getPeer: () => JsonRpcPeer | undefined) {}

  add(handler: ChannelLoopToolHandler): void {
    if (!this.handlers.includes(handler)) this.handlers.push(handler)
    // One server does for all handlers: its callbacks look the handler up at each call, so those
    // added later are found too.
    this.server ??= new ChannelLoopMcpServer({
      create: (sessionId, loop) => this.handlerFor(sessionId).create(sessionId, loop),
      list: (sessionId) => this.handlerFor(sessionId).list(sessionId),
      cancel: (sessionId, loopId) => this.handlerFor(sessionId).cancel(sessionId, loopId),
    })
    // Needs no catch, because askToRegister logs its own errors and doesn't reject.
    void this.register()
  }

  /** Makes the tools known to the engine. What fails is tried again with the next session. */
  register(): Promise<void> {
    const peer = this.getPeer()
    if (!peer || !this.server || this.isRegistered) return Promise.resolve()
    // Calls that come while a request is under way share its promise, so the engine isn't asked
    // twice at once. Clearing it afterwards lets a later call try again if isRegistered is still
    // false.
    this.registration ??= this.askToRegister(peer).finally(() => (this.registration = undefined))
    return this.registration
  }

  private async askToRegister(peer: JsonRpcPeer) {
    try {
      const reply = await peer.request(WORKSPACE_MCP_RUNTIME_ADD_METHOD, {
        name: CHANNEL_LOOP_MCP_SERVER_NAME,
        originatorClientId: 'channel',
        config: { type: 'sdk', __clientMcpOverWs: true },
      })
      // A skipped registration leaves isRegistered false, just as a failed one does, so the next
      // register() asks again.
      if (isRecord(reply) && reply.skipped === true) {
        const reason = typeof reply.reason === 'string' ? reply.reason : ''
        console.error(
          `[AcpBridge] Channel loop MCP server registration skipped${reason ? `: ${sanitizeLogText(reason, 256)}` : '.'}`,
        )
      } else {
        this.isRegistered = true
      }
    } catch (error) {
      console.error(`[AcpBridge] Failed to register channel loop MCP server: ${errorText(error)}`)
    }
  }

  /** Answers what the engine sends to the server of the tools. */
  async handleMessage({ server, sessionId, payload }: JsonRpcParams) {
    if (!this.server) throw new Error('Channel loop MCP server is not registered.')
    if (server !== CHANNEL_LOOP_MCP_SERVER_NAME)
      throw new Error(`Unknown client MCP server: ${String(server)}`)
    if (!isRecord(payload)) throw new Error('Invalid client MCP payload.')
    const caller = typeof sessionId === 'string' ? { sessionId } : {}
    const answer = await this.server.handleMessage(payload, caller)
    // When the server gives no answer, the engine still gets a JSON-RPC result, with id 0.
    return { payload: answer ?? { jsonrpc: '2.0', id: 0, result: {} } }
  }

  private handlerFor(sessionId: string): ChannelLoopToolHandler {
    const [only, ...others] = this.handlers
    if (!only) throw new Error('No channel loop tool handler is registered.')
    // A single handler without canHandle takes all sessions. Once there are two, a handler is
    // found only if its canHandle says yes.
    if (others.length === 0 && !only.canHandle) return only
    const match = this.handlers.find((handler) => handler.canHandle?.(sessionId))
    if (!match) throw new Error(`No channel loop handler matched session ${sessionId}.`)
    return match
  }
}
