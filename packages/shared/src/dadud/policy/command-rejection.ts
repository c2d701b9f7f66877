/*
 * Decides whether a shell line may run and puts a refusal into words the agent can act on.
 * `judgeShellCommand` has the line checked by the validator for the platform's shell; if that
 * gives a reason, `toRejection` turns it into one of a few kinds and adds hints and near patterns
 * from the permissions. `formatBashRejectionMessage` later makes text of the result, so a caller
 * can also use the verdict without the text. Nothing is kept between calls.
 */
import { errorText } from '@lumet/core/error-text'
import type {
  CompiledBlockedCommandHint,
  MergedPermissionsConfig,
  ReadOnlyBashPattern,
} from './merged-permissions'
import { validateBashCommand } from './bash-validator'
import { matchesAny } from '../../utils/match-patterns'
import { parsePowerShell } from './powershell-parser'
import { validatePowerShellTree } from './powershell-validator'
import type { PatternMismatchAnalysis } from './pattern-mismatch'
import {
  NOT_LISTED,
  type BashRules,
  type BashValidationReason,
  type ShellCommands,
  type ShellValidationResult,
} from './shell-validation'

/** Why a shell command may not run while the agent plans, with what helps it to do better. */
export type BashRejectionReason =
  | { type: 'control_char'; char: string; explanation: string }
  | { type: 'parse_error'; error: string }
  | { type: 'dangerous_operator'; operator: string; writeTarget?: string; explanation: string }
  | { type: 'dangerous_substitution'; pattern: string; explanation: string }
  | {
      type: 'no_safe_pattern'
      command: string
      /**
       * Set only where something other than a missing pattern is at fault. Then `relevantPatterns`
       * is empty and `mismatchAnalysis` is absent.
       */
      explanation?: string
      /**
       * At most three, and shown only where there is no `mismatchAnalysis`.
       */
      relevantPatterns: Pick<ReadOnlyBashPattern, 'source' | 'comment'>[]
      mismatchAnalysis?: PatternMismatchAnalysis
      commandHint?: CompiledBlockedCommandHint
    }

export interface BashVerdict extends ShellCommands {
  /** Absent for a command that may run. */
  rejection?: BashRejectionReason
}

/**
 * Keyed by the validator's reasons, with the syntax as the agent would have typed it. A reason
 * without an entry is shown by its own name.
 */
const SUBSTITUTIONS: Partial<Record<BashValidationReason['type'], string>> = {
  command_expansion: '$()',
  process_substitution: '<() or >()',
  parameter_expansion: '${} / $VAR',
  brace_expansion: '{a,b}',
  env_assignment: 'VAR=value',
  script_block: '{ }',
}

/** By the parser of the shell that will run it. */
export async function judgeShellCommand(
  line: string,
  config: MergedPermissionsConfig,
  mayWrite?: BashRules['mayWrite'],
): Promise<BashVerdict> {
  const command = line.trim()
  // Comes before any parser sees the text, so the verdict lists no commands or inputs.
  if (command.includes('\0')) {
    const explanation = 'Null byte can truncate strings unexpectedly'
    // `char` is a backslash and a zero, not the byte itself, so the message stays readable.
    return { commands: [], inputs: [], rejection: { type: 'control_char', char: '\\0', explanation } }
  }
  const patterns = config.readOnlyBashPatterns.map(({ regex }) => regex)
  const rules = { patterns, mayWrite }
  // `found` keeps what the validator gives besides the reason, and goes back to the caller for
  // refused lines as well.
  const { reason, ...found } =
    process.platform === 'win32'
      ? await validatePowerShellCommand(command, rules)
      : validateBashCommand(command, rules)
  // Spreading `undefined` adds no key, so `rejection` is really absent from a command that may
  // run.
  return { ...found, ...(reason && { rejection: await toRejection(reason, config) }) }
}

/**
 * An error from the parser or the validator becomes a reason like any other. The caller gets a
 * refusal, not an exception.
 */
