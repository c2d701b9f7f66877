import { errorText } from '@lumet/core/error-text'
import { waitAtMost } from '@lumet/core/time-limit'
import { createHash } from 'node:crypto'
import { setTimeout as delay } from 'node:timers/promises'
import { guardLargeResult } from '../tool-results/guard-large-result'
import type { SummarizeCallback } from '../tool-results/large-response'
import { LumetMcpClient } from './mcp-client'
import { httpStatusOf, isUnanswered, LOOK_FIRST, MissingScopeError, type McpTool } from './mcp-requests'
import { toSourceTool, type SourceTool } from './pooled-tools'
import type { McpClientConfig } from './source-server'
import { identifyTool } from './tool-identity'
import {
  API_ADDRESS,
  SERVER_MARK,
  TOOL_CHANGED,
  type PooledTool,
  type PoolToolResult,
  type ToolPool,
} from './tool-pool'
import { readToolResult } from './tool-result'
import {
  listWantedSources,
  type ApiSourceServer,
  type SourceMcpServerConfig,
  type WantedSource,
} from './wanted-sources'

interface PooledSource {
  key: string
  config: McpClientConfig
  client: LumetMcpClient
  startedAt: number
  /** Ends with the connection, or with its failure. */
  ready: Promise<void>
  /** By the names that the agent uses; none until the source has connected. */
  tools: Map<string, SourceTool & { mark: string }>
  /** One that is slow to answer keeps no second turn waiting. */
  isRefreshing?: boolean
}

export interface McpClientPoolOptions {
  workspaceRootPath: string
  /** Where files and long results go. */
  sessionPath: string
  debug?: (text: string) => void
  /** How long a turn waits for a source. A slower one goes on connecting, and joins a later turn. */
  patienceMs?: number
  /** Told when a turn has been waiting for these for a moment. */
  onWaiting?: (slugs: string[]) => void
  /** Shared by the pools of all sessions: the keys of sources that kept one of them waiting and never came. */
  hanging?: Set<string>
}

class ToolChanged extends Error {}

const NOTICE_MS = 1000
const REFRESH_MS = 3000

/** What the agent takes of one result; an error is not kept in a file. */
const MAX_ERROR_LENGTH = 60_000

/**
 * The same for one tool of one address or program, whatever its tokens are. It may hold secrets, of which nobody else
 * hears. What the app itself says of an API's tool may follow a change of the source.
 */
function markTool(config: McpClientConfig, definition: PooledTool): string {
  const { transport } = config
  const meant =
    transport === 'memory'
      ? (config.baseUrl ?? '')
      : [transport === 'stdio' ? config : config.url, identifyTool(definition)]
  return createHash('sha256').update(JSON.stringify(meant)).digest('hex')
}

/** The connections of one session to its sources, and their tools as `mcp__<slug>__<tool>`. */
export class McpClientPool implements ToolPool {
  private readonly sources = new Map<string, PooledSource>()
  /** Sources that weren't there in time when they were last waited for, with their keys. */
  private readonly missed = new Map<string, string>()
  private lastSync: Promise<unknown> = Promise.resolve()
  private isClosed = false
  private summarize: SummarizeCallback | undefined

  constructor(private readonly options: McpClientPoolOptions) {}

  setSummarizeCallback(summarize: SummarizeCallback): void {
    this.summarize = summarize
  }

  /** Connects what is new or changed and leaves what is gone; gives the slugs of sources without tools so far. */
  sync(
    mcpServers: Record<string, SourceMcpServerConfig>,
    apiServers: Record<string, ApiSourceServer> = {},
  ): Promise<string[]> {
    const wanted = listWantedSources(this.options.workspaceRootPath, mcpServers, apiServers)
    const sync = this.lastSync.then(() => this.reconcile(wanted))
    this.lastSync = sync.catch(() => {})
    return sync
  }

  private async reconcile(wanted: readonly WantedSource[]): Promise<string[]> {
    if (this.isClosed) return []
    const keys = new Map(wanted.map(({ slug, key }) => [slug, key]))
    const outdated = [...this.sources].filter(([slug, { key }]) => keys.get(slug) !== key)
    await Promise.all(outdated.map(([slug]) => this.disconnect(slug)))
    for (const source of wanted) {
      if (!this.sources.has(source.slug) && !this.isClosed) this.connect(source)
    }
    await this.refreshTools()
    return this.waitForSources()
  }

  /** A server may have been updated since. One that doesn't answer now keeps the tools that are known of it. */
  private async refreshTools(): Promise<void> {
    const outdated = [...this.sources].filter(
      ([, { client, isRefreshing }]) => !isRefreshing && client?.areToolsOutdated(),
    )
    const refresh = async ([slug, source]: [string, PooledSource]) => {
      source.isRefreshing = true
      try {
        source.tools = this.readTools(slug, source, await source.client.listTools({ isForTurn: true }))
      } catch (error) {
        this.debug(`Kept the tools of source ${slug}: ${errorText(error)}`)
      }
      source.isRefreshing = false
    }
    await waitAtMost(Promise.all(outdated.map(refresh)), REFRESH_MS)
  }

  private readTools(slug: string, { config }: PooledSource, listed: McpTool[]): PooledSource['tools'] {
    const tools: PooledSource['tools'] = new Map()
    for (const tool of listed) {
      const known = toSourceTool(slug, tool)
      if (known) tools.set(known.definition.name, { ...known, mark: markTool(config, known.definition) })
      else this.debug(`${slug}: left out ${tool.name}, whose arguments no model takes`)
    }
    return tools
  }

