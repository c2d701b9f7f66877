import { errorText } from '@lumet/core/error-text'
import { isRecord } from '@lumet/core/is-record'
import type { ChannelLoopToolHandler } from '../bridge/channel-bridge'

export const CHANNEL_LOOP_MCP_SERVER_NAME = 'channel_loop'

const INTERNAL_ERROR = -32603

const CHANNEL_LOOP_MCP_TOOLS = [
  {
    name: 'channel_loop_create',
    description:
      'Create a recurring proactive reminder or scheduled prompt for the current channel chat. Use this in channel sessions instead of cron_create.',
    inputSchema: {
      type: 'object',
      properties: {
        cron: {
          type: 'string',
          description: 'Standard 5-field cron expression in local time, for example "*/5 * * * *".',
        },
        prompt: {
          type: 'string',
          description: 'The message or instruction to run and proactively push to this channel chat.',
        },
        recurring: { type: 'boolean', description: 'Whether the loop recurs. Defaults to true.' },
      },
      required: ['cron', 'prompt'],
    },
  },
  {
    name: 'channel_loop_list',
    description: 'List proactive loops for the current channel chat.',
    inputSchema: { type: 'object', properties: {} },
  },
  {
    name: 'channel_loop_cancel',
    description: 'Cancel a proactive loop for the current channel chat.',
    inputSchema: {
      type: 'object',
      properties: { id: { type: 'string', description: 'Loop id to cancel.' } },
      required: ['id'],
    },
  },
]

type Message = Record<string, unknown>

function requireText(args: Message, name: string): string {
  const value = args[name]
  if (typeof value !== 'string' || value.trim() === '') throw new Error(`${name} must be a non-empty string.`)
  return value.trim()
}

/** Models also write truth values as text or number. */
function readSwitch(value: unknown): boolean | undefined {
  if (value === true || value === 'true' || value === 1) return true
  if (value === false || value === 'false' || value === 0) return false
  return undefined
}

/** The tools with which the agent schedules prompts for the chat that it talks to. */
export class ChannelLoopMcpServer {
  constructor(private readonly handler: Omit<ChannelLoopToolHandler, 'canHandle'>) {}

  /** Gives the answer to a message of the protocol; none to a notification. */
  async handleMessage(message: Message, context: { sessionId?: string }): Promise<Message | undefined> {
    const { id } = message
    if (id === undefined || id === null) return undefined
    try {
      return { jsonrpc: '2.0', id, result: await this.run(message, context.sessionId) }
    } catch (error) {
      return { jsonrpc: '2.0', id, error: { code: INTERNAL_ERROR, message: errorText(error) } }
    }
  }

  private run({ method, params }: Message, sessionId: string | undefined): unknown {
    if (method === 'initialize')
      return {
        protocolVersion: '2024-11-05',
        capabilities: { tools: {} },
        serverInfo: { name: CHANNEL_LOOP_MCP_SERVER_NAME, version: '0.0.1' },
      }
    if (method === 'tools/list') return { tools: CHANNEL_LOOP_MCP_TOOLS }
    if (method === 'ping') return {}
    if (method === 'tools/call') return this.callTool(params, sessionId)
    throw new Error(`Method not found: ${String(method)}`)
  }

  private async callTool(params: unknown, sessionId: string | undefined) {
    if (!sessionId) throw new Error('Missing channel session id.')
    if (!isRecord(params)) throw new Error('Invalid tools/call params.')
    const args = isRecord(params.arguments) ? params.arguments : {}
    const result = await this.callHandler(String(params.name), sessionId, args)
    const { text, isError = false } = typeof result === 'string' ? { text: result } : result
    return { content: [{ type: 'text', text }], ...(isError && { isError }) }
  }

  private callHandler(name: string, sessionId: string, args: Message) {
    if (name === 'channel_loop_create') {
      const recurring = readSwitch(args.recurring)
      return this.handler.create(sessionId, {
        cron: requireText(args, 'cron'),
        prompt: requireText(args, 'prompt'),
        ...(recurring !== undefined && { recurring }),
      })
    }
    if (name === 'channel_loop_list') return this.handler.list(sessionId)
    if (name === 'channel_loop_cancel') return this.handler.cancel(sessionId, requireText(args, 'id'))
    throw new Error(`Unknown channel loop tool: ${name}`)
  }
}
