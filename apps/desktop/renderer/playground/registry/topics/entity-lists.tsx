/*
 * Describes six playground entries: a single row, three lists of one kind each, a mixed list and
 * an interactive one. Nothing is drawn here; an entry ties a preview component to the controls
 * that edit its props and to named sets of props. Shared helpers build the controls, and two local
 * ones take over what repeats: the index of the selected row, and the three switches of the
 * interactive demo. Selection in the list entries is a position among the rows, not an id.
 */
import { InteractiveEntityListPreview } from '../../demos/entities/InteractiveEntityListPreview'
import {
  EntityRowPreview,
  MixedEntityListPreview,
  SessionEntityListPreview,
  SkillEntityListPreview,
  SourceEntityListPreview,
} from '../../demos/entities/list-previews'
import { entry } from '../entry'
import { choice, flag, number, text } from '../prop-controls'

/**
 * Makes the control for a prop whose name is fixed here, so a preview that uses it has to call the
 * prop `selectedIndex`. The lowest value, -1, can't be a position and so stands for no selection.
 * `max` is the last position offered, not a count: 3 gives 0, 1, 2 and 3, which is room for four
 * rows. Nothing here reads the length of the sample data, so a preview that gains rows needs its
 * `max` raised by hand.
 */
const selectedIndex = (description: string, defaultValue: number, max: number) =>
  number('selectedIndex', description, defaultValue, { min: -1, max, step: 1 })
/**
 * Builds a variant of the interactive entry. Without `enabled` all three switches are on; with it,
 * just the one it names. 'Keyboard', for example, gives `enableSearch: false`, `enableKeyboard:
 * true` and `enableMultiSelect: false`. All three are written out each time because their controls
 * start as on, so one left out would not be a clear "off". A further switch needs both a member in
 * the union and a line in `props`, or the variants made here would say nothing about it.
 */
const only = (name: string, description: string, enabled?: 'Search' | 'Keyboard' | 'MultiSelect') => ({
  name,
  description,
  props: {
    enableSearch: !enabled || enabled === 'Search',
    enableKeyboard: !enabled || enabled === 'Keyboard',
    enableMultiSelect: !enabled || enabled === 'MultiSelect',
  },
})

/**
 * The first argument of a control helper and the keys in a variant's `props` name the same prop
 * and have to match what the preview takes. In `typeFilter`, the keys are the labels and the
 * values are what the preview gets: 'MCP' on screen, 'mcp' in the prop. The session list starts
 * with its first row selected, the others with none. In the mixed list the index runs on across
 * the groups, so 2 means the third item overall, whichever group holds it.
 */