async function validatePowerShellCommand(command: string, rules: BashRules): Promise<ShellValidationResult> {
  try {
    return validatePowerShellTree(await parsePowerShell(command), rules)
  } catch (error) {
    return { commands: [], inputs: [], reason: { type: 'parse_error', error: errorText(error) } }
  }
}

async function toRejection(
  reason: BashValidationReason,
  config: MergedPermissionsConfig,
): Promise<BashRejectionReason> {
  switch (reason.type) {
    case 'parse_error':
      return reason
    case 'redirect': {
      const { op, target, explanation } = reason
      // An empty target is left out. The message names only the operator; `writeTarget` is there
      // for other callers of the verdict.
      return { type: 'dangerous_operator', operator: op, ...(target && { writeTarget: target }), explanation }
    }
    case 'background_execution':
      return { type: 'dangerous_operator', operator: '&', explanation: reason.explanation }
    case 'unsafe_command': {
      const { command, explanation } = reason
      // Looked up before the cases part, as both results below carry it.
      const commandHint = findBlockedCommandHint(command, config)
      // Where an option is at fault, the patterns have nothing to say.
      if (explanation !== NOT_LISTED)
        return { type: 'no_safe_pattern', command, explanation, relevantPatterns: [], commandHint }
      // It takes a large library to explain a pattern.
      const { analyzePatternMismatch } = await import('./pattern-mismatch')
      // The analysis sees all patterns and may find nothing; the three relevant ones are then what
      // the message falls back on.
      return {
        type: 'no_safe_pattern',
        command,
        relevantPatterns: findRelevantPatterns(command, config.readOnlyBashPatterns),
        mismatchAnalysis: analyzePatternMismatch(command, config.readOnlyBashPatterns),
        commandHint,
      }
    }
    default: {
      const { type, explanation } = reason
      return { type: 'dangerous_substitution', pattern: SUBSTITUTIONS[type] ?? type, explanation }
    }
  }
}

const firstWord = (command: string) => /\S+/.exec(command)?.[0].toLowerCase() ?? ''

/**
 * A rough search: the word may stand anywhere in the pattern's source, so `ls` also finds one that
 * contains `false`. An empty word would be found in all of them, hence the early return.
 */
function findRelevantPatterns(command: string, patterns: readonly ReadOnlyBashPattern[]) {
  const word = firstWord(command)
  if (!word) return []
  return patterns
    .filter(({ source }) => source.toLowerCase().includes(word))
    .slice(0, 3)
    .map(({ source, comment }) => ({ source, comment }))
}

