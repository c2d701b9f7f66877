/*
 * Draws one sidebar row as a button with an icon, a title and an optional label. An expandable row
 * swaps its icon for a chevron on hover, and the two have separate actions: the row runs the
 * entry's onClick, the chevron its onToggle.
 */
import { cn } from '@lumet/ui/lib/cn'
import { ChevronRight } from 'lucide-react'
import { isValidElement, type ComponentProps } from 'react'
import type { LinkItem } from './sidebar-items'

interface SidebarButtonProps extends ComponentProps<'button'> {
  item: LinkItem
}

/** An entry's row. What a menu's trigger wants of its element is passed on to the button. */
export function SidebarButton({ item, className, ...props }: SidebarButtonProps) {
  // className is taken out of the props so that it is merged with the row's own classes instead of
  // replacing them.
  const { title, label, variant, onClick, expandable, compact, popover } = item
  const isActive = variant === 'default'
  // The props are spread after the entry's own attributes, so a caller's onClick or aria value
  // wins over them. aria-expanded is left out for a row that cannot expand, and is false rather
  // than absent for one that can but is closed.
  return (
    <button
      type="button"
      aria-current={isActive ? 'page' : undefined}
      aria-expanded={expandable ? item.expanded === true : undefined}
      data-edit-active={popover ? true : undefined}
      onClick={onClick}
      {...props}
      className={cn(
        'group relative flex w-full items-center gap-2.5 rounded-md px-2.5 text-left text-sm transition-colors',
        'hover:bg-foreground/5 active:bg-foreground/9 data-edit-active:bg-foreground/5 data-[state=open]:bg-foreground/5',
        compact ? 'py-[3px]' : 'py-[5px]',
        isActive && 'bg-foreground/8 hover:bg-foreground/8',
        className,
      )}
    >
      <span className="relative grid size-3.5 shrink-0 place-items-center text-foreground/60 [&_svg]:size-3.5">
        <EntryIcon
          icon={item.icon}
          className={expandable ? 'transition-opacity group-hover:opacity-0' : ''}
        />
        {expandable && <Chevron item={item} />}
      </span>
      <span className="min-w-0 flex-1 truncate">{title}</span>
      {label !== undefined && (
        <span className="text-xs text-muted-foreground opacity-0 group-hover/section:opacity-100 group-data-[state=open]:opacity-100">
          {label}
        </span>
      )}
    </button>
  )
}

function EntryIcon({ icon: Icon, className }: { icon: LinkItem['icon']; className: string }) {
  // An icon may be a ready element or a component. The capital letter in the renamed prop matters,
  // since JSX reads a lowercase tag as an HTML element.
  return <span className={className}>{isValidElement(Icon) ? Icon : <Icon />}</span>
}

/** Takes the icon's place under the pointer. It opens the section and leads nowhere. */
function Chevron({ item: { expanded, onToggle } }: { item: LinkItem }) {
  // A span, because a button must not contain another button. It reaches beyond the icon on all
  // sides, which makes it easier to hit.
  return (
    <span
      data-no-dnd="true"
      data-chevron
      className="absolute -inset-1.5 grid place-items-center opacity-0 transition-opacity group-hover:opacity-100"
      onClick={(event) => {
        // The click would otherwise bubble to the row and open the entry as well as toggling it.
        event.stopPropagation()
        onToggle?.()
      }}
    >
      <ChevronRight className={cn('transition-transform duration-200', expanded && 'rotate-90')} />
    </span>
  )
}
