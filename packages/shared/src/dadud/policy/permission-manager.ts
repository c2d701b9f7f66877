import { existsSync } from 'node:fs'
import { basename, dirname, extname, join } from 'node:path'
import { matchesAny } from '../../utils/match-patterns'
import { followLinks } from '../../utils/path-containment'
import { expandPath, isPathInsideOrEqual } from '../../utils/paths'
import { EXPORT_TOOL } from '../permission-request'
import { validateBashCommand } from './bash-validator'
import { getCoverage, getDownloadHosts } from './command-coverage'
import { isGit } from './command-folders'
import { FILE_WRITE_TOOLS } from './merged-permissions'
import type { SeenCommand, ShellCommands } from './shell-validation'

const ANY = [/^/]

/**
 * They change the shell itself, and so what the rest of a line does. As a part of other lines, none of them is what the
 * user agreed to.
 */
const CHANGES_SHELL = new Set(
  `. alias bind break builtin cd command compgen complete compopt continue coproc declare dirs disown enable eval exec
  export fc getopts hash history let local mapfile popd printf pushd read readarray readonly return set shift shopt source
  trap typeset ulimit umask unalias unset`.split(/\s+/),
)

const ENDS_LINE = /^exit( (\d+|\$\?))?$/

/** What a project calls so is a check of its own, also in the folders of its packages. */
const NAMED_CHECK = /^((npm|pnpm|yarn|bun) (run )?|make |just |task )(test|lint|check|type-?check)$/

/** The folders above that belong to the same project: what was installed or cloned into it is another one. */
function listProjectFolders(folder: string): string[] {
  const parent = dirname(folder)
  const isTop = parent === folder || basename(parent) === 'node_modules' || existsSync(join(folder, '.git'))
  return [folder, ...(isTop ? [] : listProjectFolders(parent))]
}

/** Beside a file with an ending, the others with the same one. A Makefile or a .env is a thing of its own. */
function nameKind(path: string): string {
  const target = followLinks(path)
  const ending = extname(target)
  return ending ? join(dirname(target), `*${ending.toLowerCase()}`) : target
}

export interface AskedLine extends ShellCommands {
  /** What the user has agreed to word by word, in the very folder. */
  agreed: ReadonlySet<string[]>
  /** What the line runs beyond what they allowed. */
  unknown: string[][]
}

/** What the user has allowed for the rest of a session. */
export class PermissionManager {
  private readonly alwaysAllowedCommands = new Set<string>()
  private readonly alwaysAllowedDomains = new Set<string>()
  private readonly alwaysAllowedTools = new Set<string>()
  /** Files that the agent may edit wherever they lie, each with its kind. */
  private readonly editedFiles = new Set<string>()
  /** Whole commands, each with its folders. */
  private readonly agreedCommands = new Map<string, Set<string>>()
  private limits?: string

  /** What a program does depends on the project, so that a command is allowed in the folder where the user saw it. */
  constructor(private readonly getFolder: () => string) {}

  /** The user chose "always allow" for this call. Beside what only reads, they meant the one command that does more. */
  remember(
    toolName: string,
    input: Record<string, unknown>,
    readOnly: readonly RegExp[],
    allowed?: readonly string[],
  ): void {
    if (toolName === EXPORT_TOOL) this.alwaysAllowedTools.add(toolName)
    // Who lets the agent edit files doesn't care by which tool it does so.
    if (FILE_WRITE_TOOLS.has(toolName)) {
      for (const tool of FILE_WRITE_TOOLS) this.alwaysAllowedTools.add(tool)
      const { file_path: filePath, notebook_path: path = filePath } = input
      if (typeof path === 'string') this.editedFiles.add(followLinks(path)).add(nameKind(path))
    }
    const { command: line, directory } = input
    if (toolName !== 'Bash' || typeof line !== 'string' || process.platform === 'win32') return
    let changing: SeenCommand | undefined
    let git: SeenCommand | undefined
    const free = new Set<string[]>()
    const covers = (command: SeenCommand) => {
      const { words, folders } = command
      const isAgreed = this.hasAgreed(command, allowed)
      const isAllowed = isAgreed || this.isCommandAllowed(words, folders)
      if (isAllowed || matchesAny(readOnly, words.join(' '))) {
        free.add(words)
        if (!isAllowed && isGit(words)) git ??= command
        return isAgreed
      }
      if (changing) return false
      changing = command
      return true
    }
    const { reason, commands } = this.read(line, directory, covers)
    // Some repositories have git start programs in order to read, so that it is asked about by itself.
    const asked = changing ?? git
    // Of several, nobody looks at the second; and what follows a condition was not agreed to without it.
    if (reason || !asked?.isCertain) return
    const { words, text, folders, isFed } = asked
    const [folder, ...otherFolders] = folders
    const isOnlyOne = commands.every((each) => each === words || free.has(each))
    if (!folder || otherFolders.length > 0 || !isOnlyOne) return
    if (!isFed) this.agreedCommands.set(text, new Set(this.agreedCommands.get(text)).add(followLinks(folder)))
    const isHere = isPathInsideOrEqual(this.getFolder(), folder)
    if (!isHere || validateBashCommand(text, { patterns: ANY }).reason) return
    for (const host of getDownloadHosts(words) ?? []) this.alwaysAllowedDomains.add(host)
    const coverage = getCoverage(words)
    if (!coverage) return
    for (const place of this.placeCoverage(coverage, folders)) this.alwaysAllowedCommands.add(place)
  }

