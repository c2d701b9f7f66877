import { existsSync, statSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { getHomeConfigDir } from '../../config/user-folder'
import { getSourcePath } from '../../sources/source-paths'
import { isReservedSourceSlug, SOURCE_SLUG_REGEX } from '../../sources/source-slug'
import { expandPath } from '../../utils/paths'
import { isBrowserToolNameOrAlias } from '../browser-tool-names'

/** A model may have a reason not to read; it is told once. */
const MAX_REJECTIONS = 1

interface Guide {
  path: string
  /** Refuses until the guide has been read, however often the model tries. */
  isStrict: boolean
  explain(path: string): string
}

/** The guide that has to be read before a tool is used, where there is one. */
function findGuide(toolName: string, workspaceRootPath: string): Guide | undefined {
  const guide = isBrowserToolNameOrAlias(toolName)
    ? {
        path: join(getHomeConfigDir(), 'docs', 'browser-tools.md'),
        isStrict: true,
        explain: (path: string) =>
          `You must read the browser tools guide before using browser automation. Please read the file at ${path} first, then retry.`,
      }
    : findSourceGuide(toolName, workspaceRootPath)
  return guide && existsSync(guide.path) ? guide : undefined
}

function findSourceGuide(toolName: string, workspaceRootPath: string): Guide | undefined {
  const slug = /^(?:mcp__(.+?)__.|api_(.+))/.exec(toolName)?.slice(1).find(Boolean)
  if (!slug || !SOURCE_SLUG_REGEX.test(slug) || isReservedSourceSlug(slug)) return undefined
  return {
    path: resolve(getSourcePath(workspaceRootPath, slug), 'guide.md'),
    isStrict: false,
    explain: (path) =>
      `You must read the source guide before using this tool. Please read the file at ${path} first, then retry.`,
  }
}

/** Somebody may change a guide in the middle of a chat. */
const lastChangeOf = (path: string): number | undefined => statSync(path, { throwIfNoEntry: false })?.mtimeMs

/** Turns a model back that uses a source or the browser without having read how. */
export class PrerequisiteManager {
  /** With the time of their last change by then. */
  private readonly readFiles = new Map<string, number | undefined>()
  private readonly rejectionCounts = new Map<string, number>()
  private readonly pendingSkillPaths = new Set<string>()

  /** The instructions of skills that the user mentioned: they are read before anything else is done. */
  registerSkillPrerequisites(paths: readonly string[]): void {
    for (const path of paths) this.pendingSkillPaths.add(expandPath(path))
  }

  /** Gives what the model is told instead; nothing for a call that may go on. */
  checkPrerequisites(toolName: string, workspaceRootPath: string): string | undefined {
    return this.checkSkills(toolName) ?? this.checkGuide(toolName, workspaceRootPath)
  }

  private checkSkills(toolName: string): string | undefined {
    if (this.pendingSkillPaths.size === 0 || toolName === 'Read') return undefined
    const paths = [...this.pendingSkillPaths].join(', ')
    if (this.countRejection(`skill:${paths}`) <= MAX_REJECTIONS) {
      return `You must read the skill instruction files before proceeding. Use Read or \`cat\` via Bash to read: ${paths}`
    }
    this.pendingSkillPaths.clear()
    return undefined
  }

  private countRejection(key: string): number {
    const count = (this.rejectionCounts.get(key) ?? 0) + 1
    this.rejectionCounts.set(key, count)
    return count
  }

  private checkGuide(toolName: string, workspaceRootPath: string): string | undefined {
    const guide = findGuide(toolName, workspaceRootPath)
    if (!guide) return undefined
    const lastChange = lastChangeOf(guide.path)
    if (this.readFiles.has(guide.path) && this.readFiles.get(guide.path) === lastChange) return undefined
    const count = this.countRejection(`${guide.path} ${lastChange}`)
    return guide.isStrict || count <= MAX_REJECTIONS ? guide.explain(guide.path) : undefined
  }

  trackReadTool(input: Record<string, unknown>, workingDirectory: string): void {
    const path = input.file_path || input.path
    if (typeof path === 'string') this.noteRead(expandPath(path, workingDirectory))
  }

  /** Whether the command reads a skill's instructions, and so may go on. */
  trackBashSkillRead({ command }: Record<string, unknown>): boolean {
    if (typeof command !== 'string') return false
    const found = [...this.pendingSkillPaths].filter((path) => command.includes(path))
    for (const path of found) this.noteRead(path)
    return found.length > 0
  }

  private noteRead(path: string): void {
    this.readFiles.set(path, lastChangeOf(path))
    this.pendingSkillPaths.delete(path)
  }

  /** For a model that no longer has in view what it read. */
  resetReadState(): void {
    this.readFiles.clear()
    this.rejectionCounts.clear()
    this.pendingSkillPaths.clear()
  }
}
