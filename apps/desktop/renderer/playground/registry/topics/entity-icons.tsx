/*
 * Shows the icons of sources, skills and labels, along with the dots for status and colour. Icons
 * are defined here as already resolved values, so the variants reach each kind of rendering
 * without looking up a file. Sources are copies of one mock record with another type. Only the
 * source avatar is wrapped in the mock app shell.
 */
import type { LoadedSource } from '@lumet/shared/sources/source-types'
import { EntityIcon, type EntityIconProps, type IconSize } from '@/components/icons/EntityIcon'
import { LabelIcon } from '@/components/icons/LabelIcon'
import { SourceAvatar } from '@/components/icons/SourceAvatar'
import { SourceStatusIndicator } from '@/components/icons/SourceStatusIndicator'
import { McpIcon } from '@/components/icons/line-icons'
import type { ResolvedEntityIcon } from '@/lib/icons/entity-icons'
import type { SourceConnectionStatus } from '@/lib/source-connection'
import { mockSources } from '../../mock-records'
import { PlaygroundAppShellProvider } from '../../PlaygroundAppShellProvider'
import { entry, type PropDefinition } from '../entry'

/**
 * Smallest to largest, in the order the select shows them. The status indicator gets a shorter
 * list of its own, which ends at 'md'.
 */
const SIZES: IconSize[] = ['xs', 'sm', 'md', 'lg', 'xl']
/**
 * Builds a select whose labels are the values themselves, so 'xl' is both shown and passed on.
 */
const choice = (values: string[]): PropDefinition['control'] => ({
  type: 'select',
  options: values.map((value) => ({ label: value, value })),
})

/**
 * The attributes go on the svg element and so apply to all shapes inside, unless a shape sets its
 * own. The content is inserted as it stands and must be valid SVG.
 */
const drawing = (content: string, attributes = '') =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24" ${attributes}>${content}</svg>`

/**
 * Each entry becomes a variant under its key. 'None' is kept as a key with the value undefined, so
 * that the case without an icon, where fallbackIcon is needed, gets a variant too. The one-colour
 * drawing uses currentColor and follows the text around it, while the other has fixed colours: the
 * large circle has no fill and is black by default, the small one is red.
 */
const ICONS: Record<string, ResolvedEntityIcon | undefined> = {
  None: undefined,
  Emoji: { kind: 'emoji', value: '🧭' },
  'One colour': {
    kind: 'drawing',
    value: drawing('<circle cx="12" cy="12" r="9"/>', 'fill="none" stroke="currentColor" stroke-width="3"'),
  },
  'Several colours': {
    kind: 'drawing',
    value: drawing('<circle cx="12" cy="12" r="11"/><circle cx="12" cy="12" r="5" fill="#e33"/>'),
  },
  'Broken picture': { kind: 'image', value: 'data:image/png;base64,AA' },
}

/**
 * Sets an accent colour around the icon, which makes it visible whether a drawing takes over the
 * colour of its text or keeps its own.
 */
const Coloured = (props: EntityIconProps) => (
  <span className="text-accent-text">
    <EntityIcon {...props} />
  </span>
)

/**
 * Copies the source and its config, so the shared mock record stays unchanged. The new fields
 * follow the spread because they must win: for 'api' the slug becomes 'a-api', and the icon is
 * cleared so that the record's own icon does not hide the one for the type. Other config fields
 * stay those of the first source.
 */
const sourceOf = (type: LoadedSource['config']['type']): LoadedSource => {
  // Takes the first record, so the list must not be empty. The assertions below only quiet the
  // compiler and check nothing at run time.
  const [source] = mockSources
  return { ...source!, config: { ...source!.config, slug: `a-${type}`, type, icon: undefined } }
}
/**
 * Gives one variant for each status, in this order. The type rejects a wrong name but does not
 * notice a missing one, so a new status has to be added by hand.
 */
const STATUSES: SourceConnectionStatus[] = ['connected', 'needs_auth', 'failed', 'untested', 'local_disabled']

export const entityIconComponents = [
  entry({
    id: 'entity-avatar',
    name: 'EntityIcon',
    category: 'Avatars',
    description: 'The icon of a source or a skill, whichever kind it is',
    component: Coloured,
    props: [{ name: 'size', control: choice(SIZES), defaultValue: 'xl' }],
    variants: Object.entries(ICONS).map(([name, icon]) => ({ name, props: { icon } })),
    // Needed for the 'None' variant above all, which has no icon to show.
    mockData: () => ({ fallbackIcon: McpIcon }),
  }),
  entry({
    id: 'source-avatar',
    name: 'SourceAvatar',
    category: 'Avatars',
    description: 'A source’s icon, with a dot that says whether it is connected',
    component: SourceAvatar,
    wrapper: PlaygroundAppShellProvider,
    props: [
      { name: 'size', control: choice(SIZES), defaultValue: 'xl' },
      { name: 'showStatus', control: { type: 'boolean' }, defaultValue: true },
    ],
    variants: (['mcp', 'api', 'local'] as const).map((type) => ({
      name: type,
      props: { source: sourceOf(type) },
    })),
    // The first mock source unchanged, with its own icon setting, unlike the variants, which clear
    // it.
    mockData: () => ({ source: mockSources[0] }),
  }),
  entry({
    id: 'source-status-indicator',
    name: 'SourceStatusIndicator',
    category: 'Avatars',
    description: 'Whether a source is connected',
    component: SourceStatusIndicator,
    props: [{ name: 'size', control: choice(['xs', 'sm', 'md']), defaultValue: 'md' }],
    variants: STATUSES.map((status) => ({ name: status, props: { status, errorMessage: 'No route' } })),
  }),
  entry({
    id: 'label-icon',
    name: 'LabelIcon',
    category: 'Avatars',
    description: 'The dot that stands for a label',
    component: LabelIcon,
    props: [
      { name: 'size', control: choice(SIZES), defaultValue: 'xl' },
      { name: 'hasChildren', control: { type: 'boolean' }, defaultValue: false },
    ],
    variants: [
      { name: 'Theme colour', props: { label: { id: 'bug', color: 'destructive' } } },
      { name: 'Own colour', props: { label: { id: 'due', color: { light: '#0a7', dark: '#3eb' } } } },
    ],
    // A label without a colour, the case the two variants leave out: one names a theme colour, the
    // other gives a pair for light and dark.
    mockData: () => ({ label: { id: 'idea' } }),
  }),
]
