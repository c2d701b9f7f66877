/*
 * Describes two playground entries, one for a searchable session list and one for a single session
 * row, as data: a component, the controls for its props, and named variants. Both draw on the same
 * preview module, and the row entry uses one shared sample session throughout. Values chosen in
 * the controls or a variant reach the preview components as plain props, so nothing here searches
 * or counts. Match counts and result counts are stated by hand.
 */
import {
  FIRST_SESSION,
  SessionItemPreview,
  SessionListSearchPreview,
  type SessionItemPreviewProps,
} from '../../demos/sessions/session-previews'
import { entry } from '../entry'
import { choice, flag, number, text } from '../prop-controls'

/**
 * Builds a variant for the single row with the sample session already in its props. The caller's
 * props are spread last, so they win over the default on a shared key. For example, the 'Flagged'
 * call yields props of { item: FIRST_SESSION, flagged: true }.
 */
const item = (name: string, description: string, props: SessionItemPreviewProps) => ({
  name,
  description,
  props: { item: FIRST_SESSION, ...props },
})

/**
 * The numbers in the list variants are independent of one another: 'With Match Badge' passes
 * chatMatchCount 5 and resultCount 47, and neither is derived from the query 'auth'. resultCount
 * starts as undefined, which keeps "no count given" apart from a real zero, as passed by 'No
 * Results'. selectedIndex counts from 0, so its maximum of 3 allows four positions.
 */
export const sessionItemComponents = [
  entry({
    id: 'session-list-search',
    name: 'SessionList Search States',
    category: 'Session List',
    description: 'Session list using real SessionItem components with search and badges',
    component: SessionListSearchPreview,
    props: [
      text('searchQuery', 'Current search query text', '', 'Search...'),
      flag('showSearchInput', 'Show the search input bar', true),
      flag('isSearching', 'Show loading spinner while searching'),
      number('selectedIndex', 'Index of selected session (0-based)', 0, { min: 0, max: 3, step: 1 }),
      number('chatMatchCount', 'Number of matches in chat (shows yellow badge)', 0, {
        min: 0,
        max: 50,
        step: 1,
      }),
      flag('showNoResults', 'Show empty/no results state'),
      {
        name: 'resultCount',
        description: 'Explicit result count to display',
        control: { type: 'number', min: 0, max: 999, step: 1 },
        defaultValue: undefined,
      },
    ],
    variants: [
      {
        name: 'Default (No Search)',
        description: 'Normal session list without search active',
        props: { searchQuery: '', showSearchInput: false },
      },
      {
        name: 'Search Active',
        description: 'Search input visible, no query yet',
        props: { searchQuery: '', showSearchInput: true },
      },
      {
        name: 'Title Match Highlight',
        description: 'Search query matching session titles',
        props: { searchQuery: 'auth', selectedIndex: 0, resultCount: 2 },
      },
      {
        name: 'With Match Badge',
        description: 'Selected session with yellow match count badge',
        props: { searchQuery: 'auth', selectedIndex: 0, chatMatchCount: 5, resultCount: 47 },
      },
      {
        name: 'Searching (Loading)',
        description: 'Content search in progress',
        props: { searchQuery: 'complex query', isSearching: true },
      },
      {
        name: 'No Results',
        description: 'Search returned no matches',
        props: { searchQuery: 'xyznonexistent', showNoResults: true, resultCount: 0 },
      },
    ],
  }),
  entry({
    id: 'session-item-search',
    name: 'SessionItem States',
    category: 'Session List',
    description: 'Individual real SessionItem showing visual states with search and badges',
    component: SessionItemPreview,
    props: [
      choice('state', 'Indicator state shown next to status icon', 'none', {
        None: 'none',
        Loading: 'loading',
        Plan: 'plan',
        New: 'new',
      }),
      text('searchQuery', 'Search query for highlighting', '', 'Search...'),
      flag('isSelected', 'Whether this session is selected'),
      number('chatMatchCount', 'Number of matches (shows yellow badge)', 0, { min: 0, max: 50, step: 1 }),
      flag('flagged', 'Whether the session is flagged'),
    ],
    variants: [
      item('Default', 'Normal state without indicators', { state: 'none' }),
      item('Loading', 'Session is processing (shows spinner)', { state: 'loading' }),
      item('Plan Pending', 'Session has a pending plan (shows compass icon)', { state: 'plan' }),
      item('New / Unread', 'Session has unread messages (shows accent dot)', { state: 'new' }),
      item('Flagged', 'Session is flagged', { flagged: true }),
      item('Title Highlighted', 'Search query highlights in title', { searchQuery: 'auth' }),
      item('Selected with Match Badge', 'Selected session with yellow match count badge', {
        searchQuery: 'auth',
        isSelected: true,
        chatMatchCount: 5,
      }),
    ],
    // Supplies the session, which has no control of its own in the props above.
    mockData: () => ({ item: FIRST_SESSION }),
  }),
]
