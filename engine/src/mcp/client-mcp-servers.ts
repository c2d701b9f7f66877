import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js'
import type { JSONRPCMessage } from '@modelcontextprotocol/sdk/types.js'
import type { JsonRpcParams, JsonRpcPeer } from '@lumet/shared/utils/json-rpc-peer'
import type { McpServer } from './mcp-server'
import { requireText } from '../params'
import { asRecord } from '../settings/settings-file'

const MESSAGE_METHOD = 'orvan/control/client_mcp/message'

/** MCP servers that live in the client's process and are reached through the connection to it. */
export interface ClientMcpServers {
  add(params: JsonRpcParams): { skipped?: true; reason?: string }
  /** Each session has connections of its own, so that a server knows who calls. */
  listFor(sessionId: string): McpServer[]
}

function openTransport(peer: JsonRpcPeer, server: string, sessionId: string): Transport {
  const transport: Transport = {
    start: () => Promise.resolve(),
    async send(message) {
      const answer = await peer.request(MESSAGE_METHOD, { server, sessionId, payload: message })
      // What answers a mere notification answers nothing.
      if ('method' in message && 'id' in message)
        transport.onmessage?.(asRecord(answer).payload as JSONRPCMessage)
    },
    close() {
      transport.onclose?.()
      return Promise.resolve()
    },
  }
  return transport
}

export function createClientMcpServers(peer: JsonRpcPeer): ClientMcpServers {
  const names = new Set<string>()
  return {
    add(params) {
      const name = requireText(params, 'name')
      if (asRecord(params.config).type !== 'sdk')
        return { skipped: true, reason: 'only servers that run in the client can be added' }
      names.add(name)
      return {}
    },
    listFor: (sessionId) =>
      [...names].map((name) => ({
        name,
        transport: 'client',
        url: `${name}/${sessionId}`,
        openTransport: () => openTransport(peer, name, sessionId),
      })),
  }
}