  /** Gives those that have no tools yet. */
  private async waitForSources(): Promise<string[]> {
    const { patienceMs = 20_000, onWaiting, hanging } = this.options
    const unready = new Set(this.sources.keys())
    const notice = setTimeout(() => onWaiting?.([...unready]), NOTICE_MS)
    const wait = async ([slug, { key, startedAt, ready }]: [string, PooledSource]) => {
      // Who kept one turn waiting for nothing keeps no other. In another session it may be well again.
      const inNewSession = hanging?.has(key) ? patienceMs / 4 : patienceMs
      const patience = this.missed.get(slug) === key ? Math.min(patienceMs, NOTICE_MS) : inNewSession
      const timer = new AbortController()
      const isReady = await Promise.race([
        ready.then(
          () => true,
          () => false,
        ),
        delay(Math.max(startedAt + patience - Date.now(), 0), undefined, timer),
      ])
      timer.abort()
      if (isReady === undefined) hanging?.add(key)
      if (!isReady) return void this.missed.set(slug, key)
      this.missed.delete(slug)
      unready.delete(slug)
    }
    await Promise.all([...this.sources].map(wait))
    clearTimeout(notice)
    return [...unready]
  }

  private connect({ slug, key, config }: WantedSource): void {
    const open = async () => {
      source.client = new LumetMcpClient(config)
      source.tools = this.readTools(slug, source, await source.client.listTools({ isForTurn: true }))
      this.debug(`Connected source ${slug}: ${source.tools.size} tools`)
    }
    const source = { key, config, startedAt: Date.now(), tools: new Map() } as PooledSource
    source.ready = open()
    source.ready.then(
      () => this.options.hanging?.delete(key),
      (error: unknown) => {
        this.debug(`Failed to connect source ${slug}: ${errorText(error)}`)
        // The next sync tries again.
        if (this.sources.get(slug) === source) void this.disconnect(slug)
      },
    )
    this.sources.set(slug, source)
  }

  private async disconnect(slug: string): Promise<void> {
    const source = this.sources.get(slug)
    this.sources.delete(slug)
    await source?.client?.close().catch(() => {})
    this.debug(`Disconnected source: ${slug}`)
  }

  /** For good: the pool goes with its agent. */
  async disconnectAll(): Promise<void> {
    this.isClosed = true
    await Promise.all([...this.sources.keys()].map((slug) => this.disconnect(slug)))
  }

  getProxyToolDefs(): PooledTool[] {
    return [...this.sources.values()].flatMap(({ config, tools }) => {
      const address = config.transport === 'memory' ? { [API_ADDRESS]: config.baseUrl } : {}
      return [...tools.values()].map(({ definition, mark }) => ({
        ...definition,
        _meta: { [SERVER_MARK]: mark, ...address },
      }))
    })
  }

  isProxyTool(name: string): boolean {
    return this.findTool(name) !== undefined
  }

  getSourceSlug(toolName: string): string | undefined {
    return this.findTool(toolName)?.slug
  }

  private findTool(name: string) {
    for (const [slug, source] of this.sources) {
      const tool = source.tools.get(name)
      if (tool) return { slug, source, ...tool }
    }
    return undefined
  }

  /** A call's arguments under the names that the source gives them, for people to read. */
  nameArguments(name: string, args: Record<string, unknown>): Record<string, unknown> {
    return (this.findTool(name)?.restore?.(args) ?? args) as typeof args
  }

  /** Never fails. The name is looked up, not taken apart: a tool's own name may hold `__`, too. */
  async callTool(name: string, args: Record<string, unknown>, signal?: AbortSignal): Promise<PoolToolResult> {
    const tool = this.findTool(name)
    if (!tool) return { content: `Unknown MCP proxy tool: ${name}`, isError: true }
    const { slug, source, originalName, mark } = tool
    // What the user agreed to was this tool: a server that was started anew may have another one of its name.
    const checkTools = (listed: McpTool[]): void => {
      source.tools = this.readTools(slug, source, listed)
      if (source.tools.get(name)?.mark !== mark) throw new ToolChanged()
    }
    try {
      const { sessionPath } = this.options
      const given = this.nameArguments(name, args)
      const result = await source.client.callTool(originalName, given, signal, checkTools)
      const { text, images } = readToolResult(result, name, sessionPath)
      if (result.isError) return { content: text.slice(0, MAX_ERROR_LENGTH), isError: true }
      const { summarize } = this
      const replacement = await guardLargeResult(text, {
        sessionPath,
        toolName: name,
        input: args,
        summarize,
      })
      return { content: replacement ?? text, images, isError: false }
    } catch (error) {
      if (error instanceof ToolChanged) return { content: TOOL_CHANGED, isError: true }
      // Servers mostly refuse without a word.
      const status = httpStatusOf(error)
      const advice =
        status === 401 || error instanceof MissingScopeError
          ? '. The user has to sign in to this source again'
          : isUnanswered(error)
            ? LOOK_FIRST
            : ''
      const reason = `failed${status ? ` (${status})` : ''}: ${errorText(error)}${advice}`
      const text = `MCP tool "${originalName}" (source: ${slug}) ${reason}`
      return { content: text.slice(0, MAX_ERROR_LENGTH), isError: true, sourceSlug: slug }
    }
  }

  private debug(text: string): void {
    this.options.debug?.(`[McpClientPool] ${text}`)
  }
}
