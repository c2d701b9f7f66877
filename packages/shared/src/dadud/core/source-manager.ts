import { join } from 'node:path'
import { getAuthToolName, sourceNeedsAuthentication } from '../../sources/source-auth'
import type { LoadedSource } from '../../sources/source-types'
import { slugFromName } from '../../utils/name-slug'

/** The app's own servers need no guide. */
const GUIDE_EXEMPT_SLUGS = ['session', 'lumet-agents-docs']

const MAX_ERROR_LENGTH = 500

/** What one agent knows of the workspace's sources, and what it has told the model of them. */
export class SourceManager {
  private activeSlugs = new Set<string>()
  private apiSlugs: readonly string[] = []
  private intendedSlugs = new Set<string>()
  private unreachedSlugs: string[] = []
  private sources: LoadedSource[] = []
  /** What the model was told of each source, and where that led then. */
  private readonly introduced = new Map<string, { text: string; place: string }>()

  constructor(private readonly onDebug: (text: string) => void) {}

  /** A source that is meant to be used but whose server failed is intended and not active. */
  updateActiveState(mcpServers: string[], apiServers: string[], intendedSlugs?: string[]): void {
    this.activeSlugs = new Set([...mcpServers, ...apiServers])
    this.apiSlugs = apiServers
    this.intendedSlugs = new Set(intendedSlugs ?? this.activeSlugs)
    this.onDebug(`Active sources: ${[...this.activeSlugs].join(', ') || 'none'}`)
    const failed = [...this.intendedSlugs].filter((slug) => !this.activeSlugs.has(slug))
    if (failed.length > 0) this.onDebug(`Sources with failed builds: ${failed.join(', ')}`)
  }

  /** Active sources whose servers did not answer. They are tried again before the next turn. */
  setUnreachedSlugs(slugs: string[]): void {
    this.unreachedSlugs = slugs
  }

  setAllSources(sources: LoadedSource[]): void {
    this.sources = sources
  }

  getAllSources(): LoadedSource[] {
    return this.sources
  }

  isSourceActive(slug: string): boolean {
    return this.activeSlugs.has(slug)
  }

  getActiveSlugs(): Set<string> {
    return new Set(this.activeSlugs)
  }

  /** Of active sources that are REST APIs. */
  getApiSlugs(): readonly string[] {
    return this.apiSlugs
  }

  getIntendedSlugs(): Set<string> {
    return new Set(this.intendedSlugs)
  }

  markSourceUnseen(slug: string): void {
    this.introduced.delete(slug)
  }

  resetSeenSources(): void {
    this.introduced.clear()
  }