  /** Whoever chooses again to be asked about edits means those, too, that they let pass before. */
  forgetEdits(): void {
    for (const tool of FILE_WRITE_TOOLS) this.alwaysAllowedTools.delete(tool)
    this.editedFiles.clear()
  }

  /** The user has let the agent edit this very file. */
  mayEditFile(path: string): boolean {
    return this.editedFiles.has(followLinks(path))
  }

  /** The user has let the agent edit this file, or one of its kind that lies beside it. */
  mayEditKind(path: string): boolean {
    return this.editedFiles.has(nameKind(path))
  }

  /** Whoever forbids something else may mean what they allowed before. */
  holdTo(limits: string | undefined): void {
    if (this.holdsTo(limits)) return
    if (this.limits !== undefined) {
      const { alwaysAllowedCommands, alwaysAllowedDomains, alwaysAllowedTools, agreedCommands } = this
      for (const allowed of [alwaysAllowedCommands, alwaysAllowedDomains, alwaysAllowedTools, agreedCommands])
        allowed.clear()
      this.editedFiles.clear()
    }
    this.limits = limits
  }

  /** The user may have forbidden something else since they were asked. */
  holdsTo(limits: string | undefined): boolean {
    return limits === undefined || limits === this.limits
  }

  isToolAllowed(toolName: string): boolean {
    return this.alwaysAllowedTools.has(toolName)
  }

  /** Nothing where the line does more than to run commands. `allowed` are those that the user's rules allow, too. */
  readLine(line: string, directory: unknown, allowed?: readonly string[]): AskedLine | undefined {
    // Only bash is read here; elsewhere the engine remembers whole commands.
    if (process.platform === 'win32') return undefined
    const agreed = new Set<string[]>()
    const places = new Map<string[], readonly string[]>()
    const covers = (command: SeenCommand) => {
      places.set(command.words, command.folders)
      return this.hasAgreed(command, allowed) && agreed.add(command.words).size > 0
    }
    const { reason, ...found } = this.read(line, directory, covers)
    if (reason || found.commands.length === 0) return undefined
    const unknown = found.commands.filter(
      (words) =>
        !agreed.has(words) &&
        !this.isCommandAllowed(words, places.get(words)!) &&
        !ENDS_LINE.test(words.join(' ')),
    )
    return { ...found, agreed, unknown }
  }

  private read(line: string, directory: unknown, covers: (command: SeenCommand) => boolean) {
    const folder = expandPath(typeof directory === 'string' ? directory : '.', this.getFolder())
    return validateBashCommand(line, { patterns: ANY, consent: { folder, covers } })
  }

  private hasAgreed(
    { words: [program = ''], text, folders, isFed }: SeenCommand,
    allowed: readonly string[] = [],
  ): boolean {
    if (isFed || CHANGES_SHELL.has(program) || /[*?[]/.test(program)) return false
    const isHere = folders.every((folder) => isPathInsideOrEqual(this.getFolder(), folder))
    if (isHere && allowed.includes(text)) return true
    const agreed = this.agreedCommands.get(text)
    if (!agreed) return false
    return folders.map(followLinks).every((folder) => {
      const places = NAMED_CHECK.test(text) ? listProjectFolders(folder) : [folder]
      return places.some((place) => agreed.has(place))
    })
  }

  private isCommandAllowed(words: readonly string[], folders: readonly string[]): boolean {
    const coverage = getCoverage(words)
    if (coverage)
      return this.placeCoverage(coverage, folders).every((place) => this.alwaysAllowedCommands.has(place))
    return getDownloadHosts(words)?.every((host) => this.alwaysAllowedDomains.has(host)) ?? false
  }

  /** Which database dbt changes is also a matter of the folder in which it runs. */
  private placeCoverage(coverage: string, folders: readonly string[]): string[] {
    const places = /(^|\/)dbt /.test(coverage) ? folders : [this.getFolder()]
    return places.map((place) => `${place}\0${coverage}`)
  }
}