function findBlockedCommandHint(
  command: string,
  { blockedCommandHints }: MergedPermissionsConfig,
): CompiledBlockedCommandHint | undefined {
  // Cuts up to the last slash: `/usr/bin/printf a` gives `/usr/bin/printf`, then `printf`. The
  // word is in lower case by now, so a hint's `command` must be, too.
  const program = firstWord(command).replace(/^.*\//, '')
  // The first hint that fits wins, so their order counts. One with `whenNotMatchingRegex` is
  // passed over if the whole command, not just its program, matches that.
  return blockedCommandHints.find(
    (hint) =>
      hint.command === program &&
      !(hint.whenNotMatchingRegex && matchesAny([hint.whenNotMatchingRegex], command)),
  )
}

const SHORTCUT_HINT = 'SHIFT+TAB'

/** Ends each refusal: what the agent can tell its user. */
export const switchModeHint = (purpose: string) =>
  `Switch to Ask before edits, Edit automatically, or YOLO (${SHORTCUT_HINT}) to ${purpose}.`

/**
 * Has to stay below `switchModeHint`, which can't be called before its own line has run.
 */
const TO_RUN_IT = switchModeHint('run it')

/**
 * Includes the three dots: a source of 100 characters is cut to 77 plus the dots, one of 80 stays
 * whole.
 */
const MAX_PATTERN_LENGTH = 80

/** For the agent, which is to correct itself by it. */
export function formatBashRejectionMessage(
  reason: BashRejectionReason,
  config: MergedPermissionsConfig,
): string {
  switch (reason.type) {
    case 'control_char':
      return `Bash command blocked: contains "${reason.char}" character. ${reason.explanation}. ${TO_RUN_IT}`
    case 'dangerous_operator':
      // The explanation continues a sentence that starts with "This", so it must begin with a
      // verb, as in "overwrites file contents", and end without a full stop.
      return `Bash command blocked: contains "${reason.operator}" operator. This ${reason.explanation}. Run commands separately or switch to Ask mode.`
    case 'dangerous_substitution':
      return `Bash command blocked: contains ${reason.pattern} syntax. ${reason.explanation}. ${TO_RUN_IT}`
    case 'parse_error':
      return `Bash command blocked: could not parse command safely (${reason.error}).\n\n${TO_RUN_IT}`
    case 'no_safe_pattern': {
      const { command, explanation, commandHint, mismatchAnalysis, relevantPatterns } = reason
      // Each optional block brings its own blank line in front, so one that is missing leaves no
      // gap.
      return [
        `Bash command \`${command}\` is not in the read-only allowlist.`,
        ...(explanation ? ['', `${explanation}.`] : []),
        ...(commandHint ? describeHint(commandHint) : []),
        ...(mismatchAnalysis ? describeMismatch(mismatchAnalysis) : describePatterns(relevantPatterns)),
        ...formatPermissionGuidance(config),
        '',
        TO_RUN_IT,
      ].join('\n')
    }
  }
}

function describeHint({ reason, context, tryInstead = [], example }: CompiledBlockedCommandHint): string[] {
  return [
    '',
    `Why: ${reason}`,
    ...(context ? [`Context: ${context}`] : []),
    ...(tryInstead.length > 0 ? ['Try instead:', ...tryInstead.map((entry) => `  • ${entry}`)] : []),
    ...(example ? [`Example: \`${example}\``] : []),
  ]
}

function describeMismatch(analysis: PatternMismatchAnalysis): string[] {
  const { matchedPrefix, failedAtPosition, failedToken, suggestion, bestMatchPattern } = analysis
  // The position counts from zero and so equals the length of what matched: in `git stauts`, `git
  // sta` has 7 characters and `uts` starts at 7.
  return [
    '',
    ...(matchedPrefix ? [`Matched: \`${matchedPrefix}\` (${failedAtPosition} chars)`] : []),
    ...(failedToken ? [`Failed at: \`${failedToken}\` (position ${failedAtPosition})`] : []),
    ...(suggestion ? ['', suggestion] : []),
    ...(bestMatchPattern.comment
      ? ['', `Closest allowlist hint (heuristic): ${bestMatchPattern.comment}`]
      : []),
  ]
}

function describePatterns(patterns: Pick<ReadOnlyBashPattern, 'source' | 'comment'>[]): string[] {
  // The usual case where an option is at fault: no heading without patterns below it.
  if (patterns.length === 0) return []
  return [
    '',
    'Heuristic relevant pattern(s):',
    ...patterns.flatMap(({ source, comment }) => [
      `  Pattern: \`${source.length > MAX_PATTERN_LENGTH ? `${source.slice(0, MAX_PATTERN_LENGTH - 3)}...` : source}\``,
      ...(comment ? [`  → ${comment}`] : []),
    ]),
    '',
    'The command must match an allowlist pattern exactly from the start.',
  ]
}

function formatPermissionGuidance({ permissionPaths: paths }: MergedPermissionsConfig): string[] {
  // Rules merged without paths have no files to point to.
  if (!paths) return []
  return [
    '',
    'To see what commands are allowed in Plan mode, read:',
    `  • ${paths.workspacePath}`,
    `  • ${paths.appDefaultPath}`,
    '',
    'To understand the permission system and how to customize:',
    `  • ${paths.docsPath}`,
  ]
}
