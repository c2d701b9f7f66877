import { join } from 'node:path'
import type { LoadedSource } from '../../sources/source-types'

/** The app's own servers need no guide. */
const GUIDE_EXEMPT_SLUGS = ['session', 'lumet-agents-docs']

/** What one agent knows of the workspace's sources, and what it has told the model of them. */
export class SourceManager {
  private activeSlugs = new Set<string>()
  private intendedSlugs = new Set<string>()
  private sources: LoadedSource[] = []
  private introducedSlugs = new Set<string>()

  constructor(private readonly onDebug: (text: string) => void) {}

  /** A source that is meant to be used but whose server failed is intended and not active. */
  updateActiveState(mcpServers: string[], apiServers: string[], intendedSlugs?: string[]): void {
    this.activeSlugs = new Set([...mcpServers, ...apiServers])
    this.intendedSlugs = new Set(intendedSlugs ?? this.activeSlugs)
    this.onDebug(`Active sources: ${[...this.activeSlugs].join(', ') || 'none'}`)
    const failed = [...this.intendedSlugs].filter((slug) => !this.activeSlugs.has(slug))
    if (failed.length > 0) this.onDebug(`Sources with failed builds: ${failed.join(', ')}`)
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

  getIntendedSlugs(): Set<string> {
    return new Set(this.intendedSlugs)
  }

  markSourceUnseen(slug: string): void {
    this.introducedSlugs.delete(slug)
  }

  resetSeenSources(): void {
    this.introducedSlugs.clear()
  }

  /** The block that tells the model of its sources. Each is introduced once. */
  formatSourceState(): string {
    const intended = this.sources.filter((source) => this.intendedSlugs.has(source.config.slug))
    const inactive = this.sources.filter((source) => !this.intendedSlugs.has(source.config.slug))
    const unseen = this.sources.filter((source) => !this.introducedSlugs.has(source.config.slug))
    const isFirstBlock = this.introducedSlugs.size === 0
    for (const source of this.sources) this.introducedSlugs.add(source.config.slug)

    const active = [...this.intendedSlugs]
      .sort()
      .map((slug) => (this.activeSlugs.has(slug) ? slug : `${slug} (no tools)`))
    const lines = [`Active: ${active.join(', ') || 'none'}`]
    if (inactive.length > 0) {
      const items = inactive.map((source) => `${source.config.slug} (${inactiveReason(source)})`)
      lines.push(`Inactive: ${items.join(', ')}`)
    }
    if (intended.some(hasGuide)) {
      lines.push("Read each source's guide.md before first tool use — calls are blocked until guide is read.")
    }
    if (unseen.length > 0) lines.push('', ...(isFirstBlock ? [] : ['New:']), ...unseen.flatMap(introduce))
    if (unseen.some(hasGuide)) {
      lines.push(
        '',
        "IMPORTANT: You MUST read a source's guide with the Read tool BEFORE using any of its tools. " +
          'Tool calls WILL BE REJECTED if the guide has not been read first.',
      )
    }
    const issues = intended.map(describeIssue).filter((issue) => issue !== undefined)
    return [`<sources>\n${lines.join('\n')}\n</sources>`, ...issues].join('\n\n')
  }
}

function hasGuide({ config, guide }: LoadedSource): boolean {
  return Boolean(guide?.raw) && !GUIDE_EXEMPT_SLUGS.includes(config.slug)
}

function introduce(source: LoadedSource): string[] {
  const { slug, tagline, provider } = source.config
  const line = `- ${slug}: ${tagline || provider}`
  return hasGuide(source) ? [line, `  Guide: ${join(source.folderPath, 'guide.md')}`] : [line]
}

function inactiveReason({ config }: LoadedSource): string {
  if (!config.enabled) return 'disabled'
  return config.connectionStatus === 'needs_auth' ? 'needs auth' : 'inactive'
}

function describeIssue({ config }: LoadedSource): string | undefined {
  const { slug, connectionStatus: status, connectionError } = config
  if (status !== 'needs_auth' && status !== 'failed') return undefined
  const error = connectionError ? `\nError: ${connectionError}` : ''
  return `<source_issue source="${slug}" status="${status}">${error}\n</source_issue>`
}
