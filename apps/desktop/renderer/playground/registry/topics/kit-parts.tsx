/*
 * Registers playground entries for small parts of the interface, from avatars and icons to
 * streamed text and a context menu. Parts that can be shown with plain props are registered
 * directly; those that need children, state or a timer get a small demo component here, so that
 * their controls can stay simple values. What a control can't edit, such as elements and
 * callbacks, comes from `mockData` or a variant, and callbacks with nothing real to do write to
 * the mock log.
 */
import {
  ContextMenu,
  ContextMenuCheckboxItem,
  ContextMenuContent,
  ContextMenuGroup,
  ContextMenuItem,
  ContextMenuLabel,
  ContextMenuRadioGroup,
  ContextMenuRadioItem,
  ContextMenuSeparator,
  ContextMenuShortcut,
  ContextMenuTrigger,
} from '@lumet/ui/controls/ContextMenu'
import { Button } from '@lumet/ui/controls/Button'
import { StreamingMarkdown } from '@lumet/ui/markdown/StreamingMarkdown'
import { Zap } from 'lucide-react'
import { useEffect, useState, type ComponentProps, type ComponentType } from 'react'
import { EntityIcon } from '@/components/icons/EntityIcon'
import { PanelRightRounded } from '@/components/icons/line-icons'
import { SourceAvatar } from '@/components/icons/SourceAvatar'
import { CalendarClock } from '@/components/icons/todo-state-icons'
import { CompletionStep } from '@/components/onboarding/CompletionStep'
import { CompactPermissionModeSelector } from '@/components/permission-mode/CompactPermissionModeSelector'
import { Avatar, AvatarFallback, AvatarImage } from '@/playground/parts/avatars/Avatar'
import { AvatarGroup } from '@/playground/parts/avatars/AvatarGroup'
import { ServiceLogo } from '@/playground/parts/avatars/ServiceLogo'
import { ActiveMentionBadges, type ParsedMention } from '@/playground/parts/composer/MentionBadge'
import { Collapsible, CollapsibleContent, CollapsibleTrigger } from '@/playground/parts/ui/Collapsible'
import { ChatStage } from '../../demos/chat/ChatStage'
import { log } from '../../mock-log'
import { mockSources } from '../../mock-records'
import { PlaygroundAppShellProvider } from '../../PlaygroundAppShellProvider'
import { entry } from '../entry'
import { flag, longText, number, text } from '../prop-controls'

/**
 * A picture held in the URL itself, so it needs no file and no network. The encoding matters: a
 * bare `#`, as in `#37b`, would start the URL's fragment and cut the picture off there, while
 * encoded it is `%23`.
 */
const PICTURE = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 8 8"><path fill="#37b" d="M0 0h8v8H0z"/><circle cx="4" cy="4" r="2" fill="#fff"/></svg>')}`

/**
 * Goes round the mock sources until there are `count` avatars: with two sources and a count of 5,
 * the positions are 0, 1, 0, 1, 0. A source can therefore appear twice, which is why the key is
 * the index and not something of the source. `mockSources` must not be empty, as the remainder by
 * zero is no index. The group gets all the avatars along with `max`, not a list already cut.
 */
const SourceGroup = ({ count, max }: { count: number; max: number }) => (
  <AvatarGroup max={max}>
    {Array.from({ length: count }, (_, i) => (
      <SourceAvatar key={i} source={mockSources[i % mockSources.length]!} />
    ))}
  </AvatarGroup>
)

/**
 * Picture and fallback are both passed, and choosing between them is left to `Avatar`. The
 * initials double as the picture's alternative text.
 */
const Person = ({ src, initials }: { src?: string; initials: string }) => (
  <Avatar>
    <AvatarImage src={src} alt={initials} />
    <AvatarFallback>{initials}</AvatarFallback>
  </Avatar>
)

/**
 * Read when the module loads, so an empty `mockSources` would fail the import and not just this
 * demo. The ids have to differ, as removal goes by id.
 */
const MENTIONS: ParsedMention[] = [
  { id: mockSources[0]!.config.slug, type: 'source', label: 'GitHub API', source: mockSources[0] },
  { id: 'src/orders/monthly-report.ts', type: 'file', label: 'monthly-report.ts' },
]

/**
 * Starts from `MENTIONS` and never changes that array, since `filter` makes a new one. Removed
 * badges come back only when the demo is mounted again; switching `canRemove` does not restore
 * them.
 */
