/*
 * Explains why a command matched none of the read-only patterns. Each pattern becomes an
 * automaton, kept for later calls, and the command is walked through it character by character;
 * the pattern that gets furthest is reported, with the place where it stopped and, for some
 * mistakes, a suggestion.
 */
import { JS, NFA, type ReadonlyNFA } from 'refa'
import type { ReadOnlyBashPattern } from './merged-permissions'

/** How far the closest pattern goes along with a command, so that the agent can correct it. */
export interface PatternMismatchAnalysis {
  matchedPrefix: string
  failedAtPosition: number
  failedToken: string
  bestMatchPattern: Pick<ReadOnlyBashPattern, 'source' | 'comment'>
  suggestion?: string
}

const MAX_NODES = 2000
/** It is only advice. */
const TIME_LIMIT_MS = 100
const MAX_COMMAND_LENGTH = 1000

/**
 * Null is kept as well, so a pattern that failed once is not parsed again; undefined means not
 * tried yet.
 */
const automata = new WeakMap<ReadOnlyBashPattern, ReadonlyNFA | null>()

/** Null for an expression that is no plain one, or a huge one. */
function getAutomaton(pattern: ReadOnlyBashPattern): ReadonlyNFA | null {
  const known = automata.get(pattern)
  if (known !== undefined) return known
  let automaton: ReadonlyNFA | null = null
  try {
    // The walk starts at the first character anyway, so the anchor is not needed.
    const source = pattern.source.replace(/^\^/, '').replace(/\$$/, '').replaceAll('\\b', '')
    const { expression, maxCharacter } = JS.Parser.fromLiteral({ source, flags: '' }).parse({
      assertions: 'ignore',
      maxNodes: MAX_NODES,
    })
    // Throws when the automaton outgrows the limit, which ends in null like a parse error.
    automaton = NFA.fromRegex(expression, { maxCharacter }, {}, new NFA.LimitedNodeFactory(MAX_NODES))
  } catch {
    // It still allows commands; it just can't explain itself.
  }
  automata.set(pattern, automaton)
  return automaton
}

/** How many characters may be the beginning of a match. */
function countAccepted({ initial }: ReadonlyNFA, text: string): number {
  // All states reachable so far are followed at once, so alternatives need no backtracking.
  let states = new Set([initial])
  for (let count = 0; count < text.length; count++) {
    const next = new Set<typeof initial>()
    for (const state of states) {
      for (const [target, characters] of state.out)
        if (characters.has(text.charCodeAt(count))) next.add(target)
    }
    if (next.size === 0) return count
    states = next
  }
  // Whether a final state was reached is not asked: a command that merely stops too early counts
  // in full.
  return text.length
}

export function analyzePatternMismatch(
  command: string,
  patterns: readonly ReadOnlyBashPattern[],
): PatternMismatchAnalysis | undefined {
  const text = command.trim().slice(0, MAX_COMMAND_LENGTH)
  const deadline = performance.now() + TIME_LIMIT_MS
  let best: { pattern: ReadOnlyBashPattern; count: number } | undefined
  for (const pattern of patterns) {
    // Checked between patterns only; when time is up, the best so far is used.
    if (performance.now() > deadline) break
    const automaton = getAutomaton(pattern)
    const count = automaton ? countAccepted(automaton, text) : 0
    // On a tie the earlier pattern stays, and one that accepts no character is never chosen.
    if (count > (best?.count ?? 0)) best = { pattern, count }
  }
  if (!best) return undefined
  const { pattern, count } = best
  const failedToken = /\S+/.exec(text.slice(count))?.[0] ?? ''
  // The walk may stop within a word. For `git stauts` against `^git status$` the count is 7,
  // `failedToken` is `uts`, and this joins `sta` and `uts` to `stauts`.
  const wholeWord =
    (/\S*$/.exec(text.slice(0, count))?.[0] ?? '') + (/^\S*/.exec(text.slice(count))?.[0] ?? '')
  const suggestion = generateMismatchSuggestion(text, wholeWord, pattern)
  return {
    matchedPrefix: text.slice(0, count),
    failedAtPosition: count,
    failedToken,
    bestMatchPattern: { source: pattern.source, comment: pattern.comment },
    ...(suggestion && { suggestion }),
  }
}

const COMMANDS_WITH_SUBCOMMANDS = ['git', 'gh', 'docker', 'kubectl', 'npm', 'yarn', 'cargo']
const READING_SUBCOMMANDS = ['status', 'log', 'diff', 'show', 'branch', 'list', 'view', 'get', 'describe']

function generateMismatchSuggestion(
  command: string,
  token: string,
  { comment = '' }: ReadOnlyBashPattern,
): string | undefined {
  const [program = '', ...words] = command.split(/\s+/)
  const first = program.toLowerCase()
  if (token.startsWith('-')) {
    if (!COMMANDS_WITH_SUBCOMMANDS.includes(first)) return undefined
    // In `git -C /x status`, `-C` is passed over as a flag and `/x` as a path, which leaves
    // `status`.
    const candidate = words.find((word) => !word.startsWith('-') && !word.includes('/'))
    return candidate
      ? `The pattern expects \`${first} <subcommand>\` directly, but found flag \`${token}\` first. Try running from within the target directory, or use: \`${first} ${candidate} ...\``
      : `The pattern expects a subcommand after \`${first}\`, but found flag \`${token}\`. Run from the target directory or switch to Ask before edits, Edit automatically, or YOLO.`
  }
  const typed = token.toLowerCase()
  // The pattern's comment must mention the word, so without a comment nothing is suggested.
  // `stauts` gives `status`: same first two letters, and lengths at most two apart.
  const meant = READING_SUBCOMMANDS.find(
    (word) =>
      comment.toLowerCase().includes(word) &&
      word !== typed &&
      Math.abs(word.length - typed.length) <= 2 &&
      word.slice(0, 2) === typed.slice(0, 2),
  )
  return meant && `Did you mean \`${first} ${meant}\` instead of \`${first} ${token}\`?`
}
