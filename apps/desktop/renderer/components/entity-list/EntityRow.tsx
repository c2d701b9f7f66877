import {
  DropdownMenu,
  DropdownMenuTrigger,
  StyledDropdownMenuContent,
} from '@lumet/ui/controls/StyledDropdown'
import { cn } from '@lumet/ui/lib/cn'
import { Ellipsis } from 'lucide-react'
import { useRef, useState, type KeyboardEvent, type MouseEvent, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import './entity-row.css'
import { getRowElementId, type RowInteractions } from './use-entity-list-interactions'

export interface EntityRowProps extends RowInteractions {
  /** One icon or several, each 12 pixels wide. */
  icon?: ReactNode
  title: ReactNode
  titleClassName?: string
  /** Right after the title, which gives way to it. */
  titleSuffix?: ReactNode
  /** At the end of the title's line. It makes room for the menu button while the pointer is on the row. */
  titleTrailing?: ReactNode
  subtitle?: ReactNode
  badges?: ReactNode
  /** At the end of the line of badges. */
  trailing?: ReactNode
  /** Buttons at the right side; presses on them don't reach the row. */
  controls?: ReactNode
  /** The body of the row's menu. */
  menuContent?: ReactNode
  /** In its place after a right-click, when given. */
  contextMenuContent?: ReactNode
  hideMoreButton?: boolean
  /** It is there, but off. */
  isDimmed?: boolean
  showSeparator?: boolean
}

interface MenuPlace {
  x: number
  y: number
  isContextMenu: boolean
}

/** One row of a list in the window's navigator. */
export function EntityRow(props: EntityRowProps) {
  const { rowId, isTabStop, isSelected, isInMultiSelect, handlers } = props
  const { icon, titleTrailing, subtitle, badges, trailing, controls, hideMoreButton = false } = props
  const { menuContent, contextMenuContent = menuContent } = props
  const ref = useRef<HTMLDivElement>(null)
  const [place, setPlace] = useState<MenuPlace | null>(null)
  const [isMenuOpen, setMenuOpen] = useState(false)

  const openMenu = (isContextMenu: boolean, clientX: number, clientY: number) => {
    const row = ref.current!.getBoundingClientRect()
    setPlace({ isContextMenu, x: clientX - row.left, y: clientY - row.top })
    setMenuOpen(true)
  }
  const onContextMenu = (event: MouseEvent) => {
    if (!contextMenuContent) return
    event.preventDefault()
    openMenu(true, event.clientX, event.clientY)
  }
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    const isMenuKey = event.key === 'ContextMenu' || (event.key === 'F10' && event.shiftKey)
    if (!isMenuKey || !menuContent || event.target !== event.currentTarget) return handlers.onKeyDown(event)
    event.preventDefault()
    const { left, right, bottom } = event.currentTarget.getBoundingClientRect()
    // The keyboard has no other way to the whole menu, which opens where its button would open it.
    openMenu(isInMultiSelect, isInMultiSelect ? left + 16 : right - 16, bottom - 8)
  }

  return (
    <div ref={ref} data-selected={isSelected || undefined} className="relative">
      {props.showSeparator && <div className="absolute top-0 right-4 left-9 h-px bg-border" />}
      <div
        {...handlers}
        id={getRowElementId(rowId)}
        role="option"
        aria-selected={isSelected || isInMultiSelect}
        tabIndex={isTabStop ? 0 : -1}
        data-menu-open={isMenuOpen || undefined}
        className={cn(
          'entity-row-btn group/row flex cursor-default flex-col gap-1 px-4 py-3 text-sm -outline-offset-2 select-none',
          isSelected || isInMultiSelect ? 'bg-foreground/5' : 'hover:bg-foreground/3',
          Boolean(controls) && 'pr-24',
          props.isDimmed && 'opacity-50',
        )}
        onContextMenu={onContextMenu}
        onKeyDown={onKeyDown}
      >
        <div className="flex min-w-0 items-start gap-2">
          {icon && <IconArea>{icon}</IconArea>}
          <div
            className={cn(
              'min-w-0 leading-5 font-medium',
              titleTrailing ? 'truncate' : 'line-clamp-2 wrap-anywhere',
              props.titleClassName,
            )}
          >
            {props.title}
          </div>
          {props.titleSuffix && (
            <div className="flex h-5 shrink-0 items-center gap-1">{props.titleSuffix}</div>
          )}
          <div className="relative ml-auto flex h-5 min-w-5 shrink-0 items-center justify-end">
            <div
              className={cn(
                'flex items-center text-xs text-muted-foreground tabular-nums',
                menuContent && !hideMoreButton && 'row-idle-only',
              )}
            >
              {titleTrailing}
            </div>
            {menuContent && !hideMoreButton && <MoreButton onOpen={(x, y) => openMenu(false, x, y)} />}
          </div>
        </div>
        {subtitle && (
          <IndentedLine icon={icon} className="line-clamp-2 text-xs text-muted-foreground">
            {subtitle}
          </IndentedLine>
        )}
        {(badges || trailing) && (
          <IndentedLine icon={icon} className="flex items-center gap-2">
            <div className="badge-strip flex min-w-0 flex-1 items-center gap-1">{badges}</div>
            {trailing && <div className="shrink-0 text-xs text-muted-foreground">{trailing}</div>}
          </IndentedLine>
        )}
      </div>
      {(isSelected || isInMultiSelect) && <div className="absolute inset-y-0 left-0 w-0.5 bg-accent" />}
      {controls && (
        <div className="absolute top-1/2 right-4 flex -translate-y-1/2 items-center gap-1">{controls}</div>
      )}
      {place && (
        <DropdownMenu open={isMenuOpen} onOpenChange={setMenuOpen}>
          <DropdownMenuTrigger asChild>
            <span className="pointer-events-none absolute" style={{ left: place.x, top: place.y }} />
          </DropdownMenuTrigger>
          <StyledDropdownMenuContent align={place.isContextMenu ? 'start' : 'end'} sideOffset={2}>
            {place.isContextMenu ? contextMenuContent : menuContent}
          </StyledDropdownMenuContent>
        </DropdownMenu>
      )}
    </div>
  )
}

function IconArea({ children }: { children: ReactNode }) {
  return <div className="flex h-5 shrink-0 items-center gap-1.5">{children}</div>
}

/** Begins where the title does. */
function IndentedLine({
  icon,
  className,
  children,
}: {
  icon: ReactNode
  className: string
  children: ReactNode
}) {
  return (
    <div className="flex min-w-0 gap-2">
      {icon && (
        <div className="invisible h-0" inert>
          <IconArea>{icon}</IconArea>
        </div>
      )}
      <div className={cn('min-w-0 flex-1', className)}>{children}</div>
    </div>
  )
}

/** Out of the tab order: the row's menu key opens the same menu. */
function MoreButton({ onOpen }: { onOpen: (x: number, y: number) => void }) {
  const { t } = useTranslation()
  return (
    <button
      type="button"
      tabIndex={-1}
      aria-label={t('common.more')}
      aria-haspopup="menu"
      className="row-hover-only absolute -right-1 grid size-6 place-items-center rounded-md text-muted-foreground transition-colors hover:bg-foreground/8 hover:text-foreground active:bg-foreground/12"
      // The menu of a row that is not selected leaves the selection alone.
      onMouseDown={(event) => event.stopPropagation()}
      onClick={(event) => {
        const { right, bottom } = event.currentTarget.getBoundingClientRect()
        onOpen(right, bottom)
      }}
    >
      <Ellipsis className="size-4" />
    </button>
  )
}