function Mentions({ canRemove }: { canRemove: boolean }) {
  const [mentions, setMentions] = useState(MENTIONS)
  const remove = (id: string) => setMentions(mentions.filter((mention) => mention.id !== id))
  // With `canRemove` off the handler is `undefined` and not an empty function, so the badges can
  // tell that removal is not on offer.
  return <ActiveMentionBadges mentions={mentions} onRemove={canRemove ? remove : undefined} />
}

/** Gives the text in pieces, as an answer comes. */
function ArrivingText({ content, isStreaming }: { content: string; isStreaming: boolean }) {
  const [length, setLength] = useState(0)
  useEffect(() => {
    // No timer runs while the text is whole. `length` is kept, so switching the stream on again
    // goes on from where it stopped.
    if (!isStreaming) return undefined
    // Adds four characters every 60 ms and starts over once the end is reached. A text of 10
    // characters goes 0, 4, 8, 12, 0: the 12 is past the end, but `slice` then just gives the
    // whole text. The updater form reads the current length, so the effect needn't depend on it
    // and the timer isn't rebuilt at each step.
    const timer = setInterval(() => setLength((held) => (held >= content.length ? 0 : held + 4)), 60)
    // Runs before the effect starts again and at unmounting; without it, a changed `content` would
    // leave two timers adding to the same length.
    return () => clearInterval(timer)
  }, [content, isStreaming])
  return (
    <div className="min-h-60 w-120 max-w-full text-sm">
      <StreamingMarkdown
        content={isStreaming ? content.slice(0, length) : content}
        isStreaming={isStreaming}
        onUrlClick={(url) => log('onUrlClick', url)}
      />
    </div>
  )
}

/**
 * Bold text, a fenced block and a list, so that cuts fall inside unfinished markup: the first 12
 * characters are `Orders **ros`, with the bold still open.
 */
const TEXT =
  'Orders **rose** in May.\n\n```sql\nselect month, count(*)\nfrom orders\ngroup by month\n```\n\n- April: 120\n- May: 161\n'

/**
 * `asChild` gives the trigger's behaviour to the `Button` instead of putting one button inside
 * another. The fixed height keeps the demo the same size when the block closes.
 */
const CollapsibleDemo = ({ label }: { label: string }) => (
  <Collapsible defaultOpen className="h-32 w-64 text-sm">
    <CollapsibleTrigger asChild>
      <Button variant="outline">{label}</Button>
    </CollapsibleTrigger>
    <CollapsibleContent className="mt-2 rounded-md p-3 shadow-minimal">
      All that was left out.
    </CollapsibleContent>
  </Collapsible>
)

/**
 * The checkbox and radio items are controlled: they draw the value held here, so their marks move
 * only because the setters are passed too. Keys appear in two ways, through the `shortcut` prop on
 * 'Duplicate' and as a `ContextMenuShortcut` child in 'Copy'.
 */
function MenuPartsDemo() {
  const [isPinned, setPinned] = useState(true)
  const [order, setOrder] = useState('date')
  return (
    <ContextMenu>
      <ContextMenuTrigger className="grid h-32 w-72 place-items-center rounded-md border border-dashed text-sm">
        Right-click here
      </ContextMenuTrigger>
      <ContextMenuContent>
        <ContextMenuLabel>Chats</ContextMenuLabel>
        <ContextMenuGroup>
          <ContextMenuItem shortcut="d" onClick={() => log('Duplicate')}>
            Duplicate
          </ContextMenuItem>
          <ContextMenuItem onClick={() => log('Copy')}>
            Copy <ContextMenuShortcut>Ctrl+C</ContextMenuShortcut>
          </ContextMenuItem>
        </ContextMenuGroup>
        <ContextMenuSeparator />
        <ContextMenuCheckboxItem checked={isPinned} onCheckedChange={setPinned}>
          Pinned
        </ContextMenuCheckboxItem>
        <ContextMenuSeparator />
        <ContextMenuRadioGroup value={order} onValueChange={setOrder}>
          <ContextMenuRadioItem value="date">By date</ContextMenuRadioItem>
          <ContextMenuRadioItem value="name">By name</ContextMenuRadioItem>
        </ContextMenuRadioGroup>
      </ContextMenuContent>
    </ContextMenu>
  )
}

/**
 * For icons that take ordinary SVG props. Only `className` is offered, starting at `size-8`, and
 * there are no variants.
 */
const icon = (
  id: string,
  name: string,
  description: string,
  component: ComponentType<ComponentProps<'svg'>>,
) =>
  entry({
    id,
    name,
    category: 'Icons',
    description,
    component,
    props: [text('className', 'Tailwind classes for its size and colour', 'size-8')],
  })

