import { matchPatterns } from '../../utils/match-patterns'
import {
  findFolders,
  isGit,
  leavesFolder,
  staysInFolder,
  usesSessionFolders,
  type CommandPlace,
} from './command-folders'
import { judgeShellCommand } from './command-rejection'
import { mayRunGit, staysInRepository } from './git-programs'
import { readsKeys } from './key-reading'
import type { MergedPermissionsConfig } from './merged-permissions'
import type { PermissionManager } from './permission-manager'
import { readsProcesses } from './process-secrets'
import { runsProjectPrograms } from './project-programs'

interface ShellLine {
  command: string
  /** As the agent gave it; else the line runs in the working folder. */
  directory: unknown
  /** Those of its commands that the user's rules allow by themselves. */
  allowed?: readonly string[]
  place: CommandPlace
}

/**
 * Whether a line may run without asking: each of its commands is allowed or only reads, and nothing else happens in it.
 */
export async function isLineAllowed(
  { command, directory, allowed, place }: ShellLine,
  permissions: PermissionManager,
  config: MergedPermissionsConfig,
): Promise<boolean> {
  const { rejection, ...judged } = await judgeShellCommand(command, config)
  const asked = permissions.readLine(command, directory, allowed)
  const { commands, inputs } = asked ?? judged
  const folders = findFolders(commands, directory, place)
  if (!folders || readsProcesses(commands, folders) || readsKeys({ commands, inputs }, folders)) return false
  const onlyReads = async (known: string[][]) =>
    !runsProjectPrograms(known, folders) &&
    (!known.some(isGit) || (await mayRunGit(commands, folders, place)))
  if (!asked) return !rejection && onlyReads(commands)
  // What was allowed holds where the agent works: other folders, and repositories, may start programs of their own.
  const usesOwnFolders = usesSessionFolders(commands, folders, place)
  const isInFolder = staysInFolder(folders, place)
  const isInRepository = !commands.some(isGit) || (await staysInRepository(folders, place))
  const isHere = (words: string[]) =>
    asked.agreed.has(words) ||
    (isGit(words) ? isInRepository : isInFolder && !leavesFolder(words, directory, place))
  const unknown = [...asked.unknown, ...commands.filter((words) => usesOwnFolders || !isHere(words))]
  if (unknown.length === 0) return true
  const patterns = config.readOnlyBashPatterns.map(({ regex }) => regex)
  const texts = unknown.map((words) => words.join(' '))
  if (rejection && !matchPatterns(patterns, texts).every(Boolean)) return false
  return onlyReads(unknown)
}
