/*
 * Turns what is known of a browser page or window into plain text: snapshots, console and network
 * entries, downloads, window states and the results of window actions. A list of elements can be
 * narrowed by findElements or cut by fitSnapshot before describeSnapshot writes it under a
 * heading, with notes on what the text may lack. The functions work on their arguments alone and
 * keep nothing between calls.
 */
import { asSearched } from '@lumet/core/plain-signs'
import type {
  ConsoleEntry,
  NetworkEntry,
  PageDownload,
  PageElement,
  PageSnapshot,
} from '@lumet/shared/protocol/browser-page'
import type { BrowserInstanceInfo } from '@lumet/shared/protocol/contracts/browser-pane'
import type { BrowserLifecycleResult } from './browser-pane-fns'

const MAX_TEXT = 40_000
const MAX_INDENT = 12

/**
 * Parts that are false, undefined or empty drop out of the line. An empty value is still shown: a
 * textbox "Mail" with value "" and ref e5 becomes: - textbox "Mail" = "" e5. Plain text stands
 * without its role or quotes.
 */
export function describeElement({ ref, role, name, value, states = [], depth, row }: PageElement): string {
  const parts = [
    role === 'text' ? name : `${role}${name && ` "${name}"`}`,
    value !== undefined && `= "${value}"`,
    states.length > 0 && `(${states.join(', ')})`,
    ref,
    row && `in "${row}"`,
  ]
  // Deeper levels than 12 share one indent of 24 spaces, so that deep nesting does not use up the
  // text.
  return `${'  '.repeat(Math.min(depth, MAX_INDENT))}- ${parts.filter(Boolean).join(' ')}`
}

const PART =
  'Only a part of this page has come: it still loads, or the line was cut. Open it again before you rely on what stands here.'

const UNDRAWN_ROWS =
  'A table or list of this page has more rows than stand here: it draws only those near the ones in view. Before you count, add up or miss any, take an export or scroll through it, if need be by "evaluate".'

const SENDING =
  'The page still waits for an answer to what it has sent, so that your last step may not show yet. Run "wait network-idle" and look again before you repeat it.'

export const noteSending = ({ isSending }: Pick<PageSnapshot, 'isSending'>): string[] =>
  isSending ? [SENDING] : []

/** Ends what is told of a page's text. */
export const notePart = (page: PageSnapshot): string[] => [
  ...(page.isPart ? [PART] : []),
  ...(page.hasUndrawnRows ? [UNDRAWN_ROWS] : []),
  ...noteSending(page),
]

/** As many as one text holds. */
export function fitSnapshot(elements: PageElement[]): PageElement[] {
  // The added 1 is the line break. With lines of 99 characters, 400 elements come to exactly
  // 40,000 and fit, while the 401st is cut with all behind it. The heading and the notes are not
  // counted. If the first element alone is too long, the list comes back empty.
  let length = 0
  const end = elements.findIndex((element) => (length += describeElement(element).length + 1) > MAX_TEXT)
  return end < 0 ? elements : elements.slice(0, end)
}

/**
 * The number of lines left out comes from the caller in left, since the elements given here are
 * already the shortened ones.
 */
export function describeSnapshot(page: PageSnapshot, left = 0): string {
  const { url, title, elements } = page
  const lines = elements.map(describeElement)
  const note = left > 0 ? [`… and ${left} more lines. Use "find words" for what is missing.`] : []
  return [`${title || 'Untitled'} — ${url}`, ...lines, ...note, ...notePart(page)].join('\n')
}

/**
 * All words have to occur, in whatever order and spread over role, name and value. Both sides go
 * through asSearched, or they would not compare alike. Without words, all elements match.
 */
export function findElements(elements: PageElement[], words: string[]): PageElement[] {
  const wanted = words.map(asSearched)
  return elements.filter(({ role, name, value = '' }) => {
    const text = asSearched(`${role} ${name} ${value}`)
    return wanted.every((word) => text.includes(word))
  })
}

export const describeConsole = (entries: ConsoleEntry[]) =>
  entries.map(({ level, text }) => `[${level}] ${text}`).join('\n') ||
  'The page has written nothing to its console.'

/**
 * An error takes the place of the status, and a request that has neither counts as running.
 */
export const describeNetwork = (entries: NetworkEntry[]) =>
  entries
    .map(
      ({ method, url, type, status, error }) => `${method} ${error ?? status ?? 'running'} ${url} (${type})`,
    )
    .join('\n') || 'The page has asked for nothing yet.'

export const describeDownloads = (downloads: PageDownload[]) =>
  downloads.map(({ name, state, path }) => `${name}: ${state}${path ? `, ${path}` : ''}`).join('\n') ||
  'There are no downloads.'

export function describeWindow(window: BrowserInstanceInfo): string {
  const { id, title, url, isVisible, boundSessionId, ownerSessionId, dadudControlActive } = window
  // A lock outranks ownership: a window that has both sessions set is told as locked.
  const use = boundSessionId
    ? `locked to session ${boundSessionId}`
    : ownerSessionId
      ? `owned by session ${ownerSessionId}`
      : 'free'
  const state = [isVisible ? 'shown' : 'hidden', use, dadudControlActive && 'an agent is at work']
  return `${id}: ${title || 'Untitled'} — ${url || 'about:blank'} (${state.filter(Boolean).join(', ')})`
}

export function describeLifecycle(result: BrowserLifecycleResult): string {
  const { action, requestedInstanceId, resolvedInstanceId, affectedIds, reason } = result
  if (action !== 'noop') {
    // Without a resolved id the sentence speaks of "Browser windows", with one of "Browser window"
    // and the id.
    const resolved = resolvedInstanceId && ` ${resolvedInstanceId}`
    return `Browser window${resolved ?? 's'} ${action}. Affected: ${affectedIds.join(', ')}`
  }
  const requested = requestedInstanceId && `Requested: ${requestedInstanceId}`
  return ['No window state changed.', reason, requested].filter(Boolean).join(' ')
}