/**
 * The avatar group starts with a count of 5 and a `max` of 3, so there are two more than it may
 * draw and the overflow shows at once.
 */
export const kitPartComponents = [
  entry({
    id: 'avatar-group',
    name: 'AvatarGroup',
    category: 'Avatars',
    description: 'Avatars in little room, and how many more there are',
    component: SourceGroup,
    wrapper: PlaygroundAppShellProvider,
    props: [
      number('count', 'How many there are', 5, { min: 0, max: 9 }),
      number('max', 'How many are drawn', 3, { min: 1, max: 9 }),
    ],
  }),
  entry({
    id: 'service-logo',
    name: 'ServiceLogo',
    category: 'Avatars',
    description: 'The sign of a service that a source connects to',
    component: ServiceLogo,
    variants: [
      { name: 'Picture', props: { logo: PICTURE } },
      { name: 'Missing', props: { logo: null } },
    ],
    // Shared by both variants, so the one with `logo: null` still has a name and an icon to fall
    // back on.
    mockData: () => ({ name: 'Example', fallbackIcon: <Zap className="size-4" /> }),
  }),
  entry({
    id: 'avatar',
    name: 'Avatar',
    category: 'Avatars',
    description: 'A round picture, or what stands for it',
    component: Person,
    props: [text('initials', 'Shown while there is no picture', 'AB')],
    variants: [{ name: 'Picture', props: { src: PICTURE } }],
  }),
  entry({
    id: 'entity-icon-modes',
    name: 'EntityIcon: frames',
    category: 'Avatars',
    description: 'An icon with a frame, without one, and without a box',
    component: EntityIcon,
    props: [
      flag('chromeless', 'Without a frame'),
      flag('bare', 'Without a box: the parent gives place and colour'),
    ],
    variants: [
      { name: 'Emoji', props: { icon: { kind: 'emoji', value: '🧭' } } },
      { name: 'Picture', props: { icon: { kind: 'image', value: PICTURE } } },
      { name: 'Own fallback', props: { fallback: <span className="text-xs">?</span> } },
    ],
    // `as const` keeps the size as the literal 'xl'; otherwise it would widen to `string`.
    // `fallbackIcon` is the component `Zap` itself here, while `ServiceLogo` is given a finished
    // element.
    mockData: () => ({ size: 'xl' as const, fallbackIcon: Zap }),
  }),
  entry({
    id: 'mention-badges',
    name: 'ActiveMentionBadges',
    category: 'Chat Parts',
    description: 'What a text mentions, outside of the text',
    component: Mentions,
    wrapper: PlaygroundAppShellProvider,
    props: [flag('canRemove', 'With a cross on each', true)],
  }),
  entry({
    id: 'compact-permission-mode-selector',
    name: 'CompactPermissionModeSelector',
    category: 'Chat Parts',
    description: 'The permission mode in a narrow window, with its drawer',
    component: CompactPermissionModeSelector,
    wrapper: ChatStage,
  }),
  entry({
    id: 'completion-step',
    name: 'CompletionStep',
    category: 'Onboarding',
    description: 'The end of the first start, and what one sees until then',
    component: CompletionStep,
    variants: [
      { name: 'Saving', props: { status: 'saving' } },
      { name: 'Complete', props: { status: 'complete' } },
    ],
    // Gives the step a status even when no variant is chosen.
    mockData: () => ({ status: 'saving' as const, onFinish: () => log('onFinish') }),
  }),
  entry({
    id: 'streaming-markdown',
    name: 'StreamingMarkdown',
    category: 'Markdown',
    description: 'A text that is still arriving',
    component: ArrivingText,
    props: [
      longText('content', 'The whole text', TEXT, 8),
      flag('isStreaming', 'It is still arriving', true),
    ],
  }),
  icon('panel-right-rounded', 'PanelRightRounded', 'Shows or hides a panel at the right', PanelRightRounded),
  icon('calendar-clock', 'CalendarClock', 'Planned for later', CalendarClock),
  entry({
    id: 'collapsible',
    name: 'Collapsible',
    category: 'Controls',
    description: 'A block that its button opens and closes',
    component: CollapsibleDemo,
    props: [text('label', 'On the button', 'Details')],
  }),
  entry({
    id: 'context-menu-parts',
    name: 'ContextMenu: all parts',
    category: 'Controls',
    description: 'Groups, marks, choices and keys of a context menu',
    component: MenuPartsDemo,
  }),
]
