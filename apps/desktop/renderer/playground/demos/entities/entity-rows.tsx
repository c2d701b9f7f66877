/*
 * Turns sample entities into the content of a list row: icon, title, badges, trailing text and
 * menu. describeEntity picks a builder by the entity's kind and adds the same menu to each result,
 * so the builders need not deal with it. The avatar, badge and text components also serve the
 * other previews. Choosing a menu item does no more than log its name.
 */
import { useMenuComponents } from '@lumet/ui/controls/menu-components'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { cn } from '@lumet/ui/lib/cn'
import { Circle, Flag, Zap, type LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { EntityListBadge } from '@/components/entity-list/EntityListBadge'
import type { EntityRowProps } from '@/components/entity-list/EntityRow'
import { formatSessionRelativeTime } from '@/lib/sessions/session-time'
import type { MockEntity, MockSession, MockSkill, MockSource } from './sample-entities'

/** In place of an entity's own icon, which only a server could load. */
export function MockAvatar({
  icon: Icon,
  emoji,
  label,
  className = 'text-muted-foreground',
}: {
  /**
   * Drawn only when there is no emoji. className colours this icon and has no effect on an emoji.
   */
  icon?: LucideIcon
  emoji?: string
  label: string
  className?: string
}) {
  return (
    <span
      title={label}
      className="grid size-5 shrink-0 place-items-center rounded-[4px] bg-muted text-xs ring-1 ring-border/30"
    >
      {emoji ?? (Icon && <Icon className={cn('size-3', className)} />)}
    </span>
  )
}

export const SOURCE_TYPES = {
  mcp: { label: 'MCP', colorClass: 'bg-accent/10 text-accent-text' },
  api: { label: 'API', colorClass: 'bg-success/10 text-success-text' },
  local: { label: 'Local', colorClass: 'bg-info/10 text-info-text' },
}
/**
 * A connected source has an entry whose value is undefined, so the lookup covers each status and
 * yields no second badge for that one.
 */
const SOURCE_PROBLEMS = {
  connected: undefined,
  needs_auth: { label: 'Auth Required', colorClass: 'bg-warning/12 text-warning-text' },
  failed: { label: 'Disconnected', colorClass: 'bg-destructive/10 text-destructive-text' },
  untested: { label: 'Not Tested', colorClass: 'bg-foreground/10 text-muted-foreground' },
}

interface Chip {
  label: string
  colorClass?: string
}
export const ChipBadge = ({ label, colorClass }: Chip) => (
  <EntityListBadge colorClass={colorClass}>{label}</EntityListBadge>
)
export const CutText = ({ children }: { children: ReactNode }) => (
  <span className="truncate text-xs text-muted-foreground">{children}</span>
)

/**
 * Only what depends on the entity itself. Selection, separators and handlers come from the list,
 * which spreads this content in after them, so a key added here would override the list's own.
 */
type RowContent = Pick<EntityRowProps, 'icon' | 'title' | 'badges' | 'trailing' | 'menuContent'>

/** A session's row is shorter among other kinds. */
export function describeEntity(entity: MockEntity, isAmongOthers = true): RowContent {
  // Testing kind narrows the union: once sources and skills have returned, the type left is
  // MockSession.
  const menuContent = <MockMenuItems />
  if (entity.kind === 'source') return { ...describeSource(entity), menuContent }
  if (entity.kind === 'skill') return { ...describeSkill(entity), menuContent }
  return { ...describeSession(entity, isAmongOthers), menuContent }
}

/**
 * A short row drops the spinner and the labels but keeps the New and flag badges. So session-3,
 * which is processing, has a spinner in the session list and no badges among other kinds. The
 * condition before the fragment repeats those inside it, so the row gets a falsy value instead of
 * an empty fragment; a new badge has to be added in both places.
 */
function describeSession(session: MockSession, isShort: boolean): RowContent {
  const { name, statusColor, lastMessageAt, isProcessing, hasUnread, isFlagged, labels = [] } = session
  // A spinner takes the place of the New badge. Because a short row has no spinner, isShort must
  // count here, or an unread session at work would show neither.
  const isBusy = isProcessing && !isShort
  return {
    icon: <Circle className={cn('size-3.5', statusColor)} strokeWidth={1.5} />,
    title: name,
    badges: (isBusy || hasUnread || isFlagged || (!isShort && labels.length > 0)) && (
      <>
        {isBusy && <Spinner className="size-2 shrink-0" />}
        {hasUnread && !isBusy && <ChipBadge label="New" colorClass="bg-accent text-white" />}
        {isFlagged && (
          <EntityListBadge variant="icon">
            <Flag className="size-2.5 fill-current text-info" />
          </EntityListBadge>
        )}
        {!isShort && labels.map((label) => <ChipBadge key={label} label={label} />)}
      </>
    ),
    trailing: lastMessageAt && formatSessionRelativeTime(lastMessageAt),
  }
}

const describeSource = ({ name, icon, type, status, tagline }: MockSource): RowContent => {
  // Shown next to the type badge. Slack needs a sign-in and gets "Auth Required"; GitHub is
  // connected and gets nothing more.
  const problem = SOURCE_PROBLEMS[status]
  return {
    icon: <MockAvatar icon={icon} label={name} />,
    title: name,
    badges: (
      <>
        <ChipBadge {...SOURCE_TYPES[type]} />
        {problem && <ChipBadge {...problem} />}
        <CutText>{tagline}</CutText>
      </>
    ),
  }
}

/**
 * The emoji wins in MockAvatar, so Zap appears only for a skill without one, such as Refactor.
 */
const describeSkill = ({ name, emoji, description }: MockSkill): RowContent => ({
  icon: <MockAvatar icon={Zap} emoji={emoji} label={name} />,
  title: name,
  badges: <CutText>{description}</CutText>,
})

/** For the menu behind the dots, and that of the other mouse button. */
export function MockMenuItems() {
  const { MenuItem, Separator } = useMenuComponents()
  // Returns the handler instead of logging at once, so nothing is written while the menu renders.
  const say = (name: string) => () => console.log(`[Playground] ${name}`)
  return (
    <>
      <MenuItem onClick={say('Open in New Window')}>Open in New Window</MenuItem>
      <MenuItem onClick={say('Show in Finder')}>Show in Finder</MenuItem>
      <Separator />
      <MenuItem variant="destructive" onClick={say('Delete')}>
        Delete
      </MenuItem>
    </>
  )
}
