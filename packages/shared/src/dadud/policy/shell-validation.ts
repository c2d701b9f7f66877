import { errorText } from '@lumet/core/error-text'
import { matchPatterns } from '../../utils/match-patterns'

/** Why a shell command is not known to be read-only. */
export type BashValidationReason =
  | { type: 'parse_error'; error: string }
  | {
      type:
        | 'background_execution'
        | 'command_expansion'
        | 'process_substitution'
        | 'parameter_expansion'
        | 'brace_expansion'
        | 'script_block'
        | 'env_assignment'
      explanation: string
    }
  | { type: 'redirect'; op: string; target?: string; explanation: string }
  | { type: 'unsafe_command'; command: string; explanation: string }

/** What a line runs, as far as it was judged. */
export interface ShellCommands {
  /** The words of each command. */
  commands: string[][]
  /** The files that redirections read. */
  inputs: string[]
}

export interface ShellValidationResult extends ShellCommands {
  /** Absent for a line that is allowed. */
  reason?: BashValidationReason
}

/** One command of a line, as somebody sees it who is asked about it. */
export interface SeenCommand {
  words: string[]
  /** As it stands in the line, with its quotes and variables, and without its redirections. */
  text: string
  /** Each in which it may run. */
  folders: readonly string[]
  /** Whether the line also says what the command reads, such as lines for a shell. */
  isFed: boolean
  /** Whether it runs whatever becomes of the other commands. */
  isCertain: boolean
}

export interface BashRules {
  patterns: readonly RegExp[]
  /** Whether the line may write the file of this absolute path. */
  mayWrite?: (path: string) => boolean
  /** Given where the user decides. */
  consent?: {
    /** Where the line begins. */
    folder: string
    /** Whether they have agreed to this very command, whatever its arguments do. */
    covers: (command: SeenCommand) => boolean
  }
}

export const NOT_LISTED = 'Command is not in the read-only allowlist'

class Refusal extends Error {
  constructor(readonly reason: BashValidationReason) {
    super(reason.type)
  }
}

/** Ends the walk through the line. */
export function refuse(reason: BashValidationReason): never {
  throw new Refusal(reason)
}

/** Takes each command whose arguments are harmless. */
export interface Walk extends ShellCommands, Pick<BashRules, 'mayWrite' | 'consent'> {
  /** Each in which the next command may run; known where the user decides. */
  folders: readonly string[]
  isFed: boolean
  isCertain: boolean
}

/** Every command that a walk through the parsed line comes upon has to match a pattern. */
export function validateCommands(
  { patterns, mayWrite, consent }: BashRules,
  walk: (walk: Walk) => void,
): ShellValidationResult {
  const found: ShellCommands = { commands: [], inputs: [] }
  let reason: BashValidationReason | undefined
  try {
    const folders = consent ? [consent.folder] : []
    walk({ ...found, mayWrite, consent, folders, isFed: false, isCertain: true })
  } catch (error) {
    reason = error instanceof Refusal ? error.reason : { type: 'parse_error', error: errorText(error) }
  }
  // What stands in front of a fault is told first.
  const texts = found.commands.map((words) => words.join(' '))
  const unknown = matchPatterns(patterns, texts).indexOf(false)
  if (unknown < 0) return { ...found, reason }
  return { ...found, reason: { type: 'unsafe_command', command: texts[unknown]!, explanation: NOT_LISTED } }
}