export const entityListComponents = [
  entry({
    id: 'entity-row',
    name: 'EntityRow',
    category: 'Entity Lists',
    description: 'Base row primitive with icon, title, badges, trailing, and menu slots',
    component: EntityRowPreview,
    layout: 'centered',
    props: [
      text('title', 'Title text', 'Sample Entity', 'Entity name...'),
      text('subtitle', 'Subtitle/description text', 'A short description', 'Description...'),
      flag('showIcon', 'Show left icon', true),
      flag('showBadges', 'Show badge row (overrides subtitle)', true),
      flag('showTrailing', 'Show trailing timestamp'),
      flag('showMenu', 'Show more menu on hover', true),
      flag('isSelected', 'Selected state'),
      flag('isInMultiSelect', 'Multi-select state (accent bar)'),
      flag('showSeparator', 'Show separator above'),
    ],
    variants: [
      {
        name: 'Minimal',
        description: 'Title only — no icon, badges, or menu',
        props: { showIcon: false, showBadges: false, showMenu: false },
      },
      {
        name: 'Source-like',
        description: 'Icon + type badge + description',
        props: { showIcon: true, showBadges: true, showTrailing: false, showMenu: true },
      },
      {
        name: 'Session-like',
        description: 'Icon + badges + trailing timestamp',
        props: { showIcon: true, showBadges: true, showTrailing: true, showMenu: true },
      },
      { name: 'Selected', description: 'Selected state with tinted background', props: { isSelected: true } },
      {
        name: 'Multi-select',
        description: 'Multi-select state with left accent bar',
        props: { isInMultiSelect: true },
      },
    ],
  }),
  entry({
    id: 'entity-list-sessions',
    name: 'Session List',
    category: 'Entity Lists',
    description: 'Session items composed with EntityRow — status icon, badges, timestamps',
    component: SessionEntityListPreview,
    layout: 'centered',
    props: [
      selectedIndex('Selected session index', 0, 3),
      flag('showMultiSelect', 'Show multi-select on first two items'),
    ],
    variants: [
      { name: 'Default', description: 'First session selected', props: { selectedIndex: 0 } },
      {
        name: 'Multi-select',
        description: 'Two sessions in multi-select',
        props: { selectedIndex: 0, showMultiSelect: true },
      },
      { name: 'No Selection', description: 'No session selected', props: { selectedIndex: -1 } },
    ],
  }),
  entry({
    id: 'entity-list-sources',
    name: 'Source List',
    category: 'Entity Lists',
    description: 'Source items composed with EntityRow — type badge, status badge, tagline',
    component: SourceEntityListPreview,
    layout: 'centered',
    props: [
      selectedIndex('Selected source index (-1 for none)', -1, 4),
      choice('typeFilter', 'Filter by source type', 'all', {
        All: 'all',
        MCP: 'mcp',
        API: 'api',
        Local: 'local',
      }),
    ],
    variants: [
      { name: 'All Sources', description: 'All source types shown', props: { typeFilter: 'all' } },
      { name: 'MCP Only', description: 'Filtered to MCP sources', props: { typeFilter: 'mcp' } },
      { name: 'With Selection', description: 'First source selected', props: { selectedIndex: 0 } },
    ],
  }),
  entry({
    id: 'entity-list-skills',
    name: 'Skill List',
    category: 'Entity Lists',
    description: 'Skill items composed with EntityRow — emoji icon, description',
    component: SkillEntityListPreview,
    layout: 'centered',
    props: [selectedIndex('Selected skill index (-1 for none)', -1, 3)],
    variants: [
      { name: 'Default', description: 'No selection', props: { selectedIndex: -1 } },
      { name: 'With Selection', description: 'First skill selected', props: { selectedIndex: 0 } },
    ],
  }),
  entry({
    id: 'entity-list-mixed',
    name: 'Mixed Entity List',
    category: 'Entity Lists',
    description: 'All entity types in one list, demonstrating grouped sections',
    component: MixedEntityListPreview,
    layout: 'centered',
    props: [
      flag('showGroups', 'Group by entity type', true),
      selectedIndex('Selected item index (flat, -1 for none)', -1, 5),
      flag('showEmpty', 'Show empty state'),
    ],
    variants: [
      {
        name: 'Grouped',
        description: 'Items grouped by Sessions, Sources, Skills',
        props: { showGroups: true },
      },
      { name: 'Flat List', description: 'All items in a single flat list', props: { showGroups: false } },
      {
        name: 'Empty State',
        description: 'No items — shows empty placeholder',
        props: { showEmpty: true },
      },
      {
        name: 'With Selection',
        description: 'Third item selected in grouped view',
        props: { showGroups: true, selectedIndex: 2 },
      },
    ],
  }),
  entry({
    id: 'entity-list-interactive',
    name: 'Interactive Entity List',
    category: 'Entity Lists',
    description:
      'Full interactive demo — keyboard nav, multi-select, search filtering via useEntityListInteractions',
    component: InteractiveEntityListPreview,
    layout: 'centered',
    props: [
      flag('enableSearch', 'Enable search filtering', true),
      flag('enableMultiSelect', 'Enable Cmd+Click / Shift+Click multi-select', true),
      flag('enableKeyboard', 'Enable arrow key navigation', true),
    ],
    variants: [
      only('Full Interactive', 'All interactions enabled — search, keyboard, multi-select'),
      only('Search Only', 'Just search filtering, no keyboard or multi-select', 'Search'),
      only('Keyboard Only', 'Arrow keys + Enter, no search or multi-select', 'Keyboard'),
      only('Multi-select Only', 'Click-based multi-select, no search or keyboard', 'MultiSelect'),
    ],
  }),
]
