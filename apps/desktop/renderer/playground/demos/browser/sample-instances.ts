/*
 * Holds named lists of browser records that look like pages open at the same time. One function
 * fills a whole record from an id, a session and a title, and small shared overrides for common
 * states are laid over it. The names of the lists are also given out as a type, so that a preset
 * can be chosen by name.
 */
import type { BrowserInstanceInfo } from '@lumet/shared/protocol/contracts/browser-pane'

/**
 * Pages given the same one of these belong to one session: in the default list this one has three
 * of the five.
 */
const COMET = '260228-high-comet'
const THISTLE = '260228-vital-thistle'
const BOBCAT = '260228-quick-bobcat'

/**
 * The extra fields are spread last and so win over each default. The id also serves as the host in
 * the url, and the session is entered both as bound and as owner. Within this module the name
 * hides the browser's global `open`.
 */
const open = (
  id: string,
  boundSessionId: string,
  title: string,
  more: Partial<BrowserInstanceInfo> = {},
): BrowserInstanceInfo => ({
  id,
  title,
  url: `https://${id}.example/`,
  favicon: null,
  isLoading: false,
  canGoBack: true,
  canGoForward: false,
  boundSessionId,
  ownerType: 'session',
  ownerSessionId: boundSessionId,
  isVisible: true,
  dadudControlActive: false,
  themeColor: null,
  ...more,
})

/**
 * This and the next two share no field, so they can be spread together in any order.
 */
const hidden = { isVisible: false }
const loading = { isLoading: true }
/**
 * Brings a theme colour along with the flag. An entry that should be controlled but have no colour
 * sets the flag by itself, as 'run-1' does.
 */
const worked = { dadudControlActive: true, themeColor: 'lch(96.667% 0 282.863 / 1)' }

/** Web pages as they may be open side by side. */
export const SAMPLE_INSTANCES = {
  default: [
    open('mock-1', COMET, 'localhost', { themeColor: '#4f46e5' }),
    open('mock-2', THISTLE, 'Issues', { ...loading, ...worked }),
    open('mock-3', BOBCAT, 'Holidays', { ...hidden, themeColor: '#6db33f' }),
    open('mock-4', COMET, 'Source', { themeColor: '#1e2327' }),
    open('mock-5', COMET, 'Paper', { themeColor: '#002244' }),
  ],
  'long-names': [
    open('long-1', COMET, 'Orvan Code Multi-Session Browser Registry Design Review Thread (Q1 2026)'),
    open(
      'long-2',
      THISTLE,
      'CHA-999 — Extremely Long Issue Title to Validate Ellipsis and Badge Width Constraints',
      worked,
    ),
    open('long-3', BOBCAT, 'Quarterly Platform Reliability Retrospective — Working Draft', hidden),
  ],
  'many-running': [
    open('run-1', COMET, 'Monitor', { ...loading, dadudControlActive: true }),
    open('run-2', COMET, 'Issues Active Issues', { ...loading, ...worked }),
    open('run-3', THISTLE, 'Source PRs', { ...loading, themeColor: '#1e2327' }),
    open('run-4', BOBCAT, 'Holidays Reports', { ...loading, themeColor: '#6db33f' }),
    open('run-5', BOBCAT, 'Notes', { ...loading, ...hidden, themeColor: '#111111' }),
  ],
  'stress-mix': [
    open('mix-1', COMET, 'localhost'),
    open('mix-2', THISTLE, 'Add team', { ...loading, ...worked }),
    open('mix-3', BOBCAT, 'Ada Lovelace - Time Off', hidden),
    open('mix-4', COMET, 'Orvan Code OSS Repo with a Surprisingly Long Branch and Compare View Name', {
      themeColor: '#1e2327',
    }),
    open('mix-5', THISTLE, 'Board Design System', { themeColor: '#1abcfe' }),
    open('mix-6', BOBCAT, 'Shared Calendar', { ...loading, themeColor: '#1a73e8' }),
    open('mix-7', COMET, 'Paper - Gazdaság, kultúra és közélet ma', { themeColor: '#002244' }),
  ],
} satisfies Record<string, BrowserInstanceInfo[]>

/**
 * A union of the four list names. It stays exact because the table is checked with `satisfies`;
 * annotated as a Record, its keys would widen to string and a wrong preset name would pass.
 */
export type SampleInstances = keyof typeof SAMPLE_INSTANCES
