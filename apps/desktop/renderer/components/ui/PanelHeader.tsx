import {
  DropdownMenu,
  DropdownMenuTrigger,
  StyledDropdownMenuContent,
} from '@lumet/ui/controls/StyledDropdown'
import { cn } from '@lumet/ui/lib/cn'
import { ChevronDown } from 'lucide-react'
import type { ReactNode } from 'react'
import './panel-header.css'
import { useOptionalAppShellContext } from '@/contexts/app-shell-context'
import { PANEL_TRANSITION } from './panel-layout'
import { useCompensateForStoplight } from './stoplight'

/** Clears the buttons of the top bar, which float over the window's top left corner. */
const STOPLIGHT_PADDING = 126
/** In a narrow window, where two of them are left and every header begins below them. */
const COMPACT_PADDING = 70

export interface PanelHeaderProps {
  title?: string
  /** Of the title and its badge, where it is not the page's: screen readers change their voice. */
  titleLang?: string
  /** Stands right after the title. */
  badge?: ReactNode
  /** The items of a menu that the title opens. */
  titleMenu?: ReactNode
  /** Before the title. Without one, a narrow window's way back to the list. */
  leadingAction?: ReactNode
  centerButton?: ReactNode
  actions?: ReactNode
  /** At the end. Without one, what closes the panel when there are several. */
  rightSidebarButton?: ReactNode
  /** Holds over what the panel's place says. */
  compensateForStoplight?: boolean
  className?: string
  isRegeneratingTitle?: boolean
}

export function PanelHeader(props: PanelHeaderProps) {
  const { title, badge, titleMenu, className, isRegeneratingTitle } = props
  const shell = useOptionalAppShellContext()
  const { leadingAction = shell?.leadingAction, rightSidebarButton = shell?.rightSidebarButton } = props
  const isUnderButtons = useCompensateForStoplight()
  const isCompact = shell?.isCompactMode
  const isCompensating = !leadingAction && (props.compensateForStoplight ?? isUnderButtons)
  // A heading without a text would be heard as one.
  const Title = title ? 'h1' : 'span'
  const heading = (
    <div
      lang={props.titleLang}
      className={cn(
        'flex min-w-0 items-center gap-1.5 transition-opacity duration-150',
        !title && 'opacity-0',
      )}
    >
      <Title
        id={title && shell?.titleId}
        title={title}
        className={cn('truncate text-sm font-semibold', isRegeneratingTitle && 'shimmer-text')}
      >
        {title}
      </Title>
      {badge}
    </div>
  )
  return (
    <header
      className={cn(
        'relative z-panel flex h-10.5 shrink-0 items-center gap-1.5 pr-2',
        !isCompensating && 'titlebar-drag-region',
        className,
      )}
      style={{
        paddingLeft: isCompact
          ? COMPACT_PADDING
          : isCompensating
            ? STOPLIGHT_PADDING
            : leadingAction
              ? 8
              : 16,
        transition: `padding-left ${PANEL_TRANSITION}`,
      }}
    >
      {leadingAction}
      <div className={cn('flex min-w-0 flex-1 select-none', !leadingAction && 'justify-center')}>
        {titleMenu ? <TitleMenu heading={heading}>{titleMenu}</TitleMenu> : heading}
      </div>
      {[props.centerButton, props.actions, rightSidebarButton].map(
        (part, i) =>
          part && (
            <div key={i} className="titlebar-no-drag flex shrink-0 items-center gap-1">
              {part}
            </div>
          ),
      )}
    </header>
  )
}

function TitleMenu({ heading, children }: { heading: ReactNode; children: ReactNode }) {
  return (
    <DropdownMenu>
      <DropdownMenuTrigger className="titlebar-no-drag flex min-w-0 items-center gap-1 rounded-md px-2 py-1 transition-colors hover:bg-foreground/6">
        {heading}
        <ChevronDown className="size-3.5 shrink-0 text-muted-foreground" />
      </DropdownMenuTrigger>
      <StyledDropdownMenuContent align="center" sideOffset={8}>
        {children}
      </StyledDropdownMenuContent>
    </DropdownMenu>
  )
}