  /** For a failed call: the source of the tool, when it exists and the session doesn't use it yet. */
  detectInactiveSource(toolName: string, errorMessage: string): string | undefined {
    const named =
      /No (?:such )?tool available:\s*([^\s<]+)/i.exec(errorMessage)?.[1] ??
      (toolName || /Tool\s+['"`]([^'"`]+)['"`]\s+not found/i.exec(errorMessage)?.[1])
    const slug = /^mcp__(.+?)__./.exec(named ?? '')?.[1]
    const isKnown = this.sources.some((source) => source.config.slug === slug)
    return slug && isKnown && !this.activeSlugs.has(slug) ? slug : undefined
  }

  /** The block that tells the model of its sources. Each is introduced once, and again when that no longer holds. */
  formatSourceState(): string {
    const intended = this.sources.filter((source) => this.intendedSlugs.has(source.config.slug))
    const inactive = this.sources.filter((source) => !this.intendedSlugs.has(source.config.slug))
    const isFirstBlock = this.introduced.size === 0
    const unseen = this.sources.flatMap((source) => this.introduce(source) ?? [])

    const hasTools = (slug: string) => this.activeSlugs.has(slug) && !this.unreachedSlugs.includes(slug)
    const active = [...this.intendedSlugs]
      .sort()
      .map((slug) => (hasTools(slug) ? slug : `${slug} (no tools)`))
    const lines = [`Active: ${active.join(', ') || 'none'}`]
    if (inactive.length > 0) {
      const items = inactive.map((source) => `${source.config.slug} (${inactiveReason(source)})`)
      lines.push(`Inactive: ${items.join(', ')}`)
    }
    if (intended.some(hasGuide)) {
      lines.push("Read each source's guide.md before first tool use — calls are blocked until guide is read.")
    }
    if (unseen.length > 0) lines.push('', ...(isFirstBlock ? [] : ['New:']), ...unseen)
    if (unseen.some((line) => line.startsWith(GUIDE))) {
      lines.push(
        '',
        "IMPORTANT: You MUST read a source's guide with the Read tool BEFORE using any of its tools. " +
          'Tool calls WILL BE REJECTED if the guide has not been read first.',
      )
    }
    const issues = intended.map(describeIssue).filter((issue) => issue !== undefined)
    return [`<sources>\n${lines.join('\n')}\n</sources>`, ...issues].join('\n\n')
  }

  /** Nothing for a source that the model knows already as it is. */
  private introduce(source: LoadedSource): string[] | undefined {
    const { slug } = source.config
    const lines = introduce(source)
    const now = { text: lines.join('\n'), place: describePlace(source) }
    const before = this.introduced.get(slug)
    this.introduced.set(slug, now)
    if (before && before.place !== now.place) return [...lines, MOVED]
    return before?.text === now.text ? undefined : lines
  }
}

const GUIDE = '  Guide: '
const MOVED =
  '  It was changed and leads elsewhere now: ask it anew rather than reuse what it answered before, and say so where you compare with that.'

/** To which server, program or folder its calls go. */
function describePlace({ config: { type, mcp, api, local } }: LoadedSource): string {
  const { url, command, args, env } = mcp ?? {}
  return JSON.stringify(
    type === 'mcp' ? [url, command, args, env] : type === 'api' ? api?.baseUrl : local?.path,
  )
}

function hasGuide({ config, guide }: LoadedSource): boolean {
  return Boolean(guide?.raw) && !GUIDE_EXEMPT_SLUGS.includes(config.slug)
}

function introduce(source: LoadedSource): string[] {
  const { slug, name, tagline, provider, mcp } = source.config
  // Slugs are in ASCII, and say nothing of a Chinese name, nor of one that was given later.
  const isTold = !/[^\0-\x7F]/.test(name) && slug.startsWith(slugFromName(name))
  const ownName = isTold ? '' : `${name}, `
  const lines = [`- ${slug}: ${ownName}${tagline || provider}`]
  if (hasGuide(source)) lines.push(`${GUIDE}${join(source.folderPath, 'guide.md')}`)
  // Such a program names the files that it writes by their place in the folder where it runs.
  if (mcp?.transport === 'stdio')
    lines.push(`  Relative paths in its results start at: ${source.workspaceRootPath}`)
  return lines
}

function inactiveReason(source: LoadedSource): string {
  if (!source.config.enabled) return 'disabled'
  return sourceNeedsAuthentication(source) ? 'needs auth' : 'inactive'
}

function describeIssue(source: LoadedSource): string | undefined {
  const { slug, connectionStatus: status, connectionError } = source.config
  if (status !== 'needs_auth' && status !== 'failed') return undefined
  // Servers write the text: it must neither end the block nor fill it.
  const error = connectionError?.slice(0, MAX_ERROR_LENGTH).replaceAll('<', '&lt;')
  return `<source_issue source="${slug}" status="${status}">${error ? `\nError: ${error}` : ''}

${explainIssue(source)}
</source_issue>`
}

function explainIssue(source: LoadedSource): string {
  const authTool = getAuthToolName(source)
  if (authTool) {
    return `This source requires re-authentication. The user may have revoked access or the token expired.
To fix: Re-authenticate using ${authTool}.`
  }
  if (source.config.mcp?.transport === 'stdio') {
    return `This is a local MCP server that is not responding. The server process may need to be restarted.
To fix: Check if the server command/path is correct and the process can start.`
  }
  return `This source's server is unreachable. It may be down or the URL may have changed.
To fix: Check the server URL and network connectivity. Use WebSearch to verify the endpoint is correct.`
}
